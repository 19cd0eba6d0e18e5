/*
 * Shows an offered or agreed task as a notice, and its full terms in a dialog. Pressing the notice
 * sets the open state held here, and closing the dialog clears it. Both are drawn from the same
 * parsed card, so opening the dialog fetches nothing here.
 */
import { CircleCheck, FileText } from 'lucide-react';
import { useState } from 'react';
import { Dialog } from '../../../shared/Dialog';
import { NoticeButton } from './NoticeButton';
import type { OfferCardInfo } from './notices';

/** A task that was offered or agreed on. */
export function TaskOfferCard({ card }: { card: OfferCardInfo }) {
  // UserMessageBubble keys this card by taskRef, so another task or version starts with its dialog
  // closed.
  const [isOpen, setOpen] = useState(false);
  const { task, price, agreed } = card;
  // A missing deadline stays null, so neither the notice nor the dialog's description, which joins
  // only the values present, shows a bare 'Due'.
  const deadline = card.deadline && `Due ${card.deadline}`;
  return (
    <>
      <NoticeButton
        name={`View task: ${task.title}, version ${task.version}`}
        kind={
          <>
            {agreed ? <CircleCheck size={13} aria-hidden="true" /> : <FileText size={13} aria-hidden="true" />}
            {agreed ? 'Task agreed' : 'TASK'}
          </>
        }
        version={`v${task.version}`}
        title={task.title}
        action="View task"
        onClick={() => setOpen(true)}
      >
        {(price || deadline) && (
          <span className="flex gap-3">
            {price && <span className="font-medium text-ink-800">{price}</span>}
            {deadline && <span>{deadline}</span>}
          </span>
        )}
      </NoticeButton>
      <Dialog
        open={isOpen}
        onClose={() => setOpen(false)}
        size="md"
        title={task.title}
        description={[price, deadline, task.service_category].filter(Boolean).join(' · ')}
      >
        {task.description && <p className="text-reading wrap-anywhere whitespace-pre-wrap">{task.description}</p>}
        <Items title="Deliverables" items={task.deliverables} />
        <Items title="Acceptance criteria" items={task.acceptance_criteria} />
      </Dialog>
    </>
  );
}

/**
 * An empty list leaves out its heading too. Entries are plain texts that may repeat, so their
 * position is the key, which suits a list that is only displayed.
 */
function Items({ title, items }: { title: string; items: string[] }) {
  if (items.length === 0) return null;
  return (
    <section>
      <h3 className="font-semibold text-ink-900">{title}</h3>
      <ul className="mt-1 list-disc space-y-1 pl-4 wrap-anywhere marker:text-ink-400">
        {items.map((item, index) => (
          <li key={index}>{item}</li>
        ))}
      </ul>
    </section>
  );
}
