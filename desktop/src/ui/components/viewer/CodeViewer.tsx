import type { AdHocFileTab } from '../../store/usePanelStore';
import { highlightLanguageFor } from './highlight-language';
import { NumberedText } from './NumberedText';

/** Any text as it is written. */
export const CodeViewer = ({ tab }: { tab: AdHocFileTab }) => (
  <NumberedText text={tab.content ?? ''} label={tab.title} language={highlightLanguageFor(tab.path)} />
);
