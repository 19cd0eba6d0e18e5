const BASE_URLS = new Map([
  ['openai', 'https://api.openai.com/v1'],
  ['anthropic', 'https://api.anthropic.com'],
  ['deepseek', 'https://api.deepseek.com'],
  ['dashscope', 'https://dashscope.aliyuncs.com/compatible-mode/v1'],
  ['ollama', 'http://localhost:11434'],
  ['openrouter', 'https://openrouter.ai/api/v1'],
]);

/** Where a provider is found when the user names no address: a hint in the empty field. */
export const defaultProviderBaseUrl = (provider: string): string => BASE_URLS.get(provider) ?? '';
