import type { Options } from 'react-markdown';
import rehypeHighlight from 'rehype-highlight';
import rehypeRaw from 'rehype-raw';
import rehypeSanitize, { defaultSchema } from 'rehype-sanitize';
import remarkGfm from 'remark-gfm';

// A drive letter reads like the scheme of an address.
const driveLetters = [...'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'];

/** Markup alone gets through: no styles, frames, forms, scripts or event handlers. */
const allowed: typeof defaultSchema = {
  ...defaultSchema,
  protocols: { ...defaultSchema.protocols, href: ['http', 'https', 'mailto', 'file', ...driveLetters] },
};

// Made once: it sets up every language that it knows.
const highlight = rehypeHighlight();

const clean: Options['rehypePlugins'] = [[rehypeSanitize, allowed], () => highlight];

const options = (rehypePlugins: Options['rehypePlugins']): Options => ({
  remarkPlugins: [remarkGfm],
  rehypePlugins,
  // Addresses have been checked by then; the usual second check drops local paths.
  urlTransform: (address) => address,
});

/** Raw HTML becomes elements, these are cleaned, and only then does highlighting add its own. */
const withHtml = options([rehypeRaw, ...clean]);
const withoutHtml = options(clean);

/** How a text is read. The step for raw HTML takes long and is left out where there can't be any. */
export const pipelineFor = (source: string): Options => (source.includes('<') ? withHtml : withoutHtml);
