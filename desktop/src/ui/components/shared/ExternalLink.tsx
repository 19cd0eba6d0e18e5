import type { ComponentProps } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { fileService } from '../../services/web-file-service';
import { mergeClassNames } from './mergeClassNames';

/** A link that opens in the browser. The page itself never leaves its address. */
export function ExternalLink({ href, className, ...rest }: ComponentProps<'a'> & { href: string }) {
  return (
    <a
      {...rest}
      href={href}
      target="_blank"
      rel="noreferrer"
      onClick={(event) => {
        event.preventDefault();
        fileService
          .openExternal(href)
          .catch((error: unknown) => reportHandled(error, 'desktop/src/ui/components/shared/ExternalLink:1'));
      }}
      className={mergeClassNames(
        'rounded-xs text-ink-700 underline decoration-ink-900/25 underline-offset-2 transition-colors hover:text-ink-900 hover:decoration-current',
        className,
      )}
    />
  );
}
