import type { Options } from 'react-markdown';
import rehypeHighlight from 'rehype-highlight';
import rehypeRaw from 'rehype-raw';
import rehypeSanitize, { defaultSchema } from 'rehype-sanitize';
import remarkGfm from 'remark-gfm';
import { isCode, limitElements, limitText } from './limits';

// A drive letter reads like the scheme of an address.
const driveLetters = [...'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'];

/** Markup alone gets through: no styles, frames, forms, scripts or event handlers. */
const allowed: typeof defaultSchema = {
  ...defaultSchema,
  // It would have another picture loaded than the one that the user sees named.
  tagNames: defaultSchema.tagNames?.filter((name) => name !== 'source'),
  protocols: { ...defaultSchema.protocols, href: ['http', 'https', 'mailto', 'file', ...driveLetters] },
};

/** Made once and when first wanted: it sets up every language that it knows. */
let highlight: ReturnType<typeof rehypeHighlight> | undefined;
const highlighter = () => {
  highlight ??= rehypeHighlight();
  return highlight;
};

const clean: Options['rehypePlugins'] = [[rehypeSanitize, allowed], limitElements];
const coloured: Options['rehypePlugins'] = [...clean, highlighter];

const options = (rehypePlugins: Options['rehypePlugins']): Options => ({
  remarkPlugins: [remarkGfm, limitText],
  rehypePlugins,
  // Addresses have been checked by then; the usual second check drops local paths.
  urlTransform: (address) => address,
});

/** Raw HTML becomes elements, these are cleaned, and only then does highlighting add its own. */
const withHtml = options([rehypeRaw, ...coloured]);
const withoutHtml = options(coloured);
const plain = options(clean);

/** Long code comes in pieces; a longer one is a single line of data, which no colours make readable. */
const LONGEST_COLOURED = 30_000;

/** How a text is read. The steps that take long are left out where they would do nothing. */
export function pipelineFor(source: string): Options {
  if (source.length > LONGEST_COLOURED && isCode(source)) return plain;
  return source.includes('<') ? withHtml : withoutHtml;
}
