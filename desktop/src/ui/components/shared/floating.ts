/** What menus and popovers have in common: a raised sheet that grows out of its trigger. */
export const floatingSheet =
  'z-50 rounded-xl bg-raised text-ink-700 shadow-float outline-none forced-colors:border data-[state=open]:animate-float-in data-[state=closed]:animate-float-out';
