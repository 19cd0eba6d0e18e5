/** How far this computer's clock is off, by what the service's answers say of the time. */

let offsetMs = 0;

/** What the way of an answer and a header without fractions may account for. */
const INACCURACY_MS = 5000;

export function noteServiceTime(answer: Response): void {
  const time = Date.parse(answer.headers.get('date') ?? '');
  if (!Number.isFinite(time)) return;
  const offset = time - Date.now();
  offsetMs = Math.abs(offset) > INACCURACY_MS ? offset : 0;
}

/** The time as the service has it; what it has signed is judged by this. */
export const serviceNow = (): number => Date.now() + offsetMs;

/** A time of the service on this computer's clock, on which everything else that is shown stands. */
export const toLocalTime = (serviceTime: number): number => serviceTime - offsetMs;
