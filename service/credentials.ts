/** What is wrong with the address or password that somebody has typed; nothing when it can be used. */

export const emailProblem = (email: string): string | undefined =>
  /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? undefined : 'Enter a valid email address.';

export const passwordProblem = (password: string): string | undefined =>
  password.length < 8 ? 'Use at least 8 characters for your password.' : undefined;

export const WRONG_LOGIN = 'The email or password is not right.';
