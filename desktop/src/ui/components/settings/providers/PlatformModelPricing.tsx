/*
 * Shows what the platform's models cost, from the catalog in the settings store. Its groups are
 * flattened into one row for each priced model, and the prices of single tokens are turned into
 * prices per million on the way into the cells. Retrying after a failure loads the settings as a
 * whole.
 */
import { useSettingsStore } from '../../../store/useSettingsStore';
import { RetryBox } from '../../shared/RetryBox';
import { SettingsSubsectionTitle } from '../../shared/SettingsSubsectionTitle';
import { Table } from '../../shared/Table';
import { formatTokenPrice } from './format-token-price';

const COLUMNS = [{ title: 'Model' }, { title: 'Input', isNumber: true }, { title: 'Output', isNumber: true }];

export function PlatformModelPricing() {
  const catalog = useSettingsStore((state) => state.platformCatalog);
  const failure = useSettingsStore((state) => state.offeredError);
  const loadSettings = useSettingsStore((state) => state.loadSettings);
  // A model without pricing gives an empty array, which flatMap drops. Each row takes its group's
  // label along, since the grouping is lost here.
  const models = (catalog?.groups ?? []).flatMap(({ label, models }) =>
    models.flatMap(({ id, name, pricing }) => (pricing ? [{ id, name, pricing, group: label }] : [])),
  );
  // With neither prices nor a failure there is no section at all, rather than a heading over
  // nothing. A failure is shown even if there are models, and then in place of the table.
  if (!models.length && !failure) return null;
  return (
    <section>
      <SettingsSubsectionTitle>Platform Model Pricing</SettingsSubsectionTitle>
      <p className="mb-3 text-sm text-pretty text-ink-500">
        Cost per 1M tokens. Prices match provider rates with no platform markup, refreshed hourly. Deducted from your
        credit balance.
      </p>
      {failure ? (
        <RetryBox onRetry={() => void loadSettings()}>{`The prices could not be loaded. ${failure}`}</RetryBox>
      ) : (
        <Table
          label="Platform Model Pricing"
          columns={COLUMNS}
          rows={models}
          keyOf={({ id }) => id}
          cellsOf={({ group, name, pricing }) => [
            <span key="model">
              <span className="text-ink-500">{group} / </span>
              {name}
            </span>,
            formatTokenPrice(pricing.prompt),
            formatTokenPrice(pricing.completion),
          ]}
        />
      )}
    </section>
  );
}
