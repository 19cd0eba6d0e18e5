/**
 * The main layout, by far the largest part of the page, in a bundle of its own. React's own lazy components keep a
 * placeholder for 300 ms once it has been shown, however soon its successor is there.
 */
import { useEffect, useState } from 'react';
import { reportHandled } from '../shared/report-handled';
import { hasConfirmedUser } from './store/confirmed-profiles';

type Layout = typeof import('./components/layout/AppLayout').AppLayout;

let loaded: Layout | undefined;

async function loadMainLayout(): Promise<Layout> {
  loaded ??= (await import('./components/layout/AppLayout')).AppLayout;
  return loaded;
}

/** Has it there before it is wanted. */
export const preloadMainLayout = (): Promise<unknown> => loadMainLayout().catch(reportHandled);

/** Who has used it before needs it now; nobody else's first screen waits for it. */
export const earlyMainLayout = hasConfirmedUser() ? preloadMainLayout() : undefined;

/** The layout's component; undefined until it is there. */
export function useMainLayout(): Layout | undefined {
  const [{ Layout, error }, setState] = useState<{ Layout?: Layout; error?: unknown }>({ Layout: loaded });
  useEffect(() => {
    if (Layout) return;
    loadMainLayout().then(
      (Layout) => setState({ Layout }),
      (error: unknown) => setState({ error }),
    );
  }, [Layout]);
  if (error) throw error;
  return Layout;
}
