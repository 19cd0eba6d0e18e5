/**
 * One request of a waiting agent, with the ways to answer it. Which card shows it follows from the fields that the
 * service wrote; what the agent itself put among its arguments is shown, but decides nothing.
 */
import { useState } from 'react';
import { taskApplyAdditionalArgs } from '../../../../shared/task-apply-call';
import type { PermissionRequest, PermissionResult } from '../../../../shared/types';
import { isPlainObject, isText } from '../../../../shared/values';
import { useAppStore } from '../../../store/useAppStore';
import { DealPermissionCard } from '../../DealPermissionCard';
import { isProposalAll, parseDealProposal } from '../../DealPermissionCard/deal-proposal';
import { meansWhatItSays, parseDealPermissionPayload } from '../../DealPermissionCard/deal-review';
import { ProposalSummary } from '../../DealPermissionCard/ProposalSummary';
import { SellerInformationNotice } from '../../DealPermissionCard/SellerInformationNotice';
import { AgentBudgetCard, isAgentDailyBudgetExceeded } from './AgentBudgetCard';
import { CreditBalanceCard, isCreditBalanceExhausted } from './CreditBalanceCard';
import { FileEditCard } from './FileEditCard';
import { PermissionCard } from './PermissionCard';
import { QuestionsCard } from './QuestionsCard';
import { readQuestions } from './questions';
import { isMcpCallTold } from './texts';

export interface DecisionPanelProps {
  /**
   * The session id isn't needed here: whether the agent runs is read from the active session in
   * the store.
   */
  request: Omit<PermissionRequest, 'sessionId'>;
  /** The answer; the card stays until the request is gone from the store. */
  onSubmit: (result: PermissionResult) => void;
}

/** Fades while an answer is on its way; a failed one can be given again. */
export function DecisionPanel({ request, onSubmit }: DecisionPanelProps) {
  const { toolUseId } = request;
  // Holds the id of the answered request instead of a flag, so nothing has to be reset. After "a"
  // is answered, a following request "b" compares unequal and is drawn as unanswered.
  const [answeredId, setAnsweredId] = useState<string>();
  // Selects just this one value, so other changes in the store don't redraw the panel. It is falsy
  // without an active session.
  const isRunning = useAppStore(({ sessions, activeSessionId: id }) => id && sessions[id]?.status === 'running');
  // The fade ends when the session stops running, even though the answered id stays set.
  const isSending = isRunning && answeredId === toolUseId;
  const submit = (result: PermissionResult) => {
    setAnsweredId(toolUseId);
    onSubmit(result);
  };
  return (
    <div
      aria-busy={isSending || undefined}
      data-answered={answeredId === toolUseId || undefined}
      className="transition-opacity aria-busy:opacity-50 aria-busy:delay-150"
    >
      {/* What the user has chosen belongs to one request. */}
      <Decision key={toolUseId} request={request} onSubmit={submit} />
    </div>
  );
}

/**
 * Tries the special cards in a fixed order, and the first that fits is returned: deal review, file
 * edit, daily budget, credit balance. Whatever is left goes to the general cards, with or without
 * questions.
 */
function Decision({ request, onSubmit }: DecisionPanelProps) {
  const { toolName, input = {} } = request;
  const questions = readQuestions(request);
  const [question] = questions;

  // If there is a plain object in tool_input, only that is searched; a deal_review beside it goes
  // unseen.
  const { deal_review } = isPlainObject(input.tool_input) ? input.tool_input : input;
  const review = parseDealPermissionPayload(deal_review);
  // A review that can be parsed but fails the second check falls through to the cards below.
  if (review && meansWhatItSays(review)) {
    return (
      <DealPermissionCard
        review={review}
        questionHeader={question?.header || 'Deal permission'}
        originalInput={input}
        toolName={toolName}
        onSubmit={onSubmit}
      />
    );
  }

  const { type, path, unified_diff: diff } = input;
  // The field unified_diff must be present, but needn't be text: any other value is shown as an
  // empty diff. A missing field or an empty path leads to the general cards instead.
  if ((type === 'file_edit' || type === 'sensitive_file_edit') && 'unified_diff' in input && isText(path) && path) {
    return (
      <FileEditCard
        request={request}
        path={path}
        unifiedDiff={isText(diff) ? diff : ''}
        question={question}
        onSubmit={onSubmit}
      />
    );
  }
  if (isAgentDailyBudgetExceeded(input)) {
    return <AgentBudgetCard request={request} question={question} onSubmit={onSubmit} />;
  }
  if (isCreditBalanceExhausted(input)) return <CreditBalanceCard question={question} onSubmit={onSubmit} />;

  const proposal = parseDealProposal(toolName, input);
  // Decides whether the original parameters start folded. They start open unless the proposal
  // covers the whole input.
  const isCallTold = proposal !== null && isProposalAll(input);
  const sellerInformation = taskApplyAdditionalArgs(toolName, input);
  const summary = (
    <>
      {proposal && <ProposalSummary review={proposal} />}
      {sellerInformation && <SellerInformationNotice information={sellerInformation} />}
    </>
  );
  // With no question there is nothing to choose from, so this card offers just Allow and Deny.
  if (questions.length === 0) {
    return <PermissionCard request={request} summary={summary} isCallTold={isCallTold} onSubmit={onSubmit} />;
  }
  return (
    <QuestionsCard
      request={request}
      questions={questions}
      summary={summary}
      isCallTold={isCallTold || isMcpCallTold(input)}
      onSubmit={onSubmit}
    />
  );
}
