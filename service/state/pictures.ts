/** Drawn pictures for people and agents without one of their own: two soft shapes in colours that a text chooses. */
import { createHash } from 'node:crypto';

export function drawPicture(seed: string): string {
  const bytes = createHash('sha256').update(seed).digest();
  const hue = Math.round(((bytes[0] ?? 0) / 255) * 360);
  const at = (index: number, from: number, to: number) => from + Math.round(((bytes[index] ?? 0) / 255) * (to - from));
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">',
    `<rect width="96" height="96" fill="hsl(${hue} 34% 78%)"/>`,
    `<circle cx="${at(1, 10, 86)}" cy="${at(2, 60, 96)}" r="${at(3, 34, 52)}" fill="hsl(${(hue + 28) % 360} 38% 58%)"/>`,
    `<circle cx="${at(4, 20, 76)}" cy="${at(5, 14, 48)}" r="${at(6, 12, 24)}" fill="hsl(${(hue + 320) % 360} 46% 90%)"/>`,
    '</svg>',
  ].join('');
}

/** The picture as an address that needs no request. */
export const pictureAddress = (seed: string): string =>
  `data:image/svg+xml;base64,${Buffer.from(drawPicture(seed)).toString('base64')}`;
