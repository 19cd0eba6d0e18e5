/** Until when changes to an agent's persona files are this program's own and not the user's. */
const writingLocallyUntil = new Map<string, number>();

export function openLocalWriteWindow(slug: string, milliseconds: number): void {
  writingLocallyUntil.set(slug, Math.max(writingLocallyUntil.get(slug) ?? 0, Date.now() + milliseconds));
}

export const isWritingLocally = (slug: string): boolean => (writingLocallyUntil.get(slug) ?? 0) > Date.now();
