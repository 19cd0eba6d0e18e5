/*
 * Puts the seller's details into words by loading the option labels and summarizing the given
 * information with them. While the labels load, after a failed load, or when the summary carries a
 * warning, the raw parameters are shown as well, so the reader is not left with a status line
 * alone.
 */
import { summarizeSellerInformation } from '../../../shared/seller-information';
import type { Fields } from '../../../shared/values';
import { useReading } from '../../lib/useReading';
import { marketplaceClient } from '../../services/marketplace-client';
import { Parameters } from '../conversation/decisions/Parameters';

/**
 * A missing reply fails the same check as one without a list of countries, and the error leads to
 * the fallback text. Being declared outside the component, the function stays the same one across
 * renders.
 */
async function readOptions() {
  const reply = await marketplaceClient.sellerInformationOptions();
  if (!Array.isArray(reply?.countries)) throw new Error('The seller information options are invalid.');
  return reply;
}

/** The private details that the agent would hand to the service with its application. */
export function SellerInformationNotice({ information }: { information: Fields }) {
  const { value: options, error } = useReading(readOptions);
  const read = options && summarizeSellerInformation(information, options);
  return (
    <section
      aria-label="Private seller details"
      className="flex flex-col gap-1 rounded-lg border border-line px-3 py-2.5"
    >
      {read ? (
        <p className="wrap-anywhere text-ink-900">{read.summary}</p>
      ) : (
        <p role="status">
          {error !== undefined
            ? 'Seller detail labels could not be loaded. Review the original parameters below.'
            : 'Loading seller details...'}
        </p>
      )}
      <p className="text-base text-ink-500">Private · For Kavu checks only, not shared with the buyer.</p>
      {read?.warning && (
        <p role="status" className="text-warning">
          {read.warning}
        </p>
      )}
      {(!read || read.warning) && <Parameters value={information} className="mt-1 max-h-40" />}
    </section>
  );
}
