import { create } from 'zustand';

interface Announcement {
  id: number;
  text: string;
}

const KEPT = 3;

export const useAnnouncements = create<{ latest: Announcement[] }>(() => ({ latest: [] }));

let count = 0;

/** Says in a short sentence what has just happened, to people who don't see it. Nothing is shown. */
export const announce = (text: string): void =>
  useAnnouncements.setState(({ latest }) => ({ latest: [...latest.slice(1 - KEPT), { id: ++count, text }] }));
