/*
 * Holds the Markdown viewer to its promises by rendering it to an HTML string, without a browser.
 * One helper draws the whole component, the other sends blocks straight through the pipeline, so
 * that one result can be the measure of the other. The tests lead from cutting a text into blocks,
 * through what links, code and pictures may open, to the limits of time and size. Spent time is
 * shared by the whole module, so the order of steps matters where the clock is replaced.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import { describe, expect, test, vi } from 'vitest';
import { TooltipProvider } from '../../shared/Tooltip';
import { isLocalPathText, MarkdownContent, type MarkdownContentProps } from '../MarkdownContent';
import { elements } from './elements';
import { linkTarget } from './link-target';
import { pathBeside } from './picture-source';
import { pipelineFor } from './pipeline';
import { splitBlocks } from './split-blocks';

const draw = (props: MarkdownContentProps) =>
  renderToStaticMarkup(
    <TooltipProvider>
      <MarkdownContent {...props} />
    </TooltipProvider>,
  );

/**
 * Each source is read alone, so it must already hold whatever it needs from the others. Line
 * breaks go, with the blanks around them, since a whole text has them between its blocks and
 * separate ones don't.
 */
const drawBlocks = (sources: string[]) =>
  renderToStaticMarkup(
    sources.map((source, index) => (
      <Markdown key={index} {...pipelineFor(source)} components={elements}>
        {source}
      </Markdown>
    )),
  ).replace(/\s*\n\s*/g, '');

describe('a text cut into blocks reads like the whole', () => {
  const texts = {
    'paragraphs and headings': '# Plan\n\nFirst *one*\ngoes on.\n\nTitle\n=====\nText\n\n---\n\nLast',
    'loose and nested lists': '1. a\n\n2. b\n\n   more of b\n\n   ```js\n   let x\n\n   let y\n   ```\n\n3. c\n\nAfter',
    'a list under its introduction': 'Steps:\n- a\n\n- b\n\nDone',
    'code with empty lines and marks':
      'See:\n````md\n# no heading\n\n```\n- no list\n````\nGo on\n\n~~~\n```\n\nx\n~~~',
    'code that holds indented code': '```md\n- a\n    ```\n    b\n\n    ```\n\nc\n```\n\nAfter *it*',
    'code indented too little for its list': '1. Run\n  ```sh\ncd a\n\nls\n  ```\n2. Rest',
    'code that has not ended': 'See\n\n```ts\nconst a = 1;\n\nconst b',
    'tables and quotes': '|a|b|\n|-|-|\n|1|2|\n\n> x\n>\n> y\n\n    indented\n\n    code',
    'open elements':
      '<details><summary>More</summary>\n\nInner *text*\n\n</details>\n\nOuter <br> text\n\n<!-- a\n\nb -->\n\nz',
    'link targets at the end':
      'Read [this][1] and [that].\n\nThen\n\n[1]: https://a.example\n[that]: https://b.example "B"',
    footnotes: 'One[^a]\n\nTwo[^b]\n\n[^a]: A\n\n[^b]: B',
  };
  test.each(Object.entries(texts))('%s', (_, text) => {
    // Also while it arrives, so that nothing changes its place once it is there.
    for (const shown of [text, text.slice(0, text.length / 2)]) {
      // The right side reads the text uncut and so is the measure. Half a text may end inside a
      // fence or before its link targets.
      expect(drawBlocks(splitBlocks(shown).map(({ source }) => source))).toBe(drawBlocks([shown]));
    }
  });

  test('finished blocks stay what they are while the text grows', () => {
    const text = `${texts['paragraphs and headings']}\n\n${texts['code with empty lines and marks']}\n\nEnd`;
    const before = splitBlocks(text);
    const after = splitBlocks(`${text} goes on\n\n- with more`);
    expect(before.length).toBeGreaterThan(6);
    // The last block is left out because it grows: "End" becomes "End goes on".
    expect(after.slice(0, before.length - 1)).toEqual(before.slice(0, -1));
  });

  test('long code comes in pieces that lose nothing', () => {
    // Every seventh entry adds an empty line and an unindented one, a good place to cut. The 572
    // lines are first cut after 65, then after every 64, as a piece needs at least 60.
    const lines = Array.from({ length: 500 }, (_, index) => (index % 7 ? `  line ${index}` : `\nfunction f${index}`));
    const pieces = splitBlocks(`Intro\n\n\`\`\`ts\n${lines.join('\n')}\n\`\`\`\nOutro`);
    // Drops the intro and outro, then the fence lines that each piece repeats.
    const code = pieces.slice(1, -1).map(({ source }) => source.split('\n').slice(1, -1).join('\n'));
    expect(code.join('\n')).toBe(lines.join('\n'));
    expect(pieces.map(({ continues }) => continues ?? '-').join(' ')).toMatch(/^- down (both )+up -$/);
  });
});

