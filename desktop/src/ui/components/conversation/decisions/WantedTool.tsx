import { showHiddenCharacters } from '../../../lib/hidden-characters';

export const WantedTool = ({ toolName }: { toolName: string }) => (
  <p className="wrap-anywhere">
    Claude wants to use: <span className="font-medium text-ink-900">{showHiddenCharacters(toolName)}</span>
  </p>
);
