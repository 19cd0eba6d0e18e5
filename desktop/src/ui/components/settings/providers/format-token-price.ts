/** From the price of one token, as the service gives it, to that of a million. */
export function formatTokenPrice(price: string): string {
  // Without the rounding 0.0000011 would become 1.0999999999999999.
  const perMillion = Number((Number(price) * 1_000_000).toPrecision(12));
  if (perMillion < 0.01) return '<$0.01';
  return `$${Number.isInteger(perMillion) ? perMillion : perMillion.toFixed(2)}`;
}