test.each([
  'Plain words: 1, 2 (3)! ',
  '2. item',
  'a_b_ *c*',
  'see www.a.example',
  'a@b.example',
  '&amp; #1',
  'a  \n===',
  '2 + 2',
])('%j is drawn as its Markdown', (text) =>
  expect(draw({ text }).replaceAll('\n', '')).toBe(`<div class="markdown">${drawBlocks([text])}</div>`),
);

test('a long list goes on in another one, unless it counts by itself', () => {
  const list = (mark: (index: number) => string) =>
    splitBlocks(Array.from({ length: 100 }, (_, index) => `${mark(index)} item\n\n   more`).join('\n')).length;
  // A cut comes before an item that follows 40 others, so 100 items make 40, 40 and 20. If all are
  // written "1.", a new piece would count from 1 again, so the list stays whole.
  expect([list((index) => `${index + 1}.`), list(() => '-'), list(() => '1.')]).toEqual([3, 3, 1]);
});

test('markup from outside cannot act', () => {
  const html = draw({
    text: [
      '<script>alert(1)</script><b onclick="x()" style="position:fixed">bold</b>',
      '<iframe src="https://x.example"></iframe><form action="/x"><input name="a"></form><base href="https://x.example">',
      '<meta http-equiv="refresh" content="0;url=x">',
      '[a](javascript:alert(1)) <a href="JaVaScRiPt:alert(1)">b</a> [c](data:text/html,x) [d](vbscript:x)',
      '![x](javascript:alert(1))',
    ].join('\n\n'),
  });
  expect(html).toContain('<b>bold</b>');
  // No href may remain at all: a link that has lost its address is drawn as a span. The words of
  // the script must go too, not just its tags.
  expect(html).not.toMatch(/script|alert|onclick|style|iframe|<form|<base|<meta|data:|href/i);
});

test.each([
  ['https://a.example/x?y=%20#z', 'https://a.example/x?y=%20#z'],
  ['mailto:ada@a.example', 'mailto:ada@a.example'],
  ['docs/notes.md', 'docs/notes.md'],
  ['/home/ada/my%20notes%20100%.md', '/home/ada/my notes 100%.md'],
  ['file:///home/ada/%C3%BCber.md', '/home/ada/über.md'],
  ['C:%5CUsers%5Cada%5Cx.pdf', 'C:\\Users\\ada\\x.pdf'],
  ['file:///C:/Users/x.pdf', 'C:/Users/x.pdf'],
  ['%5C%5Chost%5Cshare%5Cx.exe', undefined],
  ['//host/share/x', undefined],
  ['file://host/share/x', undefined],
  ['file:////host/share/x', undefined],
  ['ms-settings:x', undefined],
  ['', undefined],
])('the link %j opens %j', (href, target) => expect(linkTarget(href)).toBe(target));

test('paths in inline code are links, all other code is not', () => {
  expect(['/Users/me/notes.md', '~/x', '/', '~', '/a b', 'src/x', 'x'].map(isLocalPathText)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
    false,
  ]);
  expect(draw({ text: 'Open `/Users/me/notes.md`' })).toMatch(/<a [^>]*href="\/Users\/me\/notes\.md"/);
  // The fence without a language has no class to tell it by, only the line break in its text.
  for (const text of ['`//host/share/x`', '`/a\nb`', '```sh\n/Users/me/run\n```', '```\n/Users/me/run\n```']) {
    expect(draw({ text })).not.toContain('<a');
  }
  // One click opens one thing.
  expect(draw({ text: '[`/a/notes.md`](/b/notes.md)' }).match(/href="[^"]*"/g)).toEqual(['href="/b/notes.md"']);
});

