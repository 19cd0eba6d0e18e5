/** Ready-made pictures for new agents, on a host that the build names. Without one the service draws them. */
const AVATAR_PRESET_HOST: string = import.meta.env?.VITE_AVATAR_PRESET_HOST || '';
const AVATAR_PRESET_SET = 'monsters';
const AVATAR_PRESET_COUNT = 108;

const pathStart = `/agent-avatar-presets/${AVATAR_PRESET_SET}/${AVATAR_PRESET_SET}-`;

export const hasAvatarPresets = AVATAR_PRESET_HOST !== '';

export function parseAvatarPresetIndex(url: string): number | null {
  const address = url.trim().split('?')[0]!;
  const path = URL.canParse(address) ? new URL(address).pathname : address;
  const digits = path.startsWith(pathStart) && /^(\d{3})\.png$/.exec(path.slice(pathStart.length))?.[1];
  const number = Number(digits || 0);
  return number >= 1 && number <= AVATAR_PRESET_COUNT ? number : null;
}

/** Another one than the present picture; nothing where there is no host. */
export function randomAvatarPresetUrl(current = '', host = AVATAR_PRESET_HOST): string {
  if (!host) return '';
  const drawn = (crypto.getRandomValues(new Uint32Array(1))[0]! % AVATAR_PRESET_COUNT) + 1;
  const number = drawn === parseAvatarPresetIndex(current) ? (drawn % AVATAR_PRESET_COUNT) + 1 : drawn;
  return `${host.replace(/\/+$/, '')}${pathStart}${String(number).padStart(3, '0')}.png`;
}
