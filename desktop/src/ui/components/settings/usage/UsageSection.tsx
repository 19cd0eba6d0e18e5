/*
 * Shows model usage under two tabs, a summary and a table of single calls, with one period picker
 * for both. The section holds the tab and the period; the period key becomes a start time, and
 * that string is what either view receives. Switching tabs therefore keeps the period, though the
 * view left behind is unmounted. Both views get the same handler for opening a thread.
 */
import { ChevronDown } from 'lucide-react';
import { useMemo, useState } from 'react';
import { openLinkedThread } from '../../a2a/open-profile';
import { Button } from '../../shared/Button';
import { Menu, MenuCheckItem } from '../../shared/Menu';
import { Tabs } from '../../shared/Tabs';
import { SettingsPageHeader } from '../SettingsPageHeader';
import { UsageCallsTable } from './UsageCallsTable';
import { UsageFigures } from './UsageFigures';
import { USAGE_PERIODS, type UsagePeriod, usagePeriod, usagePeriodSince } from './usage-period';

/**
 * `as const` keeps the ids as literals, from which the tab state takes its type. A further entry
 * also needs its own branch below, because every id except 'overview' shows the calls table.
 */
const TABS = [
  {
    id: 'overview',
    label: 'Overview',
    description: 'Token consumption and costs across your agents and workspaces.',
  },
  { id: 'calls', label: 'API calls', description: 'Individual model calls with token usage, cost, and timing.' },
] as const;

/** What the user's agents have used, and what it cost. */
export function UsageSection() {
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('overview');
  const [period, setPeriod] = useState<UsagePeriod>('7d');
  // usagePeriodSince reads the clock, so without the memo each render would hand the views a
  // different timestamp. The start stays fixed until another period is picked.
  const since = useMemo(() => usagePeriodSince(period), [period]);
  return (
    <>
      <SettingsPageHeader title="Usage" />
      <Tabs label="Usage" tabs={TABS} current={tab} onChange={setTab}>
        <div className="mb-6 flex items-center justify-between gap-4">
          <p className="text-ink-500">{TABS.find(({ id }) => id === tab)?.description}</p>
          <UsagePeriodPicker value={period} onChange={setPeriod} />
        </div>
        {tab === 'overview' ? (
          <UsageFigures since={since} title={usagePeriod(period).title} onOpenThread={openLinkedThread} />
        ) : (
          <UsageCallsTable since={since} onOpenThread={openLinkedThread} />
        )}
      </Tabs>
    </>
  );
}

/**
 * Holds no state of its own. The new checked state is ignored, so picking the entry already
 * checked reports the same key again and one period stays chosen.
 */
function UsagePeriodPicker({ value, onChange }: { value: UsagePeriod; onChange: (period: UsagePeriod) => void }) {
  return (
    <Menu
      align="end"
      trigger={
        <Button variant="secondary" size="sm" aria-label={`Period: ${usagePeriod(value).label}`}>
          {usagePeriod(value).label}
          <ChevronDown size={13} aria-hidden="true" />
        </Button>
      }
    >
      {USAGE_PERIODS.map(({ key, label }) => (
        <MenuCheckItem key={key} checked={key === value} onCheckedChange={() => onChange(key)}>
          {label}
        </MenuCheckItem>
      ))}
    </Menu>
  );
}
