/*
 * Lets the user set where an agent runs: a machine and a folder, kept together in the form's
 * `workspace` field. What is shown falls back from the form to this computer and the default path,
 * and such a fallback enters the form only when the user changes something. Changes to the path go
 * through `place`, which stores the machine along with it; choosing a machine stores the shown
 * path in turn. The folder is picked through the desktop bridge when the shown machine is this
 * computer, and typed in otherwise.
 */
import { FolderOpen } from 'lucide-react';
import { useEffect } from 'react';
import { machineIdFromWorkspaceId } from '../../../../shared/workspace-id';
import { computerLabel } from '../../../lib/format';
import { useChange } from '../../../lib/useChange';
import { requestWorkspaceList } from '../../../lib/workspace-list';
import { desktopBridge } from '../../../services/desktop-bridge';
import type { AgentForm } from '../../../store/useAgentEdits';
import { useAppStore } from '../../../store/useAppStore';
import { listComputers } from '../../StartSessionCard/start-targets';
import { Button } from '../../shared/Button';
import { Field, useFieldLinks } from '../../shared/Field';
import { fieldLook, Input } from '../../shared/Input';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { PathText } from '../../shared/PathText';
import { SearchSelect } from '../../shared/SearchSelect';
import { useLocalMachine } from '../../WorkspacePickerPopover/useLocalMachine';

interface WorkspaceFieldsProps {
  form: AgentForm;
  defaultWorkspacePath?: string;
}

/** The computer and the folder that an agent works in. */
export function WorkspaceFields({ form, defaultWorkspacePath }: WorkspaceFieldsProps) {
  const { workspace } = form.fields;
  const workspaces = useAppStore((state) => state.workspaces);
  const local = useLocalMachine();
  const { error, run } = useChange();
  useEffect(() => requestWorkspaceList(), []);

  const listed = listComputers(workspaces, local).map(({ machineId, label }) => ({ value: machineId, label }));
  const { machine_id: chosenId, machine_name: chosenName } = workspace;
  // An empty id counts as listed, so no blank option is added. A saved machine that is missing
  // from the list gets an option of its own below, otherwise the select would hold a value without
  // a label.
  const isListed = !chosenId || listed.some(({ value }) => value === chosenId);
  const machines = isListed
    ? listed
    : [...listed, { value: chosenId, label: computerLabel(chosenName || chosenId, chosenId, local.id) }];
  // The saved machine wins, then this computer, then the first in the list. The empty string at
  // the end matches the "No machines available" option.
  const machineId = chosenId || local.id || machines[0]?.value || '';
  // The last workspace entry of a machine decides its name. The saved name is used only for the
  // saved id, and the id itself stands in when no name is found.
  const nameOf = (id: string): string =>
    workspaces.findLast((entry) => machineIdFromWorkspaceId(entry.workspaceId) === id)?.machine ||
    (id === chosenId && chosenName) ||
    (id === local.id && local.name) ||
    id;
  const path = workspace.workspace_path || defaultWorkspacePath || '';

  // Spreading `workspace` keeps its other properties, while the machine is written even if it was
  // only a fallback until now.
  const place = (workspace_path: string) =>
    form.change({
      workspace: { ...workspace, workspace_path, machine_id: machineId, machine_name: nameOf(machineId) },
    });
  const browse = () =>
    run(async () => {
      // Without a chosen folder the form stays as it is.
      const folder = await desktopBridge()?.selectDirectory(path || undefined);
      if (folder) place(folder);
    });

  return (
    <div className="flex flex-col gap-4">
      <Field label="Machine">
        <SearchSelect
          value={machineId}
          options={machines.length ? machines : [{ value: '', label: 'No machines available' }]}
          placeholder="No machines available"
          searchPlaceholder="Search machines..."
          onChange={(id) => {
            // The "No machines available" option has an empty value, which must not reach the form
            // as a machine id.
            if (!id) return;
            // Unlike `place`, this builds the workspace from nothing and also sets
            // `target_machine_id`. The path on show is kept, even if it came from the default.
            form.change({
              workspace: { workspace_path: path, machine_id: id, machine_name: nameOf(id), target_machine_id: id },
            });
          }}
        />
      </Field>
      <Field
        label="Path"
        error={error}
        hint="Local folder the agent uses as its working directory. Keep the default unless you want it to operate inside a specific project folder."
        action={
          defaultWorkspacePath && path !== defaultWorkspacePath ? (
            <Button variant="text" size="none" className="h-6 text-sm" onClick={() => place(defaultWorkspacePath)}>
              Use Default
            </Button>
          ) : undefined
        }
      >
        {machineId === local.id ? (
          <FolderButton path={path} onPress={() => void browse()} />
        ) : (
          // The folders of another computer can't be looked through from here.
          <Input value={path} spellCheck={false} onChange={({ target }) => place(target.value)} />
        )}
      </Field>
    </div>
  );
}

/**
 * A component of its own, so that `useFieldLinks` is called unconditionally although the button is
 * shown only for this computer.
 */
const FolderButton = ({ path, onPress }: { path: string; onPress: () => void }) => (
  <button
    type="button"
    aria-label={`Path: ${path || 'Browse…'}`}
    onClick={onPress}
    className={mergeClassNames(fieldLook, 'flex items-center gap-2 text-left')}
    {...useFieldLinks()}
  >
    <FolderOpen size={14} className="shrink-0 text-ink-500" aria-hidden="true" />
    <span className="min-w-0 flex-1">{path ? <PathText path={path} /> : 'Browse…'}</span>
  </button>
);
