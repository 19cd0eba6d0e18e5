/*
 * Fills a RequestSheet with a wallet request and one button that calls `onContinue`; opening the
 * page is the caller's part. Title, description and button label each have a fallback text, while
 * the details box appears only if the request names a source or a context.
 */
import { ExternalLink } from 'lucide-react';
import type { WalletUserActionRequest } from '../../../shared/types';
import { WALLET_TEXT, WALLET_TITLE } from '../../lib/system-requests';
import { Button } from '../shared/Button';
import { Spinner } from '../shared/Spinner';
import { Details, RequestSheet } from './RequestSheet';
import { useFirstFocus } from './useFirstFocus';

interface WalletActionDialogProps {
  permission: WalletUserActionRequest;
  acting: boolean;
  /**
   * An empty string means no error, as RequestSheet draws its message box only for a text that
   * isn't empty.
   */
  error: string;
  onContinue: () => void;
}

/** Leads to the page in the browser where the user completes a payment or identity step. */
export function WalletActionDialog({ permission, acting, error, onContinue }: WalletActionDialogProps) {
  const { title, button_label, source_label, context_title } = permission.tool_input;
  // The button is disabled while `acting`, so it can't keep the focus; the hook's effect runs
  // again when the flag falls back to false.
  const next = useFirstFocus(acting);
  return (
    <RequestSheet
      title={title ?? WALLET_TITLE}
      note="Enter payment, bank, identity, or tax details only in the secure page that opens. These details are not shared with the agent."
      error={error}
      footer={
        <Button ref={next} size="lg" disabled={acting} onClick={onContinue} className="w-full shrink-0">
          <span className="truncate">{button_label ?? 'Continue setup'}</span>
          {acting ? <Spinner /> : <ExternalLink size={14} aria-hidden="true" />}
        </Button>
      }
    >
      <p className="-mt-2 wrap-anywhere text-ink-600">{permission.description ?? WALLET_TEXT}</p>
      {(source_label || context_title) && (
        <Details
          rows={[
            ['Requested by', source_label],
            ['For', context_title],
          ]}
        />
      )}
    </RequestSheet>
  );
}
