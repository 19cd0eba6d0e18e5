/*
 * Draws one deal step as a decision card and sends the owner's answer back through onSubmit. The
 * checked review supplies the text, the documents and the two answer values, while the raw input
 * supplies the workspace and any further arguments of the call. openerOf works out how each
 * document can be opened, and DocumentButton runs that and reports a failure as a notification.
 * When the call holds more than the review, the button texts become general and the remaining
 * arguments are shown too.
 */
import { FileText, Handshake, Paperclip } from 'lucide-react';
import type { ReactNode } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { PermissionResult } from '../../../shared/types';
import { asPlainObject, type Fields, isText } from '../../../shared/values';
import { showHiddenCharacters } from '../../lib/hidden-characters';
import { apiJson } from '../../services/api-client';
import { openAttachment } from '../../services/open-attachment';
import { useAppStore } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';
import { allow, deny } from '../conversation/decisions/answers';
import { DecisionActionBar } from '../conversation/decisions/DecisionActionBar';
import { DecisionCard } from '../conversation/decisions/DecisionCard';
import { OriginalParameters } from '../conversation/decisions/OriginalParameters';
import { Parameters } from '../conversation/decisions/Parameters';
import { WantedTool } from '../conversation/decisions/WantedTool';
import { Button } from '../shared/Button';
import { TaskTermsView } from '../shared/MarketplaceTaskPreview';
import { APPROVAL_LABELS, type DealContract, type DealDocument, type DealPermissionPayload } from './deal-review';

/**
 * The review is already parsed, whereas originalInput is the raw input as a whole; the card needs
 * both, because arguments outside the review appear only in the latter.
 */
interface DealPermissionCardProps {
  review: DealPermissionPayload;
  questionHeader: string;
  originalInput: Fields;
  toolName: string;
  onSubmit: (result: PermissionResult) => void;
}

/**
 * An empty or missing value becomes NaN first, since new Date(null) would be a valid date in 1970.
 * These, like unreadable texts, give an empty string, which callers can test before adding a
 * separator.
 */
