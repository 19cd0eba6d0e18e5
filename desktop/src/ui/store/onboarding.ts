import type { UserProfile } from './profile-record';

export const USERNAME_PATTERN = /^[a-z0-9][a-z0-9_-]{1,62}[a-z0-9]$/;

export const ONBOARDING_CONFIRM_TEXT = {
  title: 'Confirm your profile',
  description:
    'Confirm your details to continue. Your agents, conversations and proposals will stay with this account.',
  action: 'Save and continue',
  switchAccount: 'Switch account',
};

export interface OnboardingInput {
  display_name: string;
  username: string;
}

/** The profile change that ends the confirmation, or an error that says what to mend. */
export function validateOnboardingProfile(input: OnboardingInput) {
  const display_name = input.display_name.trim();
  const username = input.username.trim().toLowerCase();
  if (!display_name) throw new Error('Enter a display name.');
  if (!USERNAME_PATTERN.test(username)) {
    throw new Error('Usernames are 3-64 characters: lowercase letters, numbers, hyphens, underscores.');
  }
  return { display_name, username, preferences: { onboarded: true } };
}

/** The user has yet to confirm the profile before the main layout opens. */
export const needsOnboarding = (profile: UserProfile | null, userId: string | null | undefined): boolean =>
  profile !== null && profile.user_id === userId && profile.preferences.onboarded !== true;
