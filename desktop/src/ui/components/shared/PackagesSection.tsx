import { type ReactNode, useCallback } from 'react';
import { useReading } from '../../lib/useReading';
import type { InstalledItem, PackageKind } from '../../services/extensions';
import { readInstalledItems } from '../../services/extensions';
import { DeleteContentButton } from './DeleteContentButton';
import { ExtensionRow } from './ExtensionRow';
import { ExtensionSection, type SectionLook } from './ExtensionSection';
import { InstallDialog } from './InstallDialog';
import { UninstallButton } from './UninstallButton';

/** What the sections of skills and of plugins have in common. */
export interface PackagesProps extends SectionLook {
  /** By name; present where entries can be switched. */
  onToggle?: (name: string, isOn: boolean) => void;
  /** Those of the user that were installed through the service and can be taken away again. */
  installedItems?: readonly InstalledItem[];
  /** After something was installed or taken away: the lists are to be loaded again. */
  onUninstalled?: () => void;
  /** The level that new ones are installed for. */
  installScope?: string;
  /** Whose agent level it is. */
  agentSlug?: string;
  /** Whose project level it is. */
  projectDir?: string;
  /** The workspace of that project, or the one where the user's own folder is. */
  workspaceId?: string;
}

interface PackagesSectionProps<Item> {
  place: PackagesProps;
  kind: PackageKind;
  title: string;
  items: readonly Item[];
  scopeOf: (item: Item) => string;
  /** Names of those that are switched on. */
  enabled?: ReadonlySet<string>;
  /** Beside the name. */
  more?: (item: Item) => ReactNode;
  defaultHint: ReactNode;
  notice?: ReactNode;
}

const nameOf = ({ name }: { name: string }): string => name;

export function PackagesSection<Item extends { name: string; description: string }>(props: PackagesSectionProps<Item>) {
  const { place, kind, title, items, scopeOf, enabled, more, defaultHint, notice } = props;
  const { onToggle, installedItems = [], onUninstalled, installScope = 'user' } = place;
  const { agentSlug, projectDir, workspaceId } = place;

  const canInstall = installScope !== 'workspace' || Boolean(projectDir);

  const removal = (item: Item): ReactNode => {
    const scope = scopeOf(item);
    const installed = installedItems.find(
      (one) => one.kind === kind && one.name === item.name && one.scope === scope && isHere(one, place),
    );
    if (installed) return <UninstallButton item={installed} onUninstalled={onUninstalled} />;
    if (installScope !== 'user' || scope !== 'user') return null;
    return <DeleteContentButton kind={kind} name={item.name} workspaceId={workspaceId} onDeleted={onUninstalled} />;
  };

  return (
    <ExtensionSection
      look={place}
      title={title}
      items={items}
      scopeOf={scopeOf}
      keyOf={nameOf}
      enabled={enabled}
      onToggle={onToggle}
      counted="available"
      defaultHint={defaultHint}
      notice={notice}
      row={(item, frame) => (
        <ExtensionRow
          frame={frame}
          name={item.name}
          title={
            <>
              {item.name}
              {more?.(item)}
            </>
          }
          detail={item.description && <span className="line-clamp-2">{item.description}</span>}
          end={removal(item)}
        />
      )}
      add={
        canInstall
          ? {
              label: 'Install',
              dialog: ({ open, onClose }) => (
                <InstallDialog
                  open={open}
                  onOpenChange={(next) => !next && onClose()}
                  kind={kind}
                  scope={installScope}
                  agentSlug={agentSlug}
                  projectDir={projectDir}
                  onInstalled={onUninstalled}
                />
              ),
            }
          : undefined
      }
    />
  );
}

/** Two agents, or two projects, can each have one of the same name. */
function isHere(item: InstalledItem, { agentSlug, projectDir, workspaceId }: PackagesProps): boolean {
  if (item.scope === 'agent') return !item.agent_slug || item.agent_slug === agentSlug;
  if (item.scope !== 'workspace') return true;
  if (item.workspace_id && workspaceId) return item.workspace_id === workspaceId;
  return !item.project_dir || item.project_dir === projectDir;
}

const none: InstalledItem[] = [];

/** For who shows skills or plugins, as long as they do; `onChanged` loads their list again. */
export function useInstalledItems(
  onChanged?: () => void,
  isShown = true,
): Pick<PackagesProps, 'installedItems' | 'onUninstalled'> {
  const { value, reload } = useReading(isShown ? readInstalledItems : null);
  const onUninstalled = useCallback(() => {
    reload();
    onChanged?.();
  }, [reload, onChanged]);
  return { installedItems: value ?? none, onUninstalled };
}
