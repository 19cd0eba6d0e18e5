/*
 * Takes the click from the browser and hands the address to `fileService.openExternal`. If that
 * promise rejects, the error is reported and `hasFailed` puts an alert with the selectable address
 * after the link, until the next click.
 */
import { type ComponentProps, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { fileService } from '../../services/web-file-service';
import { mergeClassNames } from './mergeClassNames';

/** A link that opens in the browser, or gives its address to copy. The page itself never leaves its own. */
export function ExternalLink({ href, className, ...rest }: ComponentProps<'a'> & { href: string }) {
  const [hasFailed, setFailed] = useState(false);
  // `rest` is spread first, so a caller's own `onClick`, `target` or `rel` gives way to the ones
  // set here.
  const link = (
    <a
      {...rest}
      href={href}
      target="_blank"
      rel="noreferrer"
      onClick={(event) => {
        event.preventDefault();
        setFailed(false);
        fileService.openExternal(href).catch((error: unknown) => {
          reportHandled(error);
          setFailed(true);
        });
      }}
      className={mergeClassNames(
        'rounded-xs text-ink-700 underline decoration-ink-900/25 underline-offset-2 transition-colors hover:text-ink-900 hover:decoration-current',
        className,
      )}
    />
  );
  if (!hasFailed) return link;
  return (
    <>
      {link}{' '}
      <span role="alert" className="wrap-anywhere select-text">
        (could not be opened: {href})
      </span>
    </>
  );
}
