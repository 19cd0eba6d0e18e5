/** Speed as ratios within one run: absolute times say more of the machine than of the program. */
import { expect } from 'vitest';

export const median = (values: number[]): number => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!;

export async function timed(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Runs both sides in turn, so that a busy moment of the machine meets both, and compares their medians. */
export async function compare(
  name: string,
  limit: number,
  rounds: number,
  measured: () => Promise<number>,
  reference: () => Promise<number>,
): Promise<void> {
  const [ours, theirs]: [number[], number[]] = [[], []];
  for (let round = 0; round < rounds; round += 1) {
    theirs.push(await reference());
    ours.push(await measured());
  }
  report(name, median(ours), median(theirs), limit);
}

export function report(name: string, ours: number, theirs: number, limit: number, unit = 'ms'): void {
  const ratio = ours / theirs;
  const values = `${ours.toFixed(1)} ${unit} against ${theirs.toFixed(1)} ${unit}`;
  process.stdout.write(`${name.padEnd(64)} ${ratio.toFixed(2)} x  (at most ${limit} x; ${values})\n`);
  expect(ratio, name).toBeLessThanOrEqual(limit);
}
