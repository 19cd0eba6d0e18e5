import { EmptyState } from '../shared/EmptyState';

interface ViewerNoticeProps {
  title: string;
  /** The reason, or which file it is about. */
  detail?: string;
}

/** Stands in the place of a file that can't be shown. */
export const ViewerNotice = ({ title, detail }: ViewerNoticeProps) => <EmptyState fill title={title} text={detail} />;

export const FileLoadError = ({ error }: { error: string }) => (
  <ViewerNotice title="Failed to load file" detail={error} />
);
