/**
 * Addresses without their passwords. Passwords hold "#", "/", "?" and "@" as they come, where a URL parser cuts the
 * address in the wrong place; so what stands between the first ":" and the last "@" of the text goes.
 */
const password = /(\/\/[^\s:@"'<>]*):[^\s"'<>]*@/g;

export const redactUrlPassword = (url: string): string => url.replace(password, '$1@').replace(/\/$/, '');
