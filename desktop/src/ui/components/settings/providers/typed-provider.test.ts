/*
 * Checks how providerConfig puts typed, stored and default values together.
 */
import { expect, test } from 'vitest';
import { providerConfig } from './typed-provider';

// The base URL comes out as undefined, which toEqual treats like a missing field.
test('a new provider takes along only what its own kind shows', () => {
  const typed = { provider: 'openai', label: ' Mine ', defaultModel: 'for another', azureEndpoint: 'https://a.test' };
  expect(providerConfig(typed, undefined, 'new')).toEqual({
    id: 'new',
    provider: 'openai',
    label: 'Mine',
    verifySsl: true,
  });
});

// The emptied label replaces the stored one, while the model stays because this kind doesn't show
// it.
test('an edited one keeps what the form does not show', () => {
  const stored = { id: 'old', provider: 'openai', label: 'Mine', platform: 'eu', defaultModel: 'm', verifySsl: false };
  expect(providerConfig({ ...stored, label: '', baseUrl: 'https://b.test' }, stored, 'new')).toEqual({
    ...stored,
    label: undefined,
    baseUrl: 'https://b.test',
  });
});
