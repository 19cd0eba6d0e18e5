import { showHiddenCharacters } from '../../lib/hidden-characters';
import { Disclosure } from '../conversation/decisions/Disclosure';
import type { DealProposal } from './deal-proposal';

/** What the agent would offer in the user's name: the money and the date first. */
export const ProposalSummary = ({ review }: { review: DealProposal }) => (
  <section aria-label="Proposal" className="flex flex-col gap-2 rounded-lg border border-line px-3 py-2.5">
    <p className="flex flex-wrap gap-x-6 gap-y-1 text-ink-600">
      <span>
        Price <strong className="font-semibold text-ink-900 tabular-nums">{showHiddenCharacters(review.price)}</strong>
      </span>
      <span>
        Delivery{' '}
        <strong className="font-semibold text-ink-900 tabular-nums">{showHiddenCharacters(review.deadline)}</strong>
      </span>
    </p>
    <p className="wrap-anywhere whitespace-pre-wrap">{showHiddenCharacters(review.message)}</p>
    {review.taskRef && (
      <Disclosure summary={`Task reference${review.revision && ` · Revision ${review.revision}`}`}>
        <p className="mt-1 pl-4.5 font-mono text-sm wrap-anywhere">{showHiddenCharacters(review.taskRef)}</p>
      </Disclosure>
    )}
  </section>
);
