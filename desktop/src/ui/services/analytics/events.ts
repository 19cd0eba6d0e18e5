/** The words that product analytics knows. Nothing else is ever recorded. */
export const ANALYTICS_EVENT_NAMES = [
  'login_success',
  'user_active',
  'screen_view',
  'client_error',
  'app_launch',
  'app_foreground',
] as const;
export type AnalyticsEventName = (typeof ANALYTICS_EVENT_NAMES)[number];

export const ANALYTICS_SCREENS = ['marketplace', 'wallet', 'chat', 'agents', 'settings', 'profile', 'other'] as const;
export type AnalyticsScreen = (typeof ANALYTICS_SCREENS)[number];

/** Also the event under which diagnostics knows a failed render. */
export const RENDER_ERROR_KIND = 'react_error';

export const ANALYTICS_ERROR_KINDS = [
  'api_request_failed',
  RENDER_ERROR_KIND,
  'unhandled_error',
  'unhandled_rejection',
  'handled_error',
  'console_error',
  'auth_request_failed',
  'auth_request_rejected',
  'page_load_failed',
] as const;
export type AnalyticsErrorKind = (typeof ANALYTICS_ERROR_KINDS)[number];

export interface AnalyticsEvent {
  id: string;
  name: AnalyticsEventName;
  occurred_at: string;
  platform: string;
  screen?: AnalyticsScreen;
  error_kind?: AnalyticsErrorKind;
}

/** Whose events they are. A new `scope` is a new sign-in, a new token alone is not. */
export interface AnalyticsSession {
  identity: string;
  token: string;
  scope?: string;
}

/** The screen category of a place in the main layout. */
export function mapAnalyticsScreen(activeTab: string, settingsSection?: string | null): AnalyticsScreen {
  if (activeTab === 'settings') {
    if (settingsSection === 'account') return 'profile';
    return ['wallet', 'balances', 'transactions'].includes(settingsSection ?? '') ? 'wallet' : 'settings';
  }
  if (activeTab === 'conversations' || activeTab === 'a2a') return 'chat';
  return activeTab === 'marketplace' || activeTab === 'agents' ? activeTab : 'other';
}
