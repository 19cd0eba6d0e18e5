export { sanitizeAcquisitionTouch } from './acquisition';
export { installActivityTracking } from './activity';
export {
  analyticsClient,
  analyticsConsent,
  parseAnalyticsSession,
  recordLoginSuccess,
  recordUserActive,
} from './client';
export { type ConsentSnapshot, createAnalyticsConsentStore } from './consent';
export * from './events';
export { ANALYTICS_MAX_EVENT_AGE_MS, createProductAnalytics, USER_ACTIVE_MIN_INTERVAL_MS } from './queue';
