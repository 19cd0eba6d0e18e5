import { type ComponentType, useEffect, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';

/** Brings a component's code; always the same function for one component. */
export type LoadComponent<Props> = () => Promise<ComponentType<Props>>;

const components = new WeakMap<object, unknown>();

interface OnDemandProps<Props> {
  load: LoadComponent<Props>;
  props: Props;
}

/**
 * Shows a component whose code is loaded when it is first needed. Unlike with `lazy` it appears as soon as it is there:
 * React holds back what has had a fallback for a third of a second.
 */
export function OnDemand<Props extends object>({ load, props }: OnDemandProps<Props>) {
  const [, setLoaded] = useState<LoadComponent<Props>>();
  useEffect(() => {
    if (components.has(load)) return;
    load().then(
      (component) => {
        components.set(load, component);
        setLoaded(() => load);
      },
      (error: unknown) => reportHandled(error, 'desktop/src/ui/components/shared/OnDemand:1'),
    );
  }, [load]);
  const Component = components.get(load) as ComponentType<Props> | undefined;
  return Component && <Component {...props} />;
}
