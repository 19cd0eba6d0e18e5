/*
 * Looks up the section chosen in the store and shows its page, which is loaded on demand. An
 * unknown id shows nothing, and a section without a loader gets a placeholder.
 */
import { useSettingsStore } from '../../store/useSettingsStore';
import { ComingLater } from '../layout/ComingLater';
import { mergeClassNames } from '../shared/mergeClassNames';
import { OnDemand } from '../shared/OnDemand';
import { SETTINGS_SECTIONS } from './settings-sections';

/**
 * One object for all renders, so the loaded page gets the same props each time.
 */
const noProps = {};

/** The page of the chosen settings section, in a column that is easy to read. */
export function SettingsSectionBody() {
  const activeSection = useSettingsStore((state) => state.activeSection);
  const section = SETTINGS_SECTIONS.find(({ id }) => id === activeSection);
  if (!section) return null;
  if (!section.load) return <ComingLater title={section.label} text="These settings are not here yet." />;
  // The key makes a new element for each section, so scrolling starts at the top again.
  return (
    <div key={section.id} className="size-full overflow-y-auto">
      <div
        className={mergeClassNames(
          'mx-auto flex w-full max-w-2xl flex-col gap-8 px-8 py-10 max-sm:px-4 max-sm:py-6',
          section.isWide && 'max-w-3xl',
        )}
      >
        <OnDemand load={section.load} props={noProps} />
      </div>
    </div>
  );
}
