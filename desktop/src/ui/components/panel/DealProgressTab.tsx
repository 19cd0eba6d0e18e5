import { EmptyState } from '../shared/EmptyState';

/** Where a contract and what was delivered under it will stand. */
export const DealProgressTab = () => (
  <EmptyState fill title="Contracts are not here yet" text="Their progress and what was delivered will stand here." />
);
