/** A feature that this version does not have yet. */
export class UnavailableFeatureError extends Error {
  override readonly name = 'UnavailableFeatureError';
}

/** The answer of such a feature: it names the feature and invents nothing. */
export function unavailable(feature: string): never {
  throw new UnavailableFeatureError(`${feature} is not part of this version of Kavu yet.`);
}

/** For work that starts by itself: nobody asked for the feature, so nobody is told that it is missing. */
export function unlessUnavailable(error: unknown): void {
  if (!(error instanceof UnavailableFeatureError)) throw error;
}
