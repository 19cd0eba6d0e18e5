/** The beginning of a text, where only so much of it has room. */
export function truncateText(text: string, max = 80): string {
  const whole = text.trim();
  return whole.length <= max ? whole : `${whole.slice(0, max)}...`;
}
