/*
 * Shows a refresh button beside the tab strip for extension tabs, and an empty space of fixed
 * width for other tabs of the same conversation. The tab id is turned into a kind, and the kind
 * with the subject gives RefreshButton the cache entry and the reload function.
 */
import { RefreshCw } from 'lucide-react';
import type { PanelContentTab } from '../../../store/useSessionConfigStore';
import { Button } from '../../shared/Button';
import { Tooltip } from '../../shared/Tooltip';
import { extensionTabKind, useExtensionTab } from '../extension-tabs';
import type { PanelSubject } from '../panel-subject';

interface RefreshTabButtonProps {
  tabId: string;
  subject: PanelSubject;
}

/** For tabs whose content changes elsewhere, unseen. Its place is kept beside the others, so that no tab moves. */
export function RefreshTabButton({ tabId, subject }: RefreshTabButtonProps) {
  const kind = extensionTabKind(tabId);
  if (kind) return <RefreshButton kind={kind} subject={subject} />;
  // Extension tabs exist only where the session has an agent, so without one there is no button to
  // keep a place for, and nothing is drawn.
  return subject.sessionAgentSlug && <span className="w-7 shrink-0" />;
}

/**
 * A component of its own, because useExtensionTab is a hook and needs a kind, which other tabs
 * don't have.
 */
function RefreshButton({ kind, subject }: { kind: PanelContentTab; subject: PanelSubject }) {
  const { entry, reload } = useExtensionTab(subject, kind);
  return (
    <Tooltip text="Refresh tab" side="bottom">
      <Button variant="panel-ghost" size="icon" aria-label="Refresh tab" disabled={entry?.loading} onClick={reload}>
        <RefreshCw size={13} aria-hidden="true" />
      </Button>
    </Tooltip>
  );
}
