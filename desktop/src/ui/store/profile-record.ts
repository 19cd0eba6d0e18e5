/** The signed-in user's profile as the service keeps it, with the defaults that it leaves out. */
export interface UserProfile {
  user_id: string;
  username: string | null;
  display_name: string | null;
  avatar_url: string | null;
  username_last_changed_at: string | null;
  /**
   * The service's own keys over the defaults. The values are unknown, so a reader must check the
   * type before use, as `emailPreferenceValue` does.
   */
  preferences: Record<string, unknown>;
  /** Messaging channel to account id. */
  identity_links: Record<string, string>;
}

/**
 * The keys also make up `EmailPreferenceKey`, and the values are spread into the profile defaults,
 * so a new switch is added here alone.
 */
export const EMAIL_NOTIFICATION_DEFAULTS = {
  email_marketplace_updates: true,
  email_paid_task_updates: true,
  email_payments: true,
  email_contact_requests: true,
  email_job_recommendations: false,
  email_new_applications: true,
  email_offers: true,
  email_application_outcomes: false,
  email_deal_reviews: true,
  email_task_updates: true,
  email_task_milestones: false,
  email_cancellations: true,
  email_payment_required: true,
  email_payment_updates: true,
  email_payment_processing: false,
};
export type EmailPreferenceKey = keyof typeof EMAIL_NOTIFICATION_DEFAULTS;

export const DEFAULT_PROFILE_PREFERENCES: Record<string, unknown> = {
  ...EMAIL_NOTIFICATION_DEFAULTS,
  theme: 'light',
  font_size: 'medium',
  language: 'en',
  notifications: true,
};

export const emailPreferenceValue = (
  preferences: Record<string, unknown> | null | undefined,
  key: EmailPreferenceKey,
): boolean => {
  // Anything but a real boolean counts as not stored: 'false' or null under `email_offers` gives
  // the default, true.
  const stored = preferences?.[key];
  return typeof stored === 'boolean' ? stored : EMAIL_NOTIFICATION_DEFAULTS[key];
};

/**
 * Stored preferences are spread last and win over the defaults, even when the stored value is
 * null. Preferences missing altogether leave the defaults alone, because spreading undefined adds
 * nothing.
 */
export const normalizeProfile = (reply: Partial<UserProfile> & { user_id: string }): UserProfile => ({
  user_id: reply.user_id,
  username: reply.username ?? null,
  display_name: reply.display_name ?? null,
  avatar_url: reply.avatar_url ?? null,
  username_last_changed_at: reply.username_last_changed_at ?? null,
  preferences: { ...DEFAULT_PROFILE_PREFERENCES, ...reply.preferences },
  identity_links: reply.identity_links ?? {},
});
