import { useSettingsStore } from '../../store/useSettingsStore';
import { ComingLater } from '../layout/ComingLater';
import { OnDemand } from '../shared/OnDemand';
import { SETTINGS_SECTIONS } from './settings-sections';

const noProps = {};

/** The page of the chosen settings section. */
export function SettingsSectionBody() {
  const activeSection = useSettingsStore((state) => state.activeSection);
  const section = SETTINGS_SECTIONS.find(({ id }) => id === activeSection);
  if (!section) return null;
  return section.load ? (
    <OnDemand key={section.id} load={section.load} props={noProps} />
  ) : (
    <ComingLater title={section.label} text="These settings are not here yet." />
  );
}
