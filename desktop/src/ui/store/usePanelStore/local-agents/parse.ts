/** Readers of what a coding agent says of its modes and of the answers that it offers. */
import { type Fields, isPlainObject, own, trimmed } from '../../../../shared/values';
import type { LocalAgentModes, LocalAgentPermission, LocalAgentPermissionOption } from '../types';

/**
 * The first value that isn't blank once trimmed, or an empty string, which callers take as
 * missing.
 */
const firstOf = (...values: unknown[]): string => values.map(trimmed).find(Boolean) ?? '';

/**
 * Gives `undefined` when there is no current mode, so that callers can fall back with `??` on the
 * modes they hold.
 */
export function parseSessionModes(value: unknown): LocalAgentModes | undefined {
  const currentModeId = isPlainObject(value) ? trimmed(value.currentModeId) : '';
  if (!isPlainObject(value) || !currentModeId) return undefined;
  const modes = Array.isArray(value.availableModes) ? value.availableModes : [];
  // A mode without an id is left out, and one without a name shows its id: `{ id: 'ask' }` gets
  // the name `ask`.
  const availableModes = modes.flatMap((mode) => {
    const id = isPlainObject(mode) ? trimmed(mode.id) : '';
    if (!id) return [];
    const { name, description } = mode as Fields;
    return {
      id,
      name: typeof name === 'string' ? name : id,
      ...(typeof description === 'string' ? { description } : {}),
    };
  });
  return { currentModeId, availableModes };
}

export function parsePermissionOptions(value: unknown): LocalAgentPermissionOption[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((option) => {
    if (!isPlainObject(option)) return [];
    const id = firstOf(option.id, option.optionId, option.option_id);
    if (!id) return [];
    // Agents may leave `kind` out, so the option's id stands in for it. `{ optionId: 'allow_once',
    // name: 'Yes' }` gets the kind `allow_once` and so counts as allowing, unless a boolean
    // `isAllow` says otherwise.
    const kind = (firstOf(option.kind, option.optionId, option.option_id) || id).toLowerCase();
    const isAllow = typeof option.isAllow === 'boolean' ? option.isAllow : kind.startsWith('allow');
    return { id, kind, label: firstOf(option.label, option.name) || id, isAllow };
  });
}

/**
 * The requests after one more event: a request opens, an answer closes it. A cancelled turn waits for none, and an agent
 * that was started anew knows of none.
 */
export function foldPermission(
  permissions: Record<string, LocalAgentPermission>,
  event: Fields,
  timestamp: number,
): Record<string, LocalAgentPermission> {
  if (event.type === 'started' && event.resumed === true) return {};
  if (event.type === 'cancelled') {
    // A request that was answered earlier keeps its time; only open ones take that of the
    // cancelling.
    const close = (held: LocalAgentPermission) => ({ ...held, resolvedAt: held.resolvedAt ?? timestamp });
    return Object.fromEntries(Object.entries(permissions).map(([id, held]) => [id, close(held)]));
  }
  const permissionId = trimmed(event.permission_id);
  if (!permissionId) return permissions;
  if (event.type === 'permission_request') {
    const request: LocalAgentPermission = {
      permissionId,
      description: typeof event.description === 'string' ? event.description : permissionId,
      ...(isPlainObject(event.tool_call) ? { toolCall: event.tool_call } : {}),
      options: parsePermissionOptions(event.options),
      createdAt: timestamp,
    };
    // A request that comes again under the same id starts over, without its former answer or
    // error.
    return { ...permissions, [permissionId]: request };
  }
  const held = own(permissions, permissionId);
  if (event.type !== 'permission_resolved' || !held) return permissions;
  // An event that names no option keeps the choice already stored by
  // `resolveLocalAgentPermission`. An answer to an unknown request never gets this far.
  const selectedOptionId = trimmed(event.option_id) || held.selectedOptionId;
  return { ...permissions, [permissionId]: { ...held, selectedOptionId, resolvedAt: timestamp, error: undefined } };
}
