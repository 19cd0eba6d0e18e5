/** The kinds of provider whose keys a user can bring along. */
import { SERVICE_PROVIDER_TYPES } from '../../shared/provider-rules';
import { own } from '../../shared/values';

export { MODEL_ROLES, PROVIDERS_REQUIRING_MODEL } from '../../shared/provider-rules';

export const PROVIDER_LABELS: Readonly<Record<string, string>> = {
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  azure: 'Azure OpenAI',
  google: 'Google AI',
  deepseek: 'DeepSeek',
  dashscope: 'Dashscope',
  ollama: 'Ollama',
  custom: 'Custom',
  openrouter: 'OpenRouter',
  tavily: 'Tavily',
  brave_search: 'Brave Search',
};

export const PROVIDER_PICKER_ORDER = [
  'openai',
  'anthropic',
  'azure',
  'google',
  'deepseek',
  'dashscope',
  'ollama',
  'openrouter',
  'custom',
  'tavily',
  'brave_search',
];

export const isSearchProvider = (type: string): boolean => SERVICE_PROVIDER_TYPES.includes(type);

/** What is in no list is neither. */
export const isLlmProvider = (type: string): boolean =>
  own(PROVIDER_LABELS, type) !== undefined && !isSearchProvider(type);
