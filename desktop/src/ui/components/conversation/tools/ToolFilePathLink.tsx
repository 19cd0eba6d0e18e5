import { useAppStore } from '../../../store/useAppStore';
import { usePanelStore } from '../../../store/usePanelStore';
import { PathText } from '../../shared/PathText';
import { Tooltip } from '../../shared/Tooltip';

/** A file that the tool worked on. It opens once the result has told in which workspace it lies. */
export function ToolFilePathLink({ path, workspace }: { path: string; workspace?: string }) {
  const sessionId = useAppStore((state) => state.activeSessionId);
  if (!workspace || !sessionId) {
    return (
      <span className="min-w-0 font-mono text-sm">
        <PathText path={path} />
      </span>
    );
  }
  return (
    <Tooltip text={`Open ${path} in viewer`}>
      <button
        type="button"
        className="pointer-events-auto relative -my-1 min-w-0 rounded-xs py-1 font-mono text-sm underline decoration-line-strong underline-offset-3 hover:text-ink-900 hover:decoration-current"
        onClick={(event) => {
          event.stopPropagation();
          void usePanelStore.getState().openFile(path, workspace, sessionId);
        }}
      >
        <PathText path={path} title="" />
      </button>
    </Tooltip>
  );
}