test('links to local files of every system are kept; an absent text draws nothing', () => {
  const html = draw({ text: '[a](<C:\\Users\\x y.md>) [b](file:///tmp/z) https://c.example' });
  expect(html.match(/href="[^"]*"/g)).toEqual([
    'href="C:\\Users\\x y.md"',
    'href="/tmp/z"',
    'href="https://c.example"',
  ]);
  expect([undefined, null, ''].map((text) => draw({ text }))).toEqual(['', '', '']);
  expect(draw({ text: 42 })).toContain('<p>42</p>');
});

test('a picture from elsewhere waits for a click that names its host', () => {
  const html = draw({ text: '![a](https://evil.example/?told=all) <img src="//evil.example/x"> ![c](./c.png)' });
  expect(html).not.toContain('<img');
  expect(html).toContain('Show picture from evil.example');
  const file = { path: 'docs/de/plan.md' };
  // The query goes before decoding. From docs/de, the third ".." finds no folder left to drop and
  // stays, which gives ../c.png.
  expect(
    ['c.png', './a%20b.png?raw=1', '../x/c.png', '../../../c.png', '/srv/c.png'].map((src) => pathBeside(file, src)),
  ).toEqual(['docs/de/c.png', 'docs/de/a b.png', 'docs/x/c.png', '../c.png', '/srv/c.png']);
  expect(['//host/x', 'file:///x', '\\\\host\\x', ''].map((src) => pathBeside(file, src))).toEqual([
    null,
    null,
    null,
    null,
  ]);
});

test('no text holds up the page', async () => {
  // However busy the machine is, only what is counted here takes time.
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  // Its 4,502 bars are few enough for it to be read, but filling each short row to 1,500 columns
  // would make over two million cells.
  const wide = draw({ text: `|${'a|'.repeat(1500)}\n|${'-|'.repeat(1500)}\n${'|\n'.repeat(1500)}` });
  expect(wide.match(/<t[hd]/g)!.length).toBeLessThan(5000);
  const long = `|a|\n|-|\n${'|x|\n'.repeat(20_000)}`;
  expect(draw({ text: long })).not.toContain('<table');
  expect(draw({ text: '<table><tr><td colspan="2" rowspan="60000">a</td></tr></table>' })).toContain(
    '<td colSpan="2">',
  );
  // A long address that is named often, in one paragraph or in many.
  const address = `[a]: <${'x'.repeat(20_000)}>\n\n`;
  // 2,000 names for 20,000 characters come to 40 million, far above the limit of 2 million; the 50
  // further down come to one million and stay links.
  for (const names of ['[a] ', '[a]\n\n']) {
    const html = draw({ text: address + names.repeat(2000) });
    expect(html).not.toContain('<a ');
    expect(html.length).toBeLessThan(200_000);
  }
  expect(draw({ text: address + '[a]\n\n'.repeat(50) }).match(/<a /g)).toHaveLength(50);

  // Each "<!--" makes the reader look through all the rest.
  clock.mockImplementation(() => (now += 10));
  // Each look at the clock now takes 10 ms, so the 4,000 ms are gone after about 400 looks on any
  // machine.
  for (const [text, shown] of [
    ['a <!-- '.repeat(20_000), 'a &lt;!-- '],
    // So does each quote, item and end of a link with what it may belong to.
    [`${'> '.repeat(1000)}a`, '&gt; &gt; '],
    [`${'- '.repeat(1000)}a`, '- - '],
    [`${'!['.repeat(1000)}a${'](b)'.repeat(1000)}`, '![!['],
  ] as const) {
    // This class marks a text shown as it came. Without the wait below, the next text would start
    // with its time already spent and pass for the wrong reason.
    expect(draw({ text })).toContain(`<div class="markdown"><p class="whitespace-pre-wrap">${shown}`);
    // What is drawn in one go shares its time.
    await new Promise((resolve) => setTimeout(resolve));
  }
  // Otherwise the next test would run on the clock that leaps.
  clock.mockRestore();
});

// Only the block that fails loses its Markdown; the one before it is still a paragraph.
test('what nests too deep to be read is shown as it came', () =>
  expect(draw({ text: `Before\n\n${'<div>'.repeat(5000)}` }).replaceAll('<wbr/>', '')).toMatch(
    /<p>Before<\/p><p [^>]*>(&lt;div&gt;){5000}<\/p>/,
  ));
