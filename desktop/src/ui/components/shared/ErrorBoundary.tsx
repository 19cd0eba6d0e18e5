/*
 * Catches errors thrown while the components below it render and shows a replacement instead of an
 * empty window. React first derives the error state, which brings up the replacement, then calls
 * `componentDidCatch` to report the error and add the component stack in a second render. Nothing
 * here clears the error, so the replacement stays until the boundary is mounted anew or the page
 * reloads. Errors in event handlers do not come this way.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { RENDER_ERROR_KIND } from '../../services/analytics';
import { reportUiError } from '../../services/diagnostics';
import { Button } from './Button';

interface ErrorBoundaryState {
  error: Error | null;
  /**
   * Missing in the first render after an error; its part of the page appears once it is set.
   */
  componentStack?: string | null;
}

interface ErrorBoundaryProps {
  children: ReactNode;
  /** Stands in the place of a part without which the page can go on. */
  fallback?: ReactNode;
  onCaught?: () => void;
}

/** Shows what went wrong in place of a page that cannot be drawn. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { error: null };

  static getDerivedStateFromError(thrown: unknown): ErrorBoundaryState {
    // Any value can be thrown. A thrown "x" becomes an Error with the message "x", so `render` can
    // rely on `name` and `message`.
    return { error: thrown instanceof Error ? thrown : new Error(String(thrown)) };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    reportUiError(RENDER_ERROR_KIND, error);
    console.error('[ErrorBoundary]', error, componentStack);
    // Merged into the state, so `error` stays set.
    this.setState({ componentStack });
    this.props.onCaught?.();
  }

  override render(): ReactNode {
    const { error, componentStack } = this.state;
    const { children, fallback } = this.props;
    if (!error) return children;
    // Tested for truth: a null fallback counts as none and gives the full error page.
    if (fallback) return fallback;
    return (
      <main className="flex h-full flex-col gap-3 overflow-auto p-12 select-text">
        <h1 className="text-xl font-semibold text-ink-900">Something went wrong</h1>
        <p className="text-ink-600">Nothing is lost. Kavu opens another conversation when you reload it.</p>
        <Button className="mb-2 self-start" onClick={() => location.reload()}>
          Reload
        </Button>
        <pre className="font-mono text-sm whitespace-pre-wrap text-error">{`${error.name}: ${error.message}`}</pre>
        {componentStack && (
          <>
            <h2 className="mt-3 font-medium text-ink-700">Component stack</h2>
            <pre className="font-mono text-sm text-ink-500">{componentStack}</pre>
          </>
        )}
      </main>
    );
  }
}
