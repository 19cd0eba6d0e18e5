/*
 * Lists the marketplace views and marks the current one, which it reads from the app store and
 * sets there on a click.
 */
import { useAppStore } from '../../store/useAppStore';
import { Chip } from './Chip';
import { NavEntry } from './NavEntry';
import { PanelHeading } from './PanelHeading';
import { useNetworkApplicationBadge } from './useNetworkApplicationBadge';

/** The views of the marketplace, in the order of their menu. */
export const MARKETPLACE_VIEWS = [
  { tab: 'browse', label: 'Find work' },
  { tab: 'postings', label: 'My job posts' },
  { tab: 'proposals', label: 'My proposals' },
  { tab: 'network', label: 'Advisor Network' },
] as const;

export function MarketplaceNav() {
  const view = useAppStore((state) => state.marketplaceView);
  const setView = useAppStore((state) => state.setMarketplaceView);
  // An open publication counts as one of the job posts, whatever tab the view names: 'browse' with
  // a `publicationId` marks 'My job posts'.
  const current = view.publicationId ? 'postings' : view.tab;
  // The hook learns whether the network entry is the marked one, so it gets false while a
  // publication is open. Its answer shows the chip on that entry alone.
  const isNetworkNew = useNetworkApplicationBadge(current === 'network');
  return (
    <nav aria-label="Marketplace views" className="flex min-h-0 flex-1 flex-col overflow-y-auto">
      <PanelHeading>Marketplace</PanelHeading>
      <div className="flex flex-col gap-0.5 px-1.5 pb-2">
        {MARKETPLACE_VIEWS.map(({ tab, label }) => (
          <NavEntry key={tab} isCurrent={tab === current} onClick={() => setView({ tab })}>
            <span className="min-w-0 truncate">{label}</span>
            {tab === 'network' && isNetworkNew && <Chip className="bg-accent/12 text-accent">NEW</Chip>}
          </NavEntry>
        ))}
      </div>
    </nav>
  );
}
