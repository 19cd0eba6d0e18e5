/**
 * Cuts a Markdown text between its top-level blocks, each of which means the same alone as in the whole. While an
 * answer grows only its last block changes, so only that one is read again.
 *
 * Where a cut could change the meaning (lists, indented text, open HTML elements) there is none.
 */
import { MOST_REPEATED } from './limits';

export interface MarkdownBlock {
  source: string;
  /** Long code comes in pieces that are drawn as one: this one goes on after, or before, its neighbour. */
  continues?: 'down' | 'both' | 'up' | 'list';
}

const FENCE = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/;
/** One that is indented further belongs to the code. */
const FENCE_END = /^ {0,3}(`{3,}|~{3,})\s*$/;
const LIST_ITEM = /^(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;
const FOOTNOTE = /^ {0,3}\[\^[^\]]+\]:/m;
const DEFINITION = /^ {0,3}\[([^\]]+)\]:\s*\S/;
const TAG = /<(\/?)([a-z][a-z\d-]*)(?=[\s/>]|$)[^>]*?(\/?)(?:>|$)/gi;
/** A long list goes on in another one after so many items. */
const LIST_PIECE_ITEMS = 40;
const VOID_TAGS = new Set('area br col embed hr img input link meta source track wbr'.split(' '));

export function splitBlocks(text: string): MarkdownBlock[] {
  // Footnotes are numbered through the whole text.
  if (FOOTNOTE.test(text)) return [{ source: text }];
  const blocks: MarkdownBlock[] = [];
  const definitions = new Map<string, string>();
  let start = 0;
  let fence = '';
  let fenceHasOwnBlock = false;
  let openTags = 0;
  let inComment = false;
  let items = 0;
  /** How far a line is indented that belongs to the last item. */
  let itemIndent = 0;
  let isListPiece = false;
  let mayCut = false;

  const cutAt = (end: number) => {
    const source = text.slice(start, end);
    if (fenceHasOwnBlock) blocks.push(...splitCode(source));
    else if (source.trim()) blocks.push(isListPiece ? { source, continues: 'list' } : { source });
    start = end;
    items = 0;
    isListPiece = false;
    fenceHasOwnBlock = false;
  };

  for (let at = 0, next: number; at < text.length; at = next) {
    const lineEnd = text.indexOf('\n', at);
    next = lineEnd < 0 ? text.length : lineEnd + 1;
    const line = text.slice(at, lineEnd < 0 ? next : lineEnd);

    if (fence) {
      if (endsFence(line, fence)) {
        fence = '';
        mayCut = true;
      }
      continue;
    }
    if (!line.trim()) {
      mayCut = true;
      continue;
    }
    const isInHtml = openTags > 0 || inComment;
    const isIndented = line[0] === ' ' || line[0] === '\t';
    const [, opening] = FENCE.exec(line) ?? [];
    const [itemMark] = LIST_ITEM.exec(line) ?? [];
    if (!isInHtml && !isIndented && (opening || (mayCut && !(items && itemMark)))) cutAt(at);
    // Items may all have the number 1 and count by themselves.
    else if (!isInHtml && itemMark && items >= LIST_PIECE_ITEMS && !/^[01]\D/.test(line)) {
      cutAt(at);
      isListPiece = true;
    }
    mayCut = false;

    if (opening && !(items && line.search(/\S/) >= itemIndent)) {
      fence = opening;
      fenceHasOwnBlock = at === start;
      continue;
    }
    if (itemMark) {
      items += 1;
      itemIndent = itemMark.length;
    }
    if (isInHtml || /^ {0,3}<[a-z!/]/i.test(line)) {
      inComment = inComment ? !line.includes('-->') : /<!--(?!.*-->)/.test(line);
      openTags = Math.max(0, openTags + tagBalance(line));
    }
    const [definition, label] = DEFINITION.exec(line) ?? [];
    if (definition) definitions.set(label!.toLowerCase(), line);
  }
  cutAt(text.length);
  if (!definitions.size) return blocks;
  let free = text.length + MOST_REPEATED;
  const complete: MarkdownBlock[] = [];
  for (const block of blocks) {
    complete.push(withDefinitions(block, definitions));
    free -= complete.at(-1)!.source.length;
    if (free < 0) return [{ source: text }];
  }
  return complete;
}

const endsFence = (line: string, fence: string): boolean => FENCE_END.exec(line)?.[1]?.startsWith(fence) ?? false;

function tagBalance(line: string): number {
  let balance = 0;
  for (const [, closing, name, selfClosing] of line.matchAll(TAG)) {
    if (!selfClosing && !VOID_TAGS.has(name!.toLowerCase())) balance += closing ? -1 : 1;
  }
  return balance;
}

/** Link targets that are given elsewhere in the text, often at its end, go with the blocks that name them. */
function withDefinitions(block: MarkdownBlock, definitions: ReadonlyMap<string, string>): MarkdownBlock {
  const { source } = block;
  if (!source.includes('[') || FENCE.test(source)) return block;
  const labels = new Set(Array.from(source.matchAll(/\[([^[\]]+)\]/g), ([, label]) => label!.toLowerCase()));
  const named = [...labels].flatMap((label) => definitions.get(label) ?? []).filter((line) => !source.includes(line));
  return named.length ? { ...block, source: `${source}\n\n${named.join('\n')}` } : block;
}

const CODE_PIECE = { fewestLines: 60, mostLines: 160, mostCharacters: 12_000 };

/** Cuts long code, best where something new begins: after an empty line, at the left edge. */
function splitCode(source: string): MarkdownBlock[] {
  if (source.length < CODE_PIECE.mostCharacters && source.split('\n').length <= CODE_PIECE.mostLines) {
    return [{ source }];
  }
  const lines = source.trimEnd().split('\n');
  const first = lines.shift()!;
  const fence = FENCE.exec(first)![1]!;
  if (endsFence(lines.at(-1) ?? '', fence)) lines.pop();

  const pieces: string[][] = [[]];
  let characters = 0;
  for (const [index, line] of lines.entries()) {
    const piece = pieces.at(-1)!;
    const isGoodPlace = piece.length >= CODE_PIECE.fewestLines && !lines[index - 1]?.trim() && /^\S/.test(line);
    if (isGoodPlace || piece.length >= CODE_PIECE.mostLines || characters > CODE_PIECE.mostCharacters) {
      pieces.push([]);
      characters = 0;
    }
    pieces.at(-1)!.push(line);
    characters += line.length;
  }
  if (pieces.length === 1) return [{ source }];
  return pieces.map((piece, index) => ({
    source: [first, ...piece, fence].join('\n'),
    continues: index === 0 ? 'down' : index === pieces.length - 1 ? 'up' : 'both',
  }));
}
