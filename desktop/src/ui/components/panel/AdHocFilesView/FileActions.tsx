import { Copy, Download, type LucideIcon, Pencil, SquareArrowOutUpRight } from 'lucide-react';
import { reportHandled } from '../../../../shared/report-handled';
import { hasDesktopBridge } from '../../../services/desktop-bridge';
import { type AdHocFileTab, usePanelStore } from '../../../store/usePanelStore';
import { Button } from '../../shared/Button';
import { Tooltip } from '../../shared/Tooltip';

interface ActionProps {
  icon: LucideIcon;
  label: string;
  hint: string;
  disabled?: boolean;
  onClick: () => void;
}

/** The hint lies on a frame of its own, as a disabled button takes no pointer. */
const Action = ({ icon: Icon, label, hint, disabled, onClick }: ActionProps) => (
  <Tooltip text={hint}>
    <span>
      <Button variant="ghost" size="sm" className="px-2" disabled={disabled} onClick={onClick}>
        <Icon size={13} aria-hidden="true" />
        {label}
      </Button>
    </span>
  </Tooltip>
);

interface FileActionsProps {
  tab: AdHocFileTab;
  onEdit?: () => void;
  isBeginningEdit: boolean;
}

export function FileActions({ tab, onEdit, isBeginningEdit }: FileActionsProps) {
  const { copyActiveAdHocTab, downloadActiveAdHocTab, openExternal } = usePanelStore.getState();
  const hasContent = tab.content !== undefined;
  const target = tab.type === 'url' ? tab.path : hasDesktopBridge() ? tab.absolutePath : undefined;
  const copy = () =>
    copyActiveAdHocTab().catch((error) =>
      reportHandled(error, 'desktop/src/ui/components/panel/AdHocFilesView/FileActions:1'),
    );
  return (
    <footer className="flex flex-none gap-0.5 overflow-x-auto border-t border-line px-1.5 py-1 [scrollbar-width:none]">
      {onEdit && <Action icon={Pencil} label="Edit" hint="Edit file" disabled={isBeginningEdit} onClick={onEdit} />}
      <Action
        icon={Copy}
        label="Copy"
        hint="Copy to clipboard"
        disabled={!hasContent || tab.encoding !== 'utf8'}
        onClick={copy}
      />
      <Action
        icon={Download}
        label="Download"
        hint="Download file"
        disabled={!hasContent}
        onClick={downloadActiveAdHocTab}
      />
      <Action
        icon={SquareArrowOutUpRight}
        label="Open"
        hint={target ? 'Open in external application' : 'Not available for remote files'}
        disabled={!target}
        onClick={() => target && openExternal(target)}
      />
    </footer>
  );
}
