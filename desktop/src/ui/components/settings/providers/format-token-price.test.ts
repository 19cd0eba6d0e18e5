/*
 * Checks that whole dollars lose their decimals, others keep two, and tiny prices get a lower
 * bound.
 */
import { expect, test } from 'vitest';
import { formatTokenPrice } from './format-token-price';

test.each([
  ['0.000003', '$3'],
  ['0.0000025', '$2.50'],
  ['0.0000011', '$1.10'],
  ['0.00000015', '$0.15'],
  ['0.000000005', '<$0.01'],
])('%s a token is %s a million', (price, text) => {
  expect(formatTokenPrice(price)).toBe(text);
});
