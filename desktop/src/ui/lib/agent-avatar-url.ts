const AVATAR_PATH = /^\/api\/agents\/[^/]+\/avatar$/;

/** Puts the agent's version into the address of an avatar that the service keeps, so that a change is fetched. */
export function versionedAgentAvatarUrl(url: string | undefined, version: string | undefined): string | undefined {
  const address = url?.trim();
  const stamp = version?.trim();
  if (!address || !stamp || !isAgentAvatar(address) || /[?&]v=/.test(address)) return address || undefined;
  return `${address}${address.includes('?') ? '&' : '?'}v=${encodeURIComponent(stamp)}`;
}

export function isAgentAvatar(address: string): boolean {
  const path = address.split('?')[0]!;
  if (AVATAR_PATH.test(path)) return true;
  return URL.canParse(address) && AVATAR_PATH.test(new URL(address).pathname);
}
