import { keyActions, type KeyActionId } from './keyActions.data.ts';
import { comboFor, keyConflict, type KeyMap } from './studioKeyMap.ts';

/** What speaks against a new key for an action. `action`: the two can swap their keys. */
export type BindingVerdict =
  | { kind: 'action'; with: KeyActionId }
  | { kind: 'keptFor'; owner: string }
  | { kind: 'cannot'; reason: string };

/** None where the combination is free, or is none that the action could take. */
export function bindingVerdict(map: KeyMap, id: KeyActionId, text: string): BindingVerdict | null {
  const combo = comboFor(id, text);
  if (!combo) return null;
  const conflict = keyConflict({ ...map, [id]: combo });
  if (!conflict) return null;
  if (conflict.kind === 'keptFor') return { kind: 'keptFor', owner: conflict.owner };
  if (conflict.kind === 'cannot') return { kind: 'cannot', reason: conflict.reason };

  const other = conflict.id === id ? conflict.with : conflict.id;
  if (other === id) return { kind: 'cannot', reason: 'It would run twice.' };
  return swapKeys(map, id, other)
    ? { kind: 'action', with: other }
    : { kind: 'keptFor', owner: keyActions[other].label };
}

/** The map in which two actions have exchanged their keys; null where one cannot take the other's. */
export function swapKeys(map: KeyMap, id: KeyActionId, other: KeyActionId): KeyMap | null {
  if (comboFor(other, map[id]) !== map[id] || comboFor(id, map[other]) !== map[other]) return null;
  const swapped = { ...map, [id]: map[other], [other]: map[id] };
  return keyConflict(swapped) ? null : swapped;
}
