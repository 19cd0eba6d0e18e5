/** The loopback broker for the product's local tools. Not part of this version: it never listens. */
export async function startLocalBroker(_options: { onBillingReturn: () => void }): Promise<void> {}
export async function stopLocalBroker(): Promise<void> {}
export function refreshLocalBrokerUser(): void {}

export function getLocalBrokerBillingReturnUrl(): string {
  throw new Error('Local broker is not ready');
}
