/*
 * Shows the form that starts a session and works out which computer, folder and agent it currently
 * points to. The prompt, folder path and agent belong to the parent and change through callbacks,
 * the workspace id comes from the app store, and only an explicitly picked computer is kept here.
 * The computer decides which folders are offered, and the known folders in turn feed the defaults
 * that fill in an agent and a folder. Agents are loaded on mounting, again when the user returns,
 * and again once a pending start ends.
 */
import { Bot, Folder as FolderIcon, Monitor, SendHorizontal } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentRecord, WorkspaceListEntry } from '../../../shared/types';
import { machineIdFromWorkspaceId } from '../../../shared/workspace-id';
import { computerLabel, shortPathLabel, THIS_COMPUTER } from '../../lib/format';
import { onReturn } from '../../lib/on-return';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useAppStore } from '../../store/useAppStore';
import { composerFrame, sendButton } from '../PromptInput/composer-look';
import { PromptField } from '../PromptInput/PromptField';
import { useWritingFocus } from '../PromptInput/useWritingFocus';
import { abbreviateHomeFolder } from '../panel/home-path';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { MenuCheckItem, MenuItem } from '../shared/Menu';
import { MessageBox } from '../shared/MessageBox';
import { PathText } from '../shared/PathText';
import { Spinner } from '../shared/Spinner';
import { useLocalMachine } from '../WorkspacePickerPopover/useLocalMachine';
import { ChoiceMenu, ChoiceNote } from './ChoiceMenu';
import { listComputers, listFolders } from './start-targets';
import { useRecentFolders } from './useRecentFolders';
import { useStartDefaults } from './useStartDefaults';

export interface StartSessionCardProps {
  /**
   * Empty while no folder is chosen, which blocks the start.
   */
  cwd: string;
  prompt: string;
  /**
   * May name an agent that isn't in the loaded list; the menu then shows "Select Agent".
   */
  agentSlug: string;
  /** A start is under way. */
  pendingStart: boolean;
  workspaces: WorkspaceListEntry[];
  /**
   * Path and workspace id form one target and change together. A null id stands for a folder of
   * this computer without a known workspace; an empty path clears the choice.
   */
  onStartTargetChange: (path: string, workspaceId: string | null) => void;
  onPromptChange: (text: string) => void;
  onAgentSlugChange: (slug: string) => void;
  onStart: () => void;
}

/**
 * `||` rather than `??`, so that an empty name also falls back to the slug.
 */
const agentName = ({ card, slug }: AgentRecord) => card.name || slug;

/**
 * The robot icon covers both cases without a picture: no agent chosen, and an agent without an
 * avatar. Both marks are hidden from screen readers, as the button's label already gives the name.
 */
const AgentMark = ({ agent }: { agent?: AgentRecord }) =>
  agent?.card.avatar_url ? (
    <span aria-hidden="true">
      <AgentAvatar size={16} avatarUrl={agent.card.avatar_url} name={agentName(agent)} />
    </span>
  ) : (
    <Bot size={14} aria-hidden="true" />
  );

