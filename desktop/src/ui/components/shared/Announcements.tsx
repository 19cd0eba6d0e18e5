import { useAnnouncements } from '../../lib/announce';
import { registerUserReset } from '../../store/user-reset';

// It may hold words from the last user's messages.
registerUserReset(() => useAnnouncements.setState({ latest: [] }));

/** Where assistive technology hears what `announce` says. It stands beside all views, so that none takes it away. */
export const Announcements = () => (
  // Told in so many words, it is heard through an open dialog too.
  <div role="log" aria-live="polite" aria-label="What has happened" className="sr-only">
    {useAnnouncements(({ latest }) => latest).map(({ id, text }) => (
      <p key={id}>{text}</p>
    ))}
  </div>
);
