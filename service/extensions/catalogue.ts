/** The plugins that the marketplace offers, and the skills that every agent has. */
import type { Plugin, Skill } from './package';

/**
 * Entries hold only name and description; `systemSkills` copies them and adds the source and scope
 * that the API shows.
 */
export const SYSTEM_SKILLS: Skill[] = [
  { name: 'summarize', description: 'Shortens long texts without losing the point' },
  { name: 'plan-week', description: 'Turns a list of wishes into a week' },
];

/**
 * An entry has the same shape as a plugin read from a repository, so both can pass through the
 * same lists. `hooks` stays an empty list where there are none, because `levelOf` maps over it
 * without a check. The project test installs `careful-edits` and expects its `proofread` skill, so
 * renaming either breaks it.
 */
export const OFFERED_PLUGINS: Plugin[] = [
  {
    name: 'tidy-notes',
    version: '1.2.0',
    description: 'Keeps a folder of notes in order: one topic a file, an index that is always up to date',
    author: 'Kavu',
    skills: [
      { name: 'sort-notes', description: 'Moves notes into folders by topic' },
      { name: 'note-index', description: 'Writes a page that lists all notes' },
    ],
    hooks: [],
  },
  {
    name: 'careful-edits',
    version: '0.4.1',
    description: 'Checks spelling and links after every change to a document',
    author: 'Kavu',
    skills: [{ name: 'proofread', description: 'Reads a text as a careful editor does' }],
    hooks: [
      { event: 'PostToolUse', pattern: 'Edit|Write', commands: [{ type: 'command', command: 'hooks/check-links.sh' }] },
    ],
  },
  {
    name: 'travel-desk',
    version: '2.0.0',
    description: 'Compares trains and rooms, and writes the itinerary',
    author: 'Kavu',
    skills: [{ name: 'itinerary', description: 'Puts bookings into one page for the journey' }],
    hooks: [],
  },
];
