/** How requests read. Values that an agent chose are shown as they are: no markup of theirs takes effect. */
import { asPlainObject, type Fields, isPlainObject, isText } from '../../../../shared/values';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import { redactSecrets } from '../../../lib/redact';

export interface TextPiece {
  text: string;
  /** Code, to be shown character for character. */
  isCode: boolean;
}

const FENCE = /```([\w-]*)\n([\s\S]*?)```/g;
const MARKDOWN_LANGUAGE = /^(md|markdown)$/i;

/** The text without its fences. What stood between them stays apart, so that a command never turns into markup. */
export function unwrapCodeFences(text: string): TextPiece[] {
  const pieces: TextPiece[] = [];
  const add = (piece: string, isCode: boolean) => {
    if (piece.trim()) pieces.push({ text: isCode ? piece.trimEnd() : piece.trim(), isCode });
  };
  let end = 0;
  for (const { index, 0: fence, 1: language = '', 2: body = '' } of text.matchAll(FENCE)) {
    add(text.slice(end, index), false);
    add(body, !MARKDOWN_LANGUAGE.test(language));
    end = index + fence.length;
  }
  add(text.slice(end), false);
  return pieces;
}

/** The card shows the file itself, so its name needn't be said again. */
export const stripEditFilePreamble = (text: string): string =>
  text.replace(/^Edit file\?\s*\n\n```[\w-]*\n[\s\S]*?```/m, 'Edit file?').trim();

export const looksLikeMarkdownText = (text: string): boolean => /[*_`#\-\n]/.test(text);

export function formatInlineArgs(value: unknown): string {
  if (!isPlainObject(value)) return '';
  return Object.entries(value)
    .map(([key, entry]) => `${key}: ${JSON.stringify(entry)}`)
    .join(', ');
}

export const formatMicroUsd = (value: unknown): string | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? `$${(value / 1_000_000).toFixed(2)}` : undefined;

const literal = (value: string): string =>
  showHiddenCharacters(value)
    .replace(/\s+/g, ' ')
    .replace(/[!-/:-@[-`{-~]/g, '\\$&');

const mcpCallOf = (input: Fields): Fields => (isText(input.tool) ? input : { ...asPlainObject(input.tool_input) });

/** Puts what would be called in place of the question, as Markdown; any other question stays. */
export function describeMcpCallQuestion(input: Fields, text: string): string {
  const { type } = input;
  if (type !== 'client_mcp_call' && type !== 'mcp_call') return text;
  const { server, tool, args } = mcpCallOf(input);
  if (!isText(server) || !server || !isText(tool) || !tool) return text;
  const heading = type === 'mcp_call' ? `Allow MCP call to '${literal(server)}'?` : 'Allow MCP call on your machine?';
  const shownArgs = literal(formatInlineArgs(redactSecrets(args)));
  return `${heading}\n\n- **Server:** ${literal(server)}\n- **Tool:** ${literal(tool)} (${shownArgs})`;
}

/** Whether that question holds all that the tool would be called with. */
export function isMcpCallTold(input: Fields): boolean {
  if (!describeMcpCallQuestion(input, '')) return false;
  const { server, tool, args } = mcpCallOf(input);
  const told: Fields = { server, tool, args };
  const call = Object.entries(asPlainObject(input.tool_input) ?? {});
  return call.every(
    ([name, value]) => Object.hasOwn(told, name) && JSON.stringify(told[name]) === JSON.stringify(value),
  );
}