/** The card that begins a session: what to do, with which agent, and where. */
export function StartSessionCard(props: StartSessionCardProps) {
  const { cwd, prompt, agentSlug, pendingStart, workspaces } = props;
  const { onStartTargetChange, onPromptChange, onAgentSlugChange, onStart } = props;
  // The other half of the target in `cwd`. It comes from the store and not from the props, so
  // whoever handles `onStartTargetChange` has to keep the two in step.
  const workspaceId = useAppStore((state) => state.draftWorkspaceId);
  const field = useRef<HTMLTextAreaElement>(null);
  const local = useLocalMachine();
  const recentFolders = useRecentFolders();
  // Null until the user picks a computer. From then on the pick outranks the computer that the
  // folder implies, for as long as the card is mounted.
  const [chosenMachineId, setChosenMachineId] = useState<string | null>(null);

  const computers = useMemo(() => listComputers(workspaces, local), [workspaces, local]);
  // A workspace id names its computer; a folder without one is on this computer. With no folder
  // this is an empty string, which lets the next line fall through to `ownOrFirst`.
  const folderMachineId = workspaceId ? machineIdFromWorkspaceId(workspaceId) : cwd && local.id;
  const machineId = chosenMachineId ?? (folderMachineId || ownOrFirst(computers, local.id));
  // `machineId` is undefined when no computer is listed. That counts as this computer, so browsing
  // and the recent folders remain available.
  const isLocal = !machineId || machineId === local.id;
  // Recent folders belong to this computer, so they are left out for any other; a path from here
  // would mean nothing there.
  const foldersOf = (id: string | undefined) =>
    listFolders(workspaces, id, !id || id === local.id ? (recentFolders ?? []) : []);
  const folders = foldersOf(machineId);
  // A folder that was just browsed to may be in neither source, and the menu would then have no
  // checked entry for it. It is put first, even if the list already holds its full 40.
  // `listFolders` builds a new array on each call, so changing it here touches nothing shared.
  if (cwd && !workspaceId && isLocal && !folders.some(({ path }) => path === cwd)) {
    folders.unshift({ path: cwd, workspaceId: null });
  }

  const { agents, agentsLoaded, error: agentsError, loading, loadAgents, startNewAgent } = useAgentsStore();
  // Waits for `agentsLoaded`, since an empty list before that only means that the answer isn't
  // there yet.
  const hasNoAgent = agentsLoaded && agents.length === 0;
  const agent = agents.find(({ slug }) => slug === agentSlug);
  // What `onReturn` gives back is the effect's cleanup, so the card stops listening when it
  // unmounts.
  useEffect(() => {
    void loadAgents();
    return onReturn(() => void loadAgents(true));
  }, [loadAgents]);
  // A start may have failed since its agent was removed on another device; that one must not stay chosen.
  useEffect(() => (pendingStart ? () => void loadAgents(true) : undefined), [pendingStart, loadAgents]);
  useWritingFocus(field, null);
  // Null folders hold back the folder suggestion while another computer is chosen or the recent
  // folders are still being read. The hook's effects depend only on whether the list is null and
  // read its content through a ref, so a new array on each render doesn't set them off again.
  useStartDefaults({
    agentSlug,
    cwd,
    localFolders: isLocal && recentFolders ? folders : null,
    onAgentSlugChange,
    onStartTargetChange,
  });

  /** A folder of one computer means nothing on another. */
  const chooseComputer = (id: string) => {
    // Comes before the early return, so that the pick holds even when there is no folder to carry
    // over.
    setChosenMachineId(id);
    if (!cwd || id === machineId) return;
    // The path is kept if the other computer has it too, but with that computer's workspace id. If
    // `/home/ana/site` is known on both, only the id changes; if not, path and id are cleared and
    // the start stays blocked until a folder is chosen.
    const same = foldersOf(id).find(({ path }) => path === cwd);
    onStartTargetChange(same?.path ?? '', same?.workspaceId ?? null);
  };

  // The dialog picks a folder on this computer, hence the null workspace id. If it gives no path,
  // the present choice stays. A failure is reported and shown as the global error, because the
  // caller doesn't wait for the result.
  const browse = async () => {
    try {
      const path = await desktopBridge()?.selectDirectory?.();
      if (path) onStartTargetChange(path, null);
    } catch (error) {
      reportHandled(error);
      useAppStore.getState().setGlobalError(errorText(error, 'The folder could not be chosen.'));
    }
  };

  // Values are trimmed, so a prompt of spaces alone doesn't count. A pending start blocks a second
  // one.
  const canStart = !pendingStart && !hasNoAgent && [cwd, prompt, agentSlug].every((value) => value.trim() !== '');
  // A picked computer can drop out of the list when its workspaces do; its id then has to serve as
  // the name. With no list at all, the menu shows this computer as its single, checked entry.
  const machineLabel = computers.length
    ? (computers.find((computer) => computer.machineId === machineId)?.label ??
      computerLabel(machineId, machineId ?? '', local.id))
    : THIS_COMPUTER;

  // The two boxes at the end exclude each other: the first needs the absence of an error, the
  // second its presence. A failed reload with agents still listed shows neither, as the user can
  // go on with those.
  return (
    <div className="w-full">
      <fieldset aria-label="New session" className={`${composerFrame} text-left`}>
        <PromptField
          ref={field}
          text={prompt}
          onText={onPromptChange}
          aria-label="What the agent should do"
          rows={3}
          className="mt-3 max-h-60 min-h-[66px] px-4"
        />
        <div className="flex flex-wrap items-center gap-0.5 p-2">
          <ChoiceMenu
            icon={<Monitor size={14} aria-hidden="true" />}
            label={machineLabel}
            title="Choose computer"
            text="Pick where Kavu should run the session."
            footer={<ChoiceNote>Open Kavu on another device to access projects there.</ChoiceNote>}
          >
            {computers.length === 0 && (
              <MenuCheckItem checked onCheckedChange={() => undefined}>
                {THIS_COMPUTER}
              </MenuCheckItem>
            )}
            {computers.map(({ machineId: id, label, isOnline }) => (
              <MenuCheckItem key={id} checked={id === machineId} onCheckedChange={() => chooseComputer(id)}>
                {label}
                {!isOnline && <span className="ml-1.5 text-sm text-ink-500">offline</span>}
              </MenuCheckItem>
            ))}
          </ChoiceMenu>
          <ChoiceMenu
            icon={<FolderIcon size={14} aria-hidden="true" />}
            label={shortPathLabel(cwd) ?? 'Select Project Folder'}
            hint={cwd}
            title="Choose folder"
            text="Select the project folder for this session on the selected computer."
            footer={
              isLocal ? (
                <MenuItem onSelect={() => void browse()}>Browse...</MenuItem>
              ) : (
                <ChoiceNote>Other folders can be chosen on that computer.</ChoiceNote>
              )
            }
          >
            {folders.length === 0 && <ChoiceNote>No recent project folders</ChoiceNote>}
            {folders.map(({ path, workspaceId: id }) => (
              <MenuCheckItem key={path} checked={path === cwd} onCheckedChange={() => onStartTargetChange(path, id)}>
                <PathText path={abbreviateHomeFolder(path)} title={path} />
              </MenuCheckItem>
            ))}
          </ChoiceMenu>
          <ChoiceMenu
            icon={<AgentMark agent={agent} />}
            label={agent ? agentName(agent) : 'Select Agent'}
            title="Choose agent"
            text="Select the agent profile that will manage this session."
            footer={<ChoiceNote>Configure more agents in the Agents tab.</ChoiceNote>}
          >
            {agents.length === 0 && <ChoiceNote>No agents available</ChoiceNote>}
            {agents.map((entry) => (
              <MenuCheckItem
                key={entry.slug}
                checked={entry.slug === agentSlug}
                onCheckedChange={() => onAgentSlugChange(entry.slug)}
              >
                {agentName(entry)}
              </MenuCheckItem>
            ))}
          </ChoiceMenu>
          <span className="flex-1" />
          <Button
            variant="brand"
            size="sm"
            aria-label="Send: Start"
            className={sendButton}
            disabled={!canStart}
            onClick={onStart}
          >
            Start
            {pendingStart ? <Spinner size={13} /> : <SendHorizontal size={13} aria-hidden="true" />}
          </Button>
        </div>
      </fieldset>
      {hasNoAgent && !agentsError && (
        <MessageBox
          tone="info"
          className="mt-2 text-left"
          action={
            <Button
              variant="link"
              size="none"
              onClick={() => {
                startNewAgent();
                useAppStore.getState().setActiveTab('agents');
              }}
            >
              New Agent
            </Button>
          }
        >
          You have no agent that could do this yet.
        </MessageBox>
      )}
      {agentsError && agents.length === 0 && (
        <MessageBox
          tone="error"
          className="mt-2 text-left"
          action={
            <Button variant="link" size="none" disabled={loading} onClick={() => void loadAgents(true)}>
              Try again
            </Button>
          }
        >
          Your agents could not be loaded: {agentsError}
        </MessageBox>
      )}
    </div>
  );
}

/**
 * `listComputers` adds this computer to any list that isn't empty once its id is known, so the
 * first entry is used only while the own id is still empty. An empty list gives undefined.
 */
const ownOrFirst = (computers: { machineId: string }[], ownId: string): string | undefined =>
  (computers.find(({ machineId }) => machineId === ownId) ?? computers[0])?.machineId;
