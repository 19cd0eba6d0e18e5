/*
 * Holds the e-mail choices as plain data: groups in a fixed order, some with finer options below
 * them. Each entry ties a preference key of the profile store to the words that describe it.
 * Nothing is read or saved here, and whether a choice is on is not part of the data.
 */
import type { EmailPreferenceKey } from '../../store/useProfileStore';

/**
 * Used for groups and for their options, so both can be drawn and switched in the same way.
 */
export interface EmailChoice {
  /**
   * Typed by the store, so a misspelt key doesn't compile. Go by the key and not by the label when
   * changing an entry, as the two can differ: `email_task_updates` is labelled "Delivery review",
   * while "Routine task updates" belongs to `email_task_milestones`.
   */
  key: EmailPreferenceKey;
  label: string;
  description: string;
}

/**
 * A group has a key of its own, so it is a preference too and not just a heading. Connections and
 * job recommendations have no options and are switched as a whole.
 */
export interface EmailNotificationGroup extends EmailChoice {
  /** Finer choices, which count while the group is on. */
  options?: EmailChoice[];
}

/** What the service writes e-mails about. */
export const EMAIL_NOTIFICATION_GROUPS: EmailNotificationGroup[] = [
  {
    key: 'email_contact_requests',
    label: 'Connections',
    description: 'Contact requests and connection updates.',
  },
  {
    key: 'email_marketplace_updates',
    label: 'Marketplace updates',
    description: 'Applications, offers, and application outcomes.',
    options: [
      {
        key: 'email_new_applications',
        label: 'New applications',
        description: 'Someone applies to a job you posted.',
      },
      { key: 'email_offers', label: 'Offers', description: 'A formal offer for a task you applied for.' },
      {
        key: 'email_application_outcomes',
        label: 'Application outcomes',
        description: 'When your application is not selected.',
      },
    ],
  },
  {
    key: 'email_job_recommendations',
    label: 'Job recommendations',
    description: 'Matching jobs, when recommendations become available.',
  },
  {
    key: 'email_paid_task_updates',
    label: 'Paid task updates',
    description: 'Tasks needing your attention and important outcomes.',
    options: [
      {
        key: 'email_deal_reviews',
        label: 'Task agreements',
        description: 'Agreements needing your confirmation or changes.',
      },
      {
        key: 'email_task_updates',
        label: 'Delivery review',
        description: 'Deliveries waiting for your acceptance.',
      },
      {
        key: 'email_task_milestones',
        label: 'Routine task updates',
        description: 'Work is ready to start, or your delivery was accepted. Optional.',
      },
      {
        key: 'email_cancellations',
        label: 'Cancellations and disputes',
        description: 'Requests needing your response and important outcomes.',
      },
    ],
  },
  {
    key: 'email_payments',
    label: 'Payments',
    description: 'Payment reminders, releases, refunds, and payouts.',
    options: [
      {
        key: 'email_payment_required',
        label: 'Payment reminders',
        description: 'Payments due or failed payments needing attention.',
      },
      {
        key: 'email_payment_updates',
        label: 'Payments and payouts',
        description: 'Payment releases, refunds, and withdrawal results.',
      },
      {
        key: 'email_payment_processing',
        label: 'Routine payment updates',
        description: 'Funding confirmations and withdrawals in progress. Optional.',
      },
    ],
  },
];
