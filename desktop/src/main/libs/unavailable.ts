/** The answer of a feature that this version does not have yet: it names the feature and invents nothing. */
export function unavailable(feature: string): never {
  throw new Error(`${feature} is not part of this version of Kavu yet.`);
}
