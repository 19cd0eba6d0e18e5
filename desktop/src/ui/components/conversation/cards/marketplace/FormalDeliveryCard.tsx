import { PackageCheck } from 'lucide-react';
import { usePanelStore } from '../../../../store/usePanelStore';
import { NoticeButton } from './NoticeButton';
import type { DeliveryCardInfo } from './notices';

/** Work that was handed over under a contract and waits for the buyer's review. */
export const FormalDeliveryCard = ({ card }: { card: DeliveryCardInfo }) => (
  <NoticeButton
    name={`View delivery: ${card.title}`}
    kind={
      <>
        <PackageCheck size={13} aria-hidden="true" />
        FORMAL DELIVERY
      </>
    }
    version={`Contract v${card.contractVersion}`}
    title={card.title}
    action="View delivery"
    onClick={() => usePanelStore.getState().openDealProgress({ dealId: card.dealId })}
  >
    <span className="font-medium text-ink-800">Work delivered</span>
    <span>Submitted for buyer review</span>
    {card.reviewDeadline && <span>Review due {card.reviewDeadline}</span>}
  </NoticeButton>
);
