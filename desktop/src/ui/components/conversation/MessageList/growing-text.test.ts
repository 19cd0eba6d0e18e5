/*
 * Feeds calmEnd texts that break off in the middle of a mark and compares what is shown meanwhile:
 * undecided line beginnings vanish, open marks get closed.
 */
import { expect, test } from 'vitest';
import { calmEnd } from './growing-text';

// An odd number of fences means open code, where only a half-written closing fence is cut; once it
// is closed, "**b" is completed again.
test.each([
  ['Steps:\n-', 'Steps:\n'],
  ['Steps:\n- a\n\n2', 'Steps:\n- a\n\n'],
  ['Steps:\n- a', 'Steps:\n- a'],
  ['Text\n\n##', 'Text\n\n'],
  ['See:\n\n| a | b |', 'See:\n\n'],
  ['See:\n\n| a | b |\n|--', 'See:\n\n'],
  ['See:\n\n| a | b |\n|---|---|\n| 1', 'See:\n\n| a | b |\n|---|---|\n| 1'],
  ['It is **very', 'It is **very**'],
  ['It is **very ', 'It is **very**'],
  ['It is **very*', 'It is **very**'],
  ['It is **', 'It is '],
  ['It is **very** good', 'It is **very** good'],
  ['Run `npm', 'Run `npm`'],
  ['Run `', 'Run '],
  ['See [the guide](https://kavu.exa', 'See the guide'],
  ['See [the gui', 'See the gui'],
  ['See [the guide](https://kavu.example)', 'See [the guide](https://kavu.example)'],
  ['```md\n-', '```md\n-'],
  ['```md\na\n``', '```md\na'],
  ['```md\n**a\n```\n\n**b', '```md\n**a\n```\n\n**b**'],
  ['', ''],
])('%j is shown as %j while it grows', (text, shown) => expect(calmEnd(text)).toBe(shown));
