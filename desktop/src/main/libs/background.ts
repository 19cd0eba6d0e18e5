import { reportHandled } from '../../shared/report-handled';

/** Lets work run on its own; a failure is reported and logged under the given text, and affects nothing else. */
export function inBackground(work: Promise<unknown>, logText: string, level: 'error' | 'warn' = 'error'): void {
  work.catch((error) => {
    reportHandled(error);
    console[level](logText, error);
  });
}
