/*
 * Finds the highlighting language for a path. The whole file name is tried first, then its
 * extension, and what neither table knows is plain text.
 */
import { fileBaseName, fileExtension } from '../../lib/format';

/**
 * Endings are split at single spaces and carry no dot. Each belongs under one language: in the map
 * built from this, a later entry would replace an earlier one.
 */
const EXTENSIONS: Record<string, string> = {
  javascript: 'js jsx mjs cjs',
  typescript: 'ts tsx mts cts',
  python: 'py pyi pyw',
  html: 'html htm',
  css: 'css',
  scss: 'scss sass',
  less: 'less',
  json: 'json',
  xml: 'xml',
  yaml: 'yaml yml',
  toml: 'toml',
  bash: 'sh bash zsh fish',
  java: 'java',
  kotlin: 'kt kts',
  c: 'c h',
  cpp: 'cpp cc cxx hpp',
  go: 'go',
  rust: 'rs',
  ruby: 'rb',
  php: 'php',
  swift: 'swift',
  objectivec: 'm',
  csharp: 'cs',
  fsharp: 'fs',
  scala: 'scala',
  clojure: 'clj',
  elixir: 'ex exs',
  erlang: 'erl',
  haskell: 'hs',
  lua: 'lua',
  r: 'r',
  sql: 'sql',
  graphql: 'graphql gql',
  markdown: 'md markdown',
  plaintext: 'txt log gitignore',
  dockerfile: 'dockerfile',
  makefile: 'makefile',
  cmake: 'cmake',
};

export const HIGHLIGHT_LANGUAGE_BY_EXTENSION: ReadonlyMap<string, string> = new Map(
  Object.entries(EXTENSIONS).flatMap(([language, endings]) =>
    endings.split(' ').map((ending) => [ending, language] as const),
  ),
);

/**
 * Keys must be in lower case, as the name is lowered before the lookup. Asked first, this table
 * makes "CMakeLists.txt" cmake, where its ending alone would give plaintext.
 */
const BY_NAME: ReadonlyMap<string, string> = new Map([
  ['dockerfile', 'dockerfile'],
  ['makefile', 'makefile'],
  ['gnumakefile', 'makefile'],
  ['cmakelists.txt', 'cmake'],
]);

/** The language in which a file is written, by its name. */
export const highlightLanguageFor = (path: string): string =>
  BY_NAME.get(fileBaseName(path).toLowerCase()) ??
  HIGHLIGHT_LANGUAGE_BY_EXTENSION.get(fileExtension(path)) ??
  'plaintext';
