export interface AppLayoutProps {
  /** Requests of the system that wait for the user's decision. */
  approvalCount?: number;
  onOpenApprovals?: () => void;
  onOpenRequest?: (requestId: string) => void;
}

/** The main screen of a signed-in user. */
export function AppLayout(_props: AppLayoutProps) {
  return null;
}