export function formatDecisionDate(value: string | null | undefined): string {
  const date = new Date(value || Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  return date.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
}

/**
 * The shape shared by contracts and attachments. Attachments have no ref, so the contract route in
 * openerOf stays closed to them.
 */
type DealItem = Partial<DealContract> & Pick<DealDocument, 'attachment_id' | 'path'>;

/** How a document of the deal opens; nothing where there is no way. */
function openerOf(
  item: DealItem,
  conversationId: string | null,
  workspace: string,
  sessionId: string | null,
): (() => Promise<unknown>) | undefined {
  // The first way that has all it needs wins: an attachment id, then a contract ref together with
  // a conversation, then a path together with a workspace and a session. An item with no id, no
  // ref and the path "terms.md" opens as a file for workspace "w" in an active session; without a
  // session it yields undefined and its button is disabled.
  const { attachment_id: id, ref, path } = item;
  if (id) {
    // The id is encoded so that it stays one segment of the path: "a/b" becomes "a%2Fb".
    const uri = `/api/a2a/attachments/${encodeURIComponent(id)}`;
    return () => openAttachment({ uri, title: item.filename || 'Deal attachment' });
  }
  if (ref && conversationId) return () => openContract(conversationId, ref);
  if (path && workspace && sessionId) return () => usePanelStore.getState().openFile(path, workspace, sessionId);
  return undefined;
}

/**
 * Only the content is required, and an empty text passes as content. A missing ref or filename in
 * the reply is replaced by the requested ref and a general title. The error thrown here reaches
 * the button's catch.
 */
async function openContract(conversationId: string, contractRef: string): Promise<void> {
  const { ref, filename, content } = await apiJson<Partial<Record<'ref' | 'filename' | 'content', string>>>(
    `/api/a2a/conversations/${encodeURIComponent(conversationId)}/contract?ref=${encodeURIComponent(contractRef)}`,
  );
  if (!isText(content)) throw new Error('The contract is invalid.');
  usePanelStore.getState().openContent(ref || contractRef, filename || 'Contract terms', content, 'text/markdown');
}

const Caption = ({ children }: { children: ReactNode }) => <p className="text-base text-ink-500">{children}</p>;

interface DocumentButtonProps {
  label: string;
  hint: string;
  Icon: typeof FileText;
  /**
   * Left undefined when openerOf finds no way, which disables the button.
   */
  open?: () => Promise<unknown>;
  /** Told to the user when it can't be opened. */
  failure: string;
}

function DocumentButton({ label, hint, Icon, open, failure }: DocumentButtonProps) {
  // The rejection is caught here because nothing awaits a click handler's promise; the user learns
  // of it through a panel notification, with the button's own failure text passed along as the
  // fallback.
  const onClick = () =>
    open?.().catch((error: unknown) => {
      reportHandled(error);
      const message = errorText(error, failure);
      usePanelStore.getState().addNotification({ type: 'error', message, dismissed: false });
    });
  return (
    <Button
      variant="secondary"
      size="sm"
      title={hint}
      disabled={!open}
      onClick={onClick}
      className="max-w-full justify-start self-start font-mono font-normal"
    >
      <Icon size={13} aria-hidden="true" />
      <span className="truncate">{label}</span>
    </Button>
  );
}

/** A step of a deal that the agent may only take with its owner's word. */
export function DealPermissionCard(props: DealPermissionCardProps) {
  // The review's values are sent back, but its button labels are not displayed; the texts on the
  // buttons come from this component and APPROVAL_LABELS.
  const { review, questionHeader, originalInput, toolName, onSubmit } = props;
  const { transition, conversation_id: conversationId, deal_id: dealId, contract, attachments, message } = review;
  const { approve, reject } = review.actions;
  const sessionId = useAppStore(({ activeSessionId }) => activeSessionId);
  // Anything but text counts as no workspace, and so does text made of spaces; the path route in
  // openerOf is then closed.
  const workspace = isText(originalInput.workspace) ? originalInput.workspace.trim() : '';

  // The || also skips empty texts, so the label is the first filled one of the three. If none is
  // filled, the contract block is left out even though a contract object exists.
  const contractLabel = contract?.filename || contract?.ref || contract?.path;
  const contractDate = formatDecisionDate(contract?.created_at);
  // Takes the review record out of the arguments so that only what goes beyond it remains. For a
  // tool_input of { deal_review: {...}, note: "x" } call is { note: "x" } and doesMore is true;
  // with deal_review alone call is empty and the step's own label is used.
  const { deal_review: _, ...call } = asPlainObject(originalInput.tool_input) ?? {};
  const doesMore = Object.keys(call).length > 0;
  return (
    <DecisionCard
      title={review.title}
      Icon={Handshake}
      actions={
        <DecisionActionBar
          isNumbered
          actions={[
            {
              label: doesMore ? 'Allow' : APPROVAL_LABELS[transition],
              tone: transition === 'offer.accepted' ? 'primary' : 'strong',
              // The label sent is the record's approve value, not the text on the button: a button
              // reading "Accept offer" with the value "allow" submits "allow".
              onClick: () => onSubmit(allow({ header: questionHeader, label: approve.value })),
            },
            {
              label: doesMore ? 'Deny' : 'Decline',
              // A refusal likewise carries the record's reject value, whether the button reads
              // "Deny" or "Decline".
              onClick: () => onSubmit(deny({ header: questionHeader, label: reject.value })),
            },
          ]}
        />
      }
    >
      <p className="wrap-anywhere whitespace-pre-line">{showHiddenCharacters(review.summary)}</p>
      {review.task && (
        <div className="rounded-lg border border-line px-3 py-2.5">
          <TaskTermsView task={review.task} priceLabel="Price" />
        </div>
      )}
      {contract && contractLabel && (
        <div className="flex min-w-0 flex-col gap-1">
          <Caption>Contract Terms{contractDate && ` · ${contractDate}`}:</Caption>
          <DocumentButton
            label={contractLabel}
            hint={contract.path || contract.ref || contractLabel}
            Icon={FileText}
            open={openerOf(contract, conversationId, workspace, sessionId)}
            failure="Unable to open this contract."
          />
        </div>
      )}
      {message && (
        <div>
          <Caption>Message</Caption>
          <p className="mt-0.5 wrap-anywhere whitespace-pre-wrap">{showHiddenCharacters(message)}</p>
        </div>
      )}
      {attachments.length > 0 && (
        <div className="flex min-w-0 flex-col gap-1">
          <Caption>Attachments</Caption>
          {attachments.map((attachment, index) => (
            <DocumentButton
              key={index}
              label={attachment.filename}
              hint={attachment.path || attachment.filename}
              Icon={Paperclip}
              open={openerOf(attachment, null, workspace, sessionId)}
              failure="Unable to open this attachment."
            />
          ))}
        </div>
      )}
      {conversationId && (
        <Button
          variant="link"
          size="none"
          className="self-start"
          onClick={() => usePanelStore.getState().openDealProgress({ conversationId, dealId })}
        >
          View contract progress →
        </Button>
      )}
      <OriginalParameters input={originalInput} toolName={toolName} />
      {/* A call that would do more than this step can't hide behind it: it stands beside the buttons, always in sight. */}
      {doesMore && (
        <>
          <WantedTool toolName={toolName} />
          <Parameters value={call} />
        </>
      )}
    </DecisionCard>
  );
}
