import { desktopBridge } from '../services/desktop-bridge';

/** The user has come back from a payment page in the browser: what is shown of billing is to be read again. */
export const BILLING_RETURN_EVENT = 'kavu:billing-return';

/** Where such a page sends the browser when it is done. */
export async function getBillingReturnUrl(): Promise<string> {
  const billing = desktopBridge()?.billing;
  return billing ? billing.getReturnUrl() : window.location.href;
}

export const notifyBillingReturn = (): void => {
  window.dispatchEvent(new CustomEvent(BILLING_RETURN_EVENT));
};

export function onBillingReturn(callback: () => void): () => void {
  const listener = () => callback();
  window.addEventListener(BILLING_RETURN_EVENT, listener);
  return () => window.removeEventListener(BILLING_RETURN_EVENT, listener);
}
