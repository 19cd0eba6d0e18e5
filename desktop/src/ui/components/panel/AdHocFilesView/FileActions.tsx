/*
 * Shows the row of actions under an open file or page: edit, copy, download and open elsewhere.
 * The tab passed in decides which buttons are enabled, while copying and downloading go through
 * the panel store and act on its active tab, so the tab given here has to be that one. The only
 * state kept here is the short "Copied" mark.
 */
import { Check, Copy, Download, type LucideIcon, Pencil, SquareArrowOutUpRight } from 'lucide-react';
import { useEffect, useState } from 'react';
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
      <Button variant="ghost" size="sm" className="px-1.5" disabled={disabled} onClick={onClick}>
        <Icon size={13} aria-hidden="true" />
        {label}
      </Button>
    </span>
  </Tooltip>
);

interface FileActionsProps {
  tab: AdHocFileTab;
  /**
   * Left out when the file cannot be edited; the button is then absent and not merely disabled.
   */
  onEdit?: () => void;
  isBeginningEdit: boolean;
}

export function FileActions({ tab, onEdit, isBeginningEdit }: FileActionsProps) {
  const { copyActiveAdHocTab, downloadActiveAdHocTab, openExternal } = usePanelStore.getState();
  // An empty file has content too: '' can be copied and downloaded, undefined cannot.
  const hasContent = tab.content !== undefined;
  // A page opens by its address, a file only by its absolute path and within the desktop
  // application. Without a target the button is disabled and its hint changes.
  const target = tab.type === 'url' ? tab.path : hasDesktopBridge() ? tab.absolutePath : undefined;
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    // Cleared on unmount. A second copy within the 1500 ms leaves the state at true, so it does
    // not prolong the mark.
    const timer = setTimeout(() => setCopied(false), 1500);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = () =>
    copyActiveAdHocTab().then(
      () => setCopied(true),
      (error: unknown) => reportHandled(error),
    );
  return (
    <footer className="flex flex-none gap-0.5 overflow-x-auto border-t border-line px-1.5 py-1 [scrollbar-width:none]">
      {onEdit && <Action icon={Pencil} label="Edit" hint="Edit file" disabled={isBeginningEdit} onClick={onEdit} />}
      <Action
        icon={isCopied ? Check : Copy}
        label={isCopied ? 'Copied' : 'Copy'}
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
