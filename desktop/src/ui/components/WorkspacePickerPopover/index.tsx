interface WorkspacePickerPopoverProps {
  /** The open session; also the id of its thread. */
  activeSessionId: string;
  isRunning: boolean;
  className?: string;
  buttonClassName?: string;
}

/** Which project folders the open session may use. */
export function WorkspacePickerPopover(_props: WorkspacePickerPopoverProps) {
  return null;
}
