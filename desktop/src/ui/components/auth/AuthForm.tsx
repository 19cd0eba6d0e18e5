import { type ReactNode, useEffect, useRef } from 'react';

interface AuthFormProps {
  onSubmit: () => unknown;
  busy: boolean;
  children: ReactNode;
}

/** One step's fields; Enter in any of them presses its main button. */
export function AuthForm({ onSubmit, busy, children }: AuthFormProps) {
  const form = useRef<HTMLFormElement>(null);
  const lastField = useRef<HTMLInputElement>(null);

  // A field loses the focus while it is disabled. After a refusal the user types the next answer over the last one.
  useEffect(() => {
    if (busy || document.activeElement !== document.body || !form.current?.contains(lastField.current)) return;
    lastField.current?.focus();
    lastField.current?.select();
  }, [busy]);

  return (
    <form
      ref={form}
      noValidate
      onFocus={(event) => {
        if (event.target instanceof HTMLInputElement) lastField.current = event.target;
      }}
      onSubmit={(event) => {
        event.preventDefault();
        void onSubmit();
      }}
      className="flex w-full flex-col gap-3"
    >
      {children}
    </form>
  );
}
