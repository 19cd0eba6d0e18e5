import { isMisleadingName } from '../a2a/names';

interface Named {
  username?: string | null;
  display_name?: string | null;
}

/** What somebody calls themselves, unless it reads like the user's own name. */
export function personName({ username, display_name: name }: Named): string {
  const handle = username ? `@${username}` : '?';
  return name && !isMisleadingName(name) ? name : handle;
}

/** User names are the same in any spelling. */
export const isSameUser = (one: string | null | undefined, other: string | null | undefined): boolean =>
  Boolean(one && other) && one!.toLowerCase() === other!.toLowerCase();
