/*
 * Matches an error text against an ordered table of patterns and returns the title, message and
 * optional action of the first hit, along with the raw text. A text that fits no pattern gets the
 * fallback title and serves as its own message.
 */
import type { AppTab } from '../../../store/useAppStore/types';

interface ErrorAction {
  label: string;
  tab: AppTab;
  /**
   * Selected before the tab opens; without it only the tab changes.
   */
  settingsSection?: string;
}

interface ErrorClassification {
  /**
   * Must go without the g and y flags: the same RegExp objects are tested again for each error,
   * and those flags would carry lastIndex over from one call to the next.
   */
  pattern: RegExp;
  title: string;
  message: string;
  action?: ErrorAction;
}

export interface ClassifiedError extends Omit<ErrorClassification, 'pattern'> {
  /** The text as it came. */
  raw: string;
}

/**
 * Also marks an error as unclassified: ErrorCard offers no details under this title, so an entry
 * of the table that used it would lose its raw text.
 */
export const UNKNOWN_ERROR_TITLE = 'Something Went Wrong';

/** The first that matches decides. */
export const ERROR_CLASSIFICATIONS: readonly ErrorClassification[] = [
  {
    pattern: /function tools with reasoning_effort.*not supported/i,
    title: 'AI Service Unavailable',
    message: 'Kavu selected an incompatible model route. Try again in a moment.',
  },
  {
    pattern: /no user (llm |LLM )?config set|set_user_llm_config/i,
    title: 'AI Service Unavailable',
    message: 'Kavu could not initialize the selected model. Try again in a moment.',
  },
  {
    pattern: /invalid.*(api[_ ]?key|token)|incorrect api key|api key.*invalid/i,
    title: 'Invalid API Key',
    message: 'The API key you configured appears to be invalid. Check your provider settings.',
    action: { label: 'Open Models', tab: 'settings', settingsSection: 'llm-providers' },
  },
  {
    pattern: /quota|insufficient[_ ]?quota|billing|exceeded.*limit/i,
    title: 'API Quota Exceeded',
    message: "Your API usage quota has been exceeded. Check your provider's billing page.",
  },
  {
    pattern: /business dealing is suspended|suspended from business dealing/i,
    title: 'Business Access Suspended',
    message: 'This account cannot use commercial A2A actions. Contact Kavu support.',
  },
  {
    pattern: /rate[_ ]?limit|429|too many requests/i,
    title: 'Rate Limited',
    message: 'Too many requests. Please wait a moment and try again.',
  },
  {
    pattern: /timeout|timed?\s*out|deadline exceeded/i,
    title: 'Request Timed Out',
    message: 'The request took too long. Try again or simplify your prompt.',
  },
];

/** Says in plain words what an error text of the service means. */
export function classifyErrorText(raw: string): ClassifiedError {
  // The order matters where a text fits several patterns: 'Quota check timed out' is a quota error
  // because that entry stands before the timeout. An empty text fits none.
  const known = ERROR_CLASSIFICATIONS.find(({ pattern }) => pattern.test(raw));
  if (!known) return { title: UNKNOWN_ERROR_TITLE, message: raw, raw };
  const { title, message, action } = known;
  return { title, message, action, raw };
}
