/** The one deal that the scripted agent takes part in. */
const DEAL_ID = 'deal_1';

/**
 * The review and the offer below hold this same object, so a change here shows in both. The id and
 * version are also written out in `ref` and again in `OFFER`, and must be changed together.
 */
export const TASK = {
  ref: 'task://task_1/version/1',
  version: 1,
  title: 'Twelve icons',
  description: 'Line icons for the new start page, light and dark.',
  deliverables: ['Twelve SVG files'],
  acceptance_criteria: ['Readable at 16 pixels'],
  budget: { amount: '480.00', currency: 'EUR' },
  service_category: 'design',
  delivery_deadline: '2030-06-30',
  attachment_refs: [],
};

/**
 * Shared by the review and the delivery, so that both point to the same contract.
 */
const CONTRACT = `deal://${DEAL_ID}/contract/1`;

/**
 * What the user is asked to decide before the offer is accepted. `value` is the answer itself and
 * `label` the words for it.
 */
export const DEAL_REVIEW = {
  schema_version: 2,
  kind: 'deal_permission',
  transition: 'offer.accepted',
  title: 'Accept the offer of Studio North',
  summary: 'Studio North would draw twelve icons by the end of the month.',
  deal_id: DEAL_ID,
  conversation_id: 'conversation_1',
  remote_context_id: null,
  actor: { name: 'Your agent' },
  counterparty: { name: 'Studio North', identity: '@studio-north/design' },
  role: 'buyer',
  task: TASK,
  contract: {
    ref: CONTRACT,
    filename: 'contract.md',
    attachment_id: null,
    path: null,
    created_at: '2030-06-01T09:00:00Z',
  },
  attachments: [],
  message: 'We can begin on Monday.',
  actions: { approve: { value: 'approve', label: 'Accept offer' }, reject: { value: 'reject', label: 'Decline' } },
};

/** What messages of the platform carry about the deal. */
export const OFFER = {
  action: 'offer',
  state: 'made',
  deal_id: DEAL_ID,
  marketplace_task_ref: TASK.ref,
  marketplace_task_id: 'task_1',
  marketplace_task_version: 1,
  marketplace_task_snapshot: { task: TASK },
};

/**
 * The later stage of the same deal, with its title taken from the task. The buyer's time for
 * review ends a week after the task's delivery deadline.
 */
export const DELIVERY = {
  action: 'work',
  state: 'delivered',
  deal_id: DEAL_ID,
  contract_ref: CONTRACT,
  deal_title: TASK.title,
  buyer_review_deadline: '2030-07-07T18:00:00Z',
};
