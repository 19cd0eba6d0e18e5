/*
 * Checks three readers of marketplace data: task terms, calls that apply for a task, and a
 * seller's details. The first two answer null for input they can't accept, while the seller
 * summary still gives a line and puts the trouble in a warning.
 */
import { expect, test } from 'vitest';
import { summarizeSellerInformation } from './seller-information';
import { parseTaskApplyCall, taskApplyAdditionalArgs } from './task-apply-call';
import { parseTaskTerms } from './task-terms';

/**
 * The budget note and the numeric created_at are there on purpose: the first is dropped, the
 * second becomes null without voiding the terms.
 */
const TERMS = {
  ref: 'task://t/version/2',
  version: 2,
  title: 'Icons',
  description: '',
  deliverables: ['Files'],
  acceptance_criteria: [],
  budget: { amount: '480.00', currency: 'EUR', note: 'dropped' },
  service_category: 'design',
  delivery_deadline: '2030-06-30',
  attachment_refs: [],
  created_at: 7,
};

test('task terms are whole or nothing; what only informs may be missing', () => {
  expect(parseTaskTerms(TERMS)).toEqual({
    ...TERMS,
    budget: { amount: '480.00', currency: 'EUR' },
    created_at: null,
    proposed_at: null,
    changes: null,
  });
  const change = { field: 'title', label: 'Title', before: 'a', after: 'b' };
  for (const changes of [[], [change]]) expect(parseTaskTerms({ ...TERMS, changes })?.changes).toEqual(changes);
  // One malformed change voids the whole list of changes, but not the terms around it.
  expect(parseTaskTerms({ ...TERMS, changes: [{ ...change, before: 1 }] })?.changes).toBeNull();
  expect(parseTaskTerms({ ...TERMS, budget: null })?.budget).toBeNull();
  // A null budget passes above, while an undefined one is a fault, as is an amount given as a
  // number.
  for (const fault of [
    { version: 1.5 },
    { version: 0 },
    { version: '2' },
    { title: '   ' },
    { ref: 'deal://t' },
    { budget: undefined },
    { budget: { amount: 480, currency: 'EUR' } },
    { deliverables: [1] },
  ]) {
    expect(parseTaskTerms({ ...TERMS, ...fault }), JSON.stringify(fault)).toBeNull();
  }
});

test('only an application for a task counts as one, direct or forwarded', () => {
  const call = { action: 'apply', additional_args: { country: 'DE' } };
  const forwarded = { tool: 'KavuTask', args: call };
  for (const [tool, input] of [
    ['KavuTask', call],
    ['KavuTask', { tool_input: call }],
    ['MCP', { tool_input: forwarded }],
  ] as const) {
    // toBe compares identity: the nested call object itself must come back, not a copy.
    expect(parseTaskApplyCall(tool, input)).toBe(call);
    expect(taskApplyAdditionalArgs(tool, input)).toEqual({ country: 'DE' });
  }
  expect(parseTaskApplyCall('KavuTask', { action: 'withdraw' })).toBeNull();
  expect(parseTaskApplyCall('MCP', { ...forwarded, tool: 'Other' })).toBeNull();
  expect(parseTaskApplyCall('Bash', call)).toBeNull();
});

test('seller details of an agent read in one line, with a warning where they are wrong', () => {
  const vat = { key: 'vat', question: 'Are you registered for VAT?', label: 'VAT registered' };
  const place = { seller_supported: true, region_required: false, regions: [], tax_questions: [vat] };
  // Three kinds of place: one without regions, one that supports no sellers, and one where a
  // region must be chosen.
  const options = {
    countries: [
      { ...place, value: 'DE', label: 'Germany' },
      { ...place, value: 'XX', label: 'Nowhere', seller_supported: false },
      {
        ...place,
        value: 'CA',
        label: 'Canada',
        region_required: true,
        regions: [{ value: 'ON', label: 'Ontario', tax_questions: [] }],
      },
    ],
  };
  const german = { country: 'DE', region: '', seller_type: 'company', tax_declarations: { vat: 'registered' } };
  const read = (raw: Record<string, unknown>) => {
    const { summary, warning } = summarizeSellerInformation(raw, options);
    return [summary, warning];
  };
  const line = 'Germany · Company / other organisation · VAT registered: Yes';
  expect(read(german)).toEqual([line, '']);
  // An unknown key leaves the summary line intact and only adds the warning.
  expect(read({ ...german, note: 'x' })).toEqual([line, expect.stringContaining('need correction')]);
  expect(read({ ...german, tax_declarations: undefined, tax_registrations: [] })).toEqual([
    'Germany · Company / other organisation',
    expect.stringContaining('legacy seller details'),
  ]);
  // ZZ is not among Canada's regions, so the region's place in the line asks for correction.
  expect(read({ country: 'CA', region: 'ZZ' })).toEqual([
    'Canada · Needs correction',
    expect.stringContaining('need correction'),
  ]);
  // Here the country is what needs correction; region A is shown as it was written.
  expect(read({ country: 'XX', region: 'A' })).toEqual([
    'Needs correction · A',
    expect.stringContaining('does not currently support sellers'),
  ]);
});
