/*
 * Lists the settings sections as entries of a navigation and marks the current one. The choice
 * lives in the settings store, not here: a click writes the section's id there, and the page body
 * reads the same value to decide what to show.
 */
import { useSettingsStore } from '../../store/useSettingsStore';
import { NavEntry } from '../sidebar/NavEntry';
import { PanelHeading } from '../sidebar/PanelHeading';
import { SETTINGS_SECTIONS } from './settings-sections';

export function SettingsNav() {
  const activeSection = useSettingsStore((state) => state.activeSection);
  const setActiveSection = useSettingsStore((state) => state.setActiveSection);
  return (
    <nav aria-label="Settings sections" className="flex min-h-0 flex-1 flex-col overflow-y-auto">
      <PanelHeading>Settings</PanelHeading>
      <div className="flex flex-col gap-0.5 px-1.5 pb-2">
        {SETTINGS_SECTIONS.map(({ id, label }) => (
          <NavEntry key={id} isCurrent={id === activeSection} onClick={() => setActiveSection(id)}>
            {label}
          </NavEntry>
        ))}
      </div>
    </nav>
  );
}
