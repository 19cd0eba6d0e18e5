/**
 * What keeps a text from holding up the page. Some short ones take their readers hours, or become millions of elements;
 * such a text is shown as it came.
 */
import type { Construct } from 'micromark-util-types';
import type { Processor } from 'unified';
import { showOverrides } from '../../../lib/hidden-characters';
import { LONG_WORD } from '../../shared/BreakableText';

interface Node {
  type: string;
  tagName?: string;
  value?: string;
  children?: Node[];
  /** Of a table: one for each column. */
  align?: unknown[] | null;
  /** Of a link's or picture's target that is written apart from it, and of what names it. */
  identifier?: string;
  url?: string;
  title?: string | null;
  properties?: Record<string, unknown>;
}

/** All blocks that are drawn in one go have this long together; what is read in an instant doesn't count. */
const LIMIT_MS = 4000;
const INSTANT_MS = 50;
/** About as many cells as are read in that time. */
const MOST_CELLS = 10_000;
const MOST_NODES = 100_000;
/** A target that is written once and named often makes a text longer by so many characters at most. */
export const MOST_REPEATED = 2_000_000;

let spentMs = 0;
let deadline = Number.POSITIVE_INFINITY;

export function withinTime<Result>(work: () => Result): Result {
  const start = performance.now();
  deadline = start + LIMIT_MS - spentMs;
  try {
    return work();
  } finally {
    const took = performance.now() - start;
    if (took > INSTANT_MS) {
      if (spentMs === 0) {
        setTimeout(() => {
          spentMs = 0;
        });
      }
      spentMs += took;
    }
  }
}

function checkTime(): void {
  if (performance.now() > deadline) throw new Error('The text takes too long to read');
}

/** Is tried wherever some markup could begin, and never is one itself. */
const clock: Construct = {
  tokenize: (_effects, _ok, nok) => (code) => {
    checkTime();
    return nok(code);
  },
};

/** Quotes and lists begin in "document"; what "]" ends is tried before all that any character may begin. */
const clocks = {
  document: Object.fromEntries([...'>*+-0123456789'].map((mark) => [mark.charCodeAt(0), clock])),
  text: { null: clock, [']'.charCodeAt(0)]: clock },
};

function visit(node: Node, look: (node: Node) => void): void {
  look(node);
  for (const child of node.children ?? []) visit(child, look);
}

/** For the text: stops its reader in time, and leaves out the cells that a wide table would get in each short row. */
export function limitText(this: Processor) {
  const data = this.data() as { micromarkExtensions?: unknown[] };
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), clocks];
  return (tree: Node) => {
    checkTime();
    visit(tree, (node) => {
      const cells = (node.children?.length ?? 0) * (node.align?.length ?? 0);
      if (cells > MOST_CELLS) node.align = null;
    });
    if (repeatedLength(tree) > MOST_REPEATED) throw new Error('The text names long addresses too often');
  };
}

/** How long all targets are together that links and pictures only name. */
function repeatedLength(tree: Node): number {
  const lengths = new Map<string | undefined, number>();
  visit(tree, ({ type, identifier, url = '', title }) => {
    const length = url.length + (title?.length ?? 0);
    // The first one counts.
    if (type === 'definition' && !lengths.has(identifier)) lengths.set(identifier, length);
  });
  let sum = 0;
  visit(tree, ({ type, identifier }) => {
    if (type === 'linkReference' || type === 'imageReference') sum += lengths.get(identifier) ?? 0;
  });
  return sum;
}

const breakLongWords = (node: Node): Node | Node[] =>
  node.type === 'text' && node.value && LONG_WORD.test(node.value)
    ? node.value.split(LONG_WORD).flatMap((value) => [
        { type: 'text', value },
        { type: 'element', tagName: 'wbr', properties: {}, children: [] },
      ])
    : node;

/** For what it has become. */
export const limitElements = () => (tree: Node) => {
  let count = 0;
  visit(tree, (node) => {
    const { properties, tagName, children } = node;
    count += 1;
    if (children && tagName !== 'code') node.children = children.flatMap(breakLongWords);
    if (node.type === 'text' && node.value) node.value = showOverrides(node.value);
    // Such a cell costs as much as all that it covers.
    for (const span of ['colSpan', 'rowSpan']) if (Number(properties?.[span]) > 100) delete properties?.[span];
  });
  if (count > MOST_NODES) throw new Error('The text becomes too many elements');
  checkTime();
};

/** A table is read in one go, so its size decides beforehand. */
export function isHugeTable(source: string): boolean {
  let cells = 0;
  for (let at = source.indexOf('|'); at >= 0 && cells <= MOST_CELLS; at = source.indexOf('|', at + 1)) cells += 1;
  return cells > MOST_CELLS && !isCode(source) && /^[ >|:-]+$/m.test(source);
}

export const isCode = (source: string): boolean => /^ {0,3}(```|~~~)/.test(source);
