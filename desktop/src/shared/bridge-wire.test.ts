/*
 * Reads the output of both writers back and compares the values, with bytes, absent entries, a
 * date and a record that itself uses the tag.
 */
import { expect, test } from 'vitest';
import { type Base64, fromWire, toWire, toWireInSteps } from './bridge-wire';

const base64: Base64 = {
  encode: (bytes) => Buffer.from(bytes).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
};

test('says the same little by little as at once', () => {
  // In the second value `deep` nests past the four levels, so its inner part is written whole.
  const values = [
    { kind: 'request', args: [{ list: [{ a: 1, b: undefined }, undefined, 'x'], none: undefined }, [], {}] },
    { args: [{ data: new Uint8Array([1, 2]), deep: [[[[{ list: [undefined] }]]]] }] },
    { args: [{ $kavu: 'a name like ours' }], date: new Date(0) },
    null,
  ];
  for (const value of values) {
    const text = [...toWireInSteps(value, base64)].join('');
    expect(fromWire(text, base64)).toEqual(fromWire(toWire(value, base64), base64));
  }
});
