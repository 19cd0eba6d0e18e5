/*
 * Tells the user that an agent has reached its daily budget, with a link to the agent's settings
 * and one numbered choice that allows the request again. The decision panel calls the predicate on
 * the request's input to pick this card. The link only moves the user within the app and sends no
 * answer, so the request still waits afterwards.
 */
import { Gauge } from 'lucide-react';
import { type Fields, stringOrNull } from '../../../../shared/values';
import { useAgentsStore } from '../../../store/useAgentsStore';
import { useAppStore } from '../../../store/useAppStore';
import { Button } from '../../shared/Button';
import { allow } from './answers';
import { ChoiceButton } from './ChoiceButton';
import { DecisionCard } from './DecisionCard';
import type { DecisionPanelProps } from './DecisionPanel';
import type { PermissionQuestion } from './questions';
import { formatMicroUsd } from './texts';

export const isAgentDailyBudgetExceeded = (input: Fields | undefined): boolean =>
  input?.type === 'agent_daily_budget_exceeded';

/**
 * Without a slug the tab still opens, and the selection of agents is left as it was.
 */
function openAgentSettings(slug: string | null): void {
  if (slug) useAgentsStore.getState().selectAgent(slug);
  useAppStore.getState().setActiveTab('agents');
}

/** An agent has spent what it may spend in a day. */
export function AgentBudgetCard({
  request: { input },
  question,
  onSubmit,
}: DecisionPanelProps & { question?: PermissionQuestion }) {
  const [slug, name, ref] = [input.agent_slug, input.agent_name, input.agent_ref].map(stringOrNull);
  // Empty strings are passed over as well as null. Name "Ada" with ref "a1" gives the title "Ada"
  // and the text "Ada (id: a1)"; a slug alone stands in both places.
  const shortName = name || ref || slug || 'This agent';
  const agent = name && ref ? `${name} (id: ${ref})` : shortName;
  // The sentence with figures needs both amounts; if either comes out empty, the card uses the one
  // without numbers.
  const spent = formatMicroUsd(input.spent_micro_usd);
  const budget = formatMicroUsd(input.budget_micro_usd);
  return (
    <DecisionCard title={`${shortName}'s daily token budget warning`} Icon={Gauge}>
      <p className="wrap-anywhere">
        {spent && budget ? (
          <>
            {agent} has used <strong className="font-semibold text-ink-900 tabular-nums">{spent}</strong> out of{' '}
            <strong className="font-semibold text-ink-900 tabular-nums">{budget}</strong> its daily token limit.
          </>
        ) : (
          'This agent has reached its daily token limit.'
        )}{' '}
        You can either increase the budget in{' '}
        <Button
          variant="link"
          size="none"
          className="text-reading font-normal"
          onClick={() => openAgentSettings(slug ?? null)}
        >
          Agent Settings
        </Button>
        , or try again after the daily limit resets.
      </p>
      <div data-choices className="-mx-2 -mb-1">
        <ChoiceButton
          number={1}
          text="Try now"
          onClick={() => onSubmit(allow({ header: question?.header ?? 'Agent Budget', label: 'Try Again' }))}
        />
      </div>
    </DecisionCard>
  );
}
