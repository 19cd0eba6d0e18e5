/*
 * Turns an error text into a card. The classification supplies a title, a message and perhaps an
 * action, and up to two buttons follow below them: one carries out the action by way of the
 * settings and app stores, the other opens the raw text. Whether that text is open is state of the
 * single card.
 */
import { TriangleAlert } from 'lucide-react';
import { useId, useState } from 'react';
import { useAppStore } from '../../../store/useAppStore';
import { useSettingsStore } from '../../../store/useSettingsStore';
import { Button } from '../../shared/Button';
import type { ErrorEvent } from '../transcript';
import { type ClassifiedError, classifyErrorText, UNKNOWN_ERROR_TITLE } from './classify-error';

/** What went wrong in the transcript, what the user can do about it, and the service's own text on demand. */
export function ErrorCard({ text }: { text: string }) {
  const [isOpen, setOpen] = useState(false);
  // Ties the button to the details it controls, and stays distinct where several error cards are
  // on the page.
  const detailsId = useId();
  const { title, message, action, raw } = classifyErrorText(text);
  // An unknown error already shows its raw text as the message, so details would only repeat it:
  // 'The disk is full' gets no button, 'HTTP 429 from the model' gets one.
  const hasDetails = title !== UNKNOWN_ERROR_TITLE;
  return (
    <div className="rounded-lg border border-error/25 bg-error/5 px-3.5 py-3 text-base text-ink-700">
      <p className="flex items-center gap-2 font-semibold text-error">
        <TriangleAlert size={14} aria-hidden="true" className="shrink-0" />
        {title}
      </p>
      <p className="mt-1 wrap-anywhere whitespace-pre-wrap">{message}</p>
      {(action || hasDetails) && (
        <div className="mt-2 flex gap-4">
          {action && (
            <Button variant="link" size="none" onClick={() => follow(action)}>
              {action.label}
            </Button>
          )}
          {hasDetails && (
            <Button
              variant="text"
              size="none"
              aria-expanded={isOpen}
              aria-controls={detailsId}
              onClick={() => setOpen(!isOpen)}
            >
              {isOpen ? 'Hide details' : 'Show details'}
            </Button>
          )}
        </div>
      )}
      {hasDetails && isOpen && (
        <pre
          id={detailsId}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable with the keyboard
          tabIndex={0}
          className="mt-2 max-h-[12rem] overflow-auto rounded-sm bg-ink-900/5 p-2 font-mono text-xs wrap-anywhere whitespace-pre-wrap"
        >
          {raw}
        </pre>
      )}
    </div>
  );
}

/**
 * The section is chosen before the tab is switched; without one, the settings keep the section
 * they had. Reading the stores through getState subscribes no component to them.
 */
function follow({ tab, settingsSection }: NonNullable<ClassifiedError['action']>): void {
  if (settingsSection) useSettingsStore.getState().setActiveSection(settingsSection);
  useAppStore.getState().setActiveTab(tab);
}

export const ErrorEventCard = ({ event }: { event: ErrorEvent }) => <ErrorCard text={event.error} />;
