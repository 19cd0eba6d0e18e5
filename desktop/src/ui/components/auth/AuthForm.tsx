import { type ReactNode, useLayoutEffect, useRef } from 'react';

interface AuthFormProps {
  onSubmit: () => unknown;
  busy: boolean;
  children: ReactNode;
}

/** One step's fields; Enter in any of them presses its main button. */
export function AuthForm({ onSubmit, busy, children }: AuthFormProps) {
  const form = useRef<HTMLFormElement>(null);
  const lastField = useRef<HTMLInputElement>(null);

  const wasBusy = useRef(busy);

  // A field loses the focus while it is disabled. After a refusal the user goes on where they stopped; what can't be
  // read, or fills its field, is typed anew.
  useLayoutEffect(() => {
    const isAnswered = wasBusy.current && !busy;
    wasBusy.current = busy;
    const field = lastField.current;
    // A quick answer comes before the browser has taken the focus away.
    const isFocusFree = [document.body, field].includes(document.activeElement as HTMLElement);
    if (!isAnswered || !isFocusFree || !field || !form.current?.contains(field)) return;
    field.focus();
    if (field.type === 'password' || field.inputMode === 'numeric') field.select();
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
