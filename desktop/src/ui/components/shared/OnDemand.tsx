import { type FunctionComponent, useEffect, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';

/** Brings a component's code; always the same function for one component. */
export type LoadComponent<Props> = () => Promise<FunctionComponent<Props>>;

const components = new WeakMap<object, unknown>();

/** For what the first screen shows: it stands there at once. */
export function alreadyLoaded<Props>(component: FunctionComponent<Props>): LoadComponent<Props> {
  const load = async () => component;
  components.set(load, component);
  return load;
}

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
  const [failure, setFailure] = useState<{ error: unknown }>();
  useEffect(() => {
    if (components.has(load)) return;
    load().then(
      (component) => {
        components.set(load, component);
        setLoaded(() => load);
      },
      (error: unknown) => {
        reportHandled(error);
        setFailure({ error });
      },
    );
  }, [load]);
  // The error boundary around it says so.
  if (failure) throw failure.error;
  const Component = components.get(load) as FunctionComponent<Props> | undefined;
  return Component && <Component {...props} />;
}
