import type { ReactNode } from 'react';

interface ViewerNoticeProps {
  title: string;
  /** The reason, or which file it is about. */
  detail?: string;
  children?: ReactNode;
}

/** Stands in the place of a file that can't be shown. */
export const ViewerNotice = ({ title, detail, children }: ViewerNoticeProps) => (
  <div
    role="status"
    className="flex size-full flex-col items-center justify-center gap-1.5 overflow-auto p-6 text-center"
  >
    <p className="font-medium text-ink-800">{title}</p>
    {detail && <p className="max-w-full text-sm text-balance [overflow-wrap:anywhere] text-ink-500">{detail}</p>}
    {children}
  </div>
);

export const FileLoadError = ({ error }: { error: string }) => (
  <ViewerNotice title="Failed to load file" detail={error} />
);
