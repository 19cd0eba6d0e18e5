/*
 * Shows the analytics consent held by the analytics service as one switch, and passes the user's
 * choice back to it. The switch stays disabled until the service reports that it is ready.
 */
import { useSyncExternalStore } from 'react';
import { analyticsConsent } from '../../services/analytics';
import { MessageBox } from '../shared/MessageBox';
import { SettingsSubsectionTitle } from '../shared/SettingsSubsectionTitle';
import { SwitchRow } from '../shared/SwitchRow';

export function AnalyticsChoice() {
  // Both functions are passed without their object, so neither may rely on being called as a
  // method. The snapshot must stay the same object until something changes, or React would render
  // again and again.
  const { enabled, ready, error } = useSyncExternalStore(analyticsConsent.subscribe, analyticsConsent.getSnapshot);
  return (
    <section>
      <SettingsSubsectionTitle>Privacy</SettingsSubsectionTitle>
      <SwitchRow
        label="Product analytics"
        description="Optional for this account on this device. Share sign-ins, human activity, screen categories and coarse error counts to improve the product. No messages, email or task content. Off by default; turning off clears unsent events. Diagnostics are separate."
        checked={enabled}
        disabled={!ready}
        onChange={(isOn) => void analyticsConsent.setEnabled(isOn)}
      />
      {error && (
        <MessageBox tone="error" className="mt-3">
          Could not save this preference. Analytics is off for this session. Please try again.
        </MessageBox>
      )}
    </section>
  );
}
