import { memo } from 'react';
import { useAppStore } from '../../store/useAppStore';
import { RightPanel } from '../panel/RightPanel';
import { EmptyState } from '../shared/EmptyState';
import { ErrorBoundary } from '../shared/ErrorBoundary';
import { OnDemand } from '../shared/OnDemand';
import { ComingLater } from './ComingLater';
import type { MainTabProps } from './main-tab';
import { mainTab } from './main-tabs';

/** What the chosen tab shows beside the sidebar. Drawn anew only when its own input changes, not with each move of the frame. */
export const TabContent = memo(function TabContent(props: MainTabProps) {
  const { title, loadPage, later = '', panelContext } = mainTab(useAppStore((state) => state.activeTab));
  return (
    <>
      <ErrorBoundary fallback={<EmptyState fill title="This could not be shown" />}>
        {loadPage ? <OnDemand load={loadPage} props={props} /> : <ComingLater title={title} text={later} />}
      </ErrorBoundary>
      {panelContext && <RightPanel context={panelContext} />}
    </>
  );
});
