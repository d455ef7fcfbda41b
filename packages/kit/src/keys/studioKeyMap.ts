import {
  gridShortcuts,
  keyActions,
  neededKeys,
  projectShortcuts,
  stageShortcuts,
  systemCombos,
  type KeyActionId,
} from './keyActions.data.ts';
import { comboText, isLetter, parseKeyCombo, type KeyCombo } from './parseKeyCombo.ts';

/** Each action's combination in its canonical text. */
export type KeyMap = Record<KeyActionId, string>;

/** Why a key map cannot hold. `keptFor`: something outside the map has the combination. */
export type KeyConflict =
  | { kind: 'keptFor'; id: KeyActionId; owner: string }
  | { kind: 'cannot'; id: KeyActionId; reason: string }
  | { kind: 'shared'; id: KeyActionId; with: KeyActionId };

export const keyActionIds = Object.keys(keyActions) as KeyActionId[];

const defaults = Object.fromEntries(keyActionIds.map((id) => [id, keyActions[id].default])) as KeyMap;

/** The person's key map when all of it is sound, else the defaults: half a key map would surprise at every press. */
export function studioKeyMap(own: Readonly<Record<string, unknown>>): KeyMap {
  const map = { ...defaults };
  for (const [id, text] of Object.entries(own)) {
    const combo = isKeyAction(id) && typeof text === 'string' ? comboFor(id, text) : null;
    if (!combo) {
      console.warn(`Studio keys: using defaults, "${id}" is not a known action with a valid combo`);
      return { ...defaults };
    }
    map[id as KeyActionId] = combo;
  }
  const conflict = keyConflict(map);
  if (!conflict) return map;
  console.warn(`Studio keys: using defaults, ${conflictSentence(conflict)}`);
  return { ...defaults };
}

/**
 * The canonical text of a combination that the action can take, else null. Tools take a single letter, what works while
 * the person types never a bare key.
 */
export function comboFor(id: KeyActionId, text: string): string | null {
  const combo = parseKeyCombo(text);
  if (!combo) return null;
  const canonical = comboText(combo);
  if ('menu' in keyActions[id] && !combo.mod && !combo.meta && !combo.ctrl) return null;
  return 'letter' in keyActions[id] && !isLetter(canonical) ? null : canonical;
}

/** The first thing that keeps the whole map from working, if any. */
export function keyConflict(map: KeyMap): KeyConflict | null {
  const holders = new Map<string, KeyActionId>();
  for (const id of keyActionIds) {
    const reason =
      neededKeys[map[id]] ?? (map[id] === 'Escape' && id !== 'cancel' ? 'Escape always lets go.' : undefined);
    if (reason) return { kind: 'cannot', id, reason };
    for (const press of pressesOf(parseKeyCombo(map[id])!)) {
      const owner = keptPresses.get(press);
      if (owner) return { kind: 'keptFor', id, owner };
      const other = holders.get(press);
      if (other && other !== id) return { kind: 'shared', id: other, with: id };
      holders.set(press, id);
    }
  }
  return null;
}

function conflictSentence(conflict: KeyConflict): string {
  const name = `"${keyActions[conflict.id].label}"`;
  if (conflict.kind === 'cannot') return `${name} cannot have its key: ${conflict.reason}`;
  if (conflict.kind === 'keptFor') return `the key of ${name} is kept for ${conflict.owner}`;
  return `${name} and "${keyActions[conflict.with].label}" have the same key`;
}

function isKeyAction(id: string): id is KeyActionId {
  return Object.hasOwn(keyActions, id);
}

/** What the keyboard sends for it, on macOS and elsewhere: a key map travels between a person's computers. */
function pressesOf(combo: KeyCombo): string[] {
  const { mod, meta, ctrl } = combo;
  return [
    `mac ${comboText({ ...combo, mod: false, meta: meta || mod })}`,
    `other ${comboText({ ...combo, mod: false, ctrl: ctrl || mod })}`,
  ];
}

const keptPresses = new Map(
  [
    ...Object.entries({ ...systemCombos, 'mod+y': 'Redo' }),
    ...[...projectShortcuts, ...stageShortcuts, ...gridShortcuts].map(({ text, label }): [string, string] => [
      text,
      label,
    ]),
  ].flatMap(([text, owner]) => pressesOf(parseKeyCombo(text)!).map((press): [string, string] => [press, owner])),
);
