/** What an agent did to the application's own window, in words. */
import type { Fields } from '../../../../shared/values';
import { formatCount } from '../../../lib/format';
import { asRecord, parseJsonText, textMember } from './values';

export interface UiActionText {
  title: string;
  details?: string[];
}

const uiScopeLabel = (scope: unknown): string =>
  scope === 'panel' ? 'right panel' : scope === 'full' ? 'app window' : 'UI';

export function describeUiControlAction(input: unknown, resultText: string): UiActionText {
  // The empty object lets the destructuring run when the input is no record; `action` is then
  // undefined and the default case answers.
  const { action, scope } = asRecord(input) ?? {};
  const place = uiScopeLabel(scope);
  // Undefined unless the result is a JSON object with a `data` object inside; the titles below
  // then do without size or count.
  const data = asRecord(asRecord(parseJsonText(resultText))?.data);
  switch (action) {
    case 'screenshot': {
      // Both sides must be numbers, so a lone width shows no size. When this is false, the spread
      // adds no `details` key.
      const hasSize = typeof data?.width === 'number' && typeof data.height === 'number';
      return {
        title: `Captured ${place} screenshot`,
        ...(hasSize && { details: [`Size: ${data.width} × ${data.height}`] }),
      };
    }
    case 'click':
      return { title: `Clicked in the ${place}` };
    case 'type':
      return { title: `Typed into the ${place}` };
    case 'key':
      return { title: `Sent key input to the ${place}` };
    case 'read_elements':
      // An empty list is still counted, as 0; the wording without a number is for a result that
      // holds no list.
      return Array.isArray(data?.elements)
        ? { title: `Read ${formatCount(data.elements.length, 'interactive element')} in the ${place}` }
        : { title: `Read interactive elements in the ${place}` };
    default:
      return { title: `Completed UI action in the ${place}` };
  }
}

/**
 * The first text that isn't empty wins: `{ tab_name: '', label: 'Plan' }` gives `Plan`, because
 * `textMember` treats '' as missing and the search goes on.
 */
const tabNameOf = (args: Fields | undefined): string | undefined =>
  textMember(args, 'tab_name') ?? textMember(args, 'label') ?? textMember(asRecord(args?.tab), 'label');

export function describeUiPanelAction(input: unknown): UiActionText {
  const { action, args: givenArgs } = asRecord(input) ?? {};
  const args = asRecord(givenArgs);
  const name = tabNameOf(args);
  switch (action) {
    case 'set_tabs': {
      // A missing list and an empty one both count 0 and so share the general title.
      const count = Array.isArray(args?.tabs) ? args.tabs.length : 0;
      return { title: count ? `Opened ${formatCount(count, 'panel tab')}` : 'Updated right panel tabs' };
    }
    case 'add_tab': {
      // The type is read from the nested `tab` alone, while the name may also stand directly in
      // `args`.
      const type = textMember(asRecord(args?.tab), 'type');
      return {
        title: name ? `Added "${name}" to the right panel` : 'Added tab to the right panel',
        ...(type && { details: [`Type: ${type}`] }),
      };
    }
    case 'update_tab':
      return { title: name ? `Updated "${name}" in the right panel` : 'Updated right panel tab' };
    case 'remove_tab':
      return { title: name ? `Removed "${name}" from the right panel` : 'Removed right panel tab' };
    case 'list_tabs':
      return { title: 'Read right panel tabs' };
    case 'focus_tab': {
      // This action is described by the tab's id; the name found above isn't used.
      const id = textMember(args, 'select_tab_id');
      return { title: id ? `Switched to panel tab "${id}"` : 'Switched right panel tab' };
    }
    default:
      return { title: 'Updated right panel' };
  }
}
