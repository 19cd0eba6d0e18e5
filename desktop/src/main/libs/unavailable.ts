/** A feature that this version does not have yet. */
export class UnavailableFeatureError extends Error {
  override readonly name = 'UnavailableFeatureError';
}

/** The answer of such a feature: it names the feature and invents nothing. */
export function unavailable(feature: string): never {
  throw new UnavailableFeatureError(`${feature} is not part of this version of Kavu yet.`);
}
