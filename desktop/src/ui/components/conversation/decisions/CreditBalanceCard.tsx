/*
 * Tells the user that the credits are used up and leads to the balances in the settings. If the
 * request brings an option, a retry button answers with it; otherwise Allow and Deny stand along
 * the lower edge. Opening the balances answers nothing, so the user can add credits and then come
 * back to the waiting request.
 */
import { Coins } from 'lucide-react';
import type { Fields } from '../../../../shared/values';
import { useAppStore } from '../../../store/useAppStore';
import { useSettingsStore } from '../../../store/useSettingsStore';
import { Button } from '../../shared/Button';
import { AllowOrDeny } from './AllowOrDeny';
import { allow } from './answers';
import { DecisionCard } from './DecisionCard';
import type { DecisionPanelProps } from './DecisionPanel';
import { DecisionText } from './DecisionText';
import type { PermissionQuestion } from './questions';
import { unwrapCodeFences } from './texts';

export const isCreditBalanceExhausted = (input: Fields | undefined): boolean =>
  input?.type === 'credit_balance_exhausted';

/**
 * The app store picks the tab and the settings store the section within it, so both must be set.
 */
function openBalances(): void {
  useAppStore.getState().setActiveTab('settings');
  useSettingsStore.getState().setActiveSection('balances');
}

/** The account has no credit left for the agent to go on. */
export function CreditBalanceCard({
  question,
  onSubmit,
}: Pick<DecisionPanelProps, 'onSubmit'> & { question?: PermissionQuestion }) {
  // Only the first option is read. Without a question the texts are empty and retry is undefined.
  // The button reads "Retry" whatever the option is called, but the answer carries the option's
  // own label.
  const { header, content = '', question: text = '', options: [retry] = [] } = question ?? {};
  return (
    <DecisionCard
      title={header || "You've run out of credits"}
      Icon={Coins}
      actions={!retry && <AllowOrDeny onSubmit={onSubmit} />}
    >
      <DecisionText pieces={unwrapCodeFences(content)} isMarkdown />
      {unwrapCodeFences(text).map((piece) => (
        <p key={piece.text} className="wrap-anywhere whitespace-pre-line">
          {piece.text}
        </p>
      ))}
      <div data-choices className="flex items-center gap-4">
        <Button size="sm" data-choice onClick={openBalances}>
          Add credits
        </Button>
        {retry && (
          <Button
            variant="text"
            size="none"
            data-choice
            className="rounded-xs text-base"
            onClick={() => onSubmit(allow({ header: header ?? 'Credits', label: retry.label }))}
          >
            Retry
          </Button>
        )}
      </div>
    </DecisionCard>
  );
}
