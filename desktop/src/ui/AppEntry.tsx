import { type ComponentType, lazy, Suspense } from 'react';
import { App } from './App';
import { WindowFrame } from './components/shared/WindowFrame';

type Surface = () => Promise<{ default: ComponentType }>;

/**
 * Development surfaces, each in a file named after its query switch. The built page has none of them: its address
 * never carries a query.
 */
const surfaces: Record<string, Surface> = import.meta.env.DEV
  ? (import.meta.glob('./demo/surfaces/*.tsx') as Record<string, Surface>)
  : {};

/** The first switch that is set to "1" wins. */
const switches: { query: string; surface?: string; frame: 'none' | 'window' | 'scrolling window' }[] = [
  { query: 'demo', frame: 'none' },
  { query: 'a2a-mock', frame: 'window' },
  { query: 'contacts-mock', frame: 'window' },
  { query: 'agent-settings-mock', frame: 'window' },
  { query: 'auth-mock', frame: 'window' },
  { query: 'settings-mock', frame: 'window' },
  { query: 'preview', frame: 'scrolling window' },
  { query: 'mock', surface: 'preview', frame: 'scrolling window' },
  { query: 'primitives', frame: 'scrolling window' },
];

const drawn = new Map<string, ComponentType>();

function surfaceComponent(name: string): ComponentType | undefined {
  const load = surfaces[`./demo/surfaces/${name}.tsx`];
  if (load && !drawn.has(name)) drawn.set(name, lazy(load));
  return drawn.get(name);
}

/** The application, or the development surface that the page's address asks for. */
export function AppEntry() {
  const query = new URLSearchParams(window.location.search);
  const chosen = switches.find((entry) => query.get(entry.query) === '1');
  const Surface = chosen && surfaceComponent(chosen.surface ?? chosen.query);
  if (!Surface) return <App />;
  const surface = (
    <Suspense>
      <Surface />
    </Suspense>
  );
  if (chosen.frame === 'none') return surface;
  return <WindowFrame scrollable={chosen.frame === 'scrolling window'}>{surface}</WindowFrame>;
}
