/*
 * Shows the pictures of a markdown text. A web address leads to a picture that loads at once if it
 * comes from the service's own origin or was asked for before, and otherwise waits behind a
 * button. Any other source is resolved against the shown file and read through the file service
 * into a data address. What can't be resolved or read becomes a sign with the alternative text.
 */
import { ImageOff, Image as ImageSign } from 'lucide-react';
import { type ComponentProps, type MouseEvent, useContext, useEffect, useState } from 'react';
import type { ExtraProps } from 'react-markdown';
import { reportHandled } from '../../../../shared/report-handled';
import { resolveBackendUrl } from '../../../services/api-client';
import { fileService } from '../../../services/web-file-service';
import { Button } from '../../shared/Button';
import { FileImage } from '../FileImage';
import { pathBeside, ShownFile, type TextFile, wantedPictures } from './picture-source';

/** A picture of a text: from the web, or a file beside the one that is shown. */
export function Picture({ node, src = '', ...rest }: ComponentProps<'img'> & ExtraProps) {
  const file = useContext(ShownFile);
  // The address must parse, because the web picture builds a URL from it while rendering. The key
  // gives each address a fresh state, so consent to one never carries over to the next.
  if (/^https?:/i.test(src) && URL.canParse(src)) return <WebPicture key={src} {...rest} src={src} />;
  const path = file && pathBeside(file, src);
  return path ? <FilePicture key={path} {...rest} file={file} path={path} /> : <NoPicture alt={rest.alt} />;
}

const NoPicture = ({ alt }: { alt?: string }) => (
  <span className="inline-flex items-center gap-1 text-ink-500">
    <ImageOff size={13} aria-hidden="true" />
    {alt || 'Picture'}
  </span>
);

/**
 * Whoever is asked for a picture learns all that stands in its address, and an agent may have been talked into writing
 * there what it has read. So only the service is asked at once.
 */
function WebPicture({ src, alt, ...rest }: ComponentProps<'img'> & { src: string }) {
  // Starts out shown if the user has asked for this address before, so a picture that is mounted
  // anew doesn't ask again.
  const [isShown, setShown] = useState(() => wantedPictures.has(src));
  useEffect(() => {
    // The answer may come after the picture is gone or has another address; it is then ignored.
    let isCurrent = true;
    resolveBackendUrl().then(
      (service) => isCurrent && new URL(service).origin === new URL(src).origin && setShown(true),
      reportHandled,
    );
    return () => {
      isCurrent = false;
    };
  }, [src]);
  if (isShown) return <img {...rest} src={src} alt={alt ?? ''} />;
  const show = (event: MouseEvent) => {
    // It may stand in a link.
    event.preventDefault();
    // Keeps the click from handlers further up, such as those of a link around the button.
    event.stopPropagation();
    wantedPictures.add(src);
    setShown(true);
  };
  return (
    <Button variant="secondary" size="sm" title={src} onClick={show} className="max-w-full align-middle">
      <ImageSign size={13} aria-hidden="true" />
      <span className="truncate">
        {alt && `${alt}: `}Show picture from {new URL(src).host}
      </span>
    </Button>
  );
}

function FilePicture({ file, path, alt, ...rest }: ComponentProps<'img'> & { file: TextFile; path: string }) {
  const { workspace, threadId } = file;
  // Undefined while the file is being read, null once it has failed, otherwise the data address.
  const [source, setSource] = useState<string | null>();
  useEffect(() => {
    let isCurrent = true;
    fileService
      .readFile(path, workspace, threadId)
      .then(({ content, encoding, mimeType }) => {
        // Thrown within the chain, so it ends in the catch below like a failed reading, and the
        // sign is shown.
        if (!mimeType.startsWith('image/')) throw new Error(`${path} is no picture`);
        // Text content, such as an SVG, is percent-encoded: a bare "#" would otherwise end the
        // data early.
        const data = encoding === 'base64' ? `;base64,${content}` : `,${encodeURIComponent(content)}`;
        if (isCurrent) setSource(`data:${mimeType}${data}`);
      })
      .catch((error: unknown) => {
        reportHandled(error);
        if (isCurrent) setSource(null);
      });
    return () => {
      isCurrent = false;
    };
  }, [path, workspace, threadId]);
  if (source === null) return <NoPicture alt={alt} />;
  if (source === undefined) return null;
  return <FileImage {...rest} source={source} alt={alt ?? ''} onFailed={() => setSource(null)} maxWidth="100%" />;
}
