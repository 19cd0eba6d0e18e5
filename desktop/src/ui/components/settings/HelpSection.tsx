/*
 * Offers a button that opens the support page of the web site outside the application, and shows
 * an error below it if that fails.
 */
import { LifeBuoy } from 'lucide-react';
import { useChange } from '../../lib/useChange';
import { webSitePage } from '../../lib/web-site';
import { fileService } from '../../services/web-file-service';
import { Button } from '../shared/Button';
import { MessageBox } from '../shared/MessageBox';
import { SettingsFeatureCard } from './SettingsFeatureCard';
import { SettingsPageHeader } from './SettingsPageHeader';

export function HelpSection() {
  // The change helper wraps the opening: its busy flag disables the button, which keeps a second
  // click from opening the page twice, and its error stays inside the card, next to the button
  // that caused it.
  const { error, isBusy, run } = useChange();
  return (
    <>
      <SettingsPageHeader
        title="Help"
        description="Learn the Kavu interface or get support when something is not working."
      />
      <SettingsFeatureCard
        icon={<LifeBuoy size={16} aria-hidden="true" />}
        title="Help & Support"
        description="Open Kavu support resources in your browser."
      >
        <Button
          variant="secondary"
          disabled={isBusy}
          onClick={() => run(() => fileService.openExternal(webSitePage('/support')))}
        >
          Open support
        </Button>
        {error && (
          <MessageBox tone="error" className="mt-3">
            {error}
          </MessageBox>
        )}
      </SettingsFeatureCard>
    </>
  );
}
