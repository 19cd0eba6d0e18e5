import type { ReactNode } from 'react';

/** One step's fields; Enter in any of them presses its main button. */
export const AuthForm = ({ onSubmit, children }: { onSubmit: () => unknown; children: ReactNode }) => (
  <form
    noValidate
    onSubmit={(event) => {
      event.preventDefault();
      void onSubmit();
    }}
    className="flex w-full flex-col gap-3"
  >
    {children}
  </form>
);
