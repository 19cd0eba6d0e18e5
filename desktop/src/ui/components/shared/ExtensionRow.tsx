import { type ReactNode, useId } from 'react';
import { handFocusToNeighbour } from './focus-handover';
import { ScopeBadge } from './ScopeBadge';

/** What a row shows besides the entry itself. */
export interface RowFrame {
  /** The level it comes from, where the list holds several. */
  scope?: string;
  /** Present where entries can be switched on and off. */
  control?: { isOn: boolean; onChange: (isOn: boolean) => void };
}

interface ExtensionRowProps {
  frame: RowFrame;
  /** What its switch is for. */
  name: string;
  title: ReactNode;
  detail?: ReactNode;
  /** The entry's own control. */
  end?: ReactNode;
  /** Below, where it can hold controls of its own. */
  children?: ReactNode;
}

export function ExtensionRow({ frame, name, title, detail, end, children }: ExtensionRowProps) {
  const { scope, control } = frame;
  const id = useId();
  const Head = control ? 'label' : 'div';
  return (
    <li ref={handFocusToNeighbour} className="flex min-w-0 flex-col gap-1 px-3 py-2">
      <div className="flex min-w-0 items-start gap-3">
        <Head className="flex min-w-0 flex-1 items-start gap-3">
          {control && (
            <input
              type="checkbox"
              aria-label={name}
              aria-describedby={detail ? id : undefined}
              checked={control.isOn}
              onChange={({ target }) => control.onChange(target.checked)}
              className="mt-1 size-4 shrink-0 accent-accent"
            />
          )}
          <div className="min-w-0 flex-1">
            <div className="flex min-h-6 min-w-0 flex-wrap items-center gap-x-2 gap-y-0.5 font-medium wrap-anywhere text-ink-800">
              {title}
              {scope !== undefined && <ScopeBadge scope={scope} />}
            </div>
            {detail && (
              <div id={id} className="text-sm text-ink-500">
                {detail}
              </div>
            )}
          </div>
        </Head>
        {end}
      </div>
      {children && <div className={control && 'pl-7'}>{children}</div>}
    </li>
  );
}
