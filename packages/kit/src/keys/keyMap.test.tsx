/*
 * Follows a key combination through its life: text is parsed to one canonical form, a person's own
 * keys are laid over the defaults, a new key is judged or swapped, and a press finds its action.
 * The tables use the real defaults from `keyActions`, so changing a default there can break rows
 * here.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { bindingVerdict, swapKeys } from './bindingVerdict.ts';
import { comboText, parseKeyCombo } from './parseKeyCombo.ts';
import { actionOfPress, type KeyPress } from './pressMatches.ts';
import { showCombo } from './showCombo.ts';
import { keyConflict, studioKeyMap } from './studioKeyMap.ts';

// Without this `console.warn` would stay muted after the own-keys tests, and calls from one row
// could count in the next.
afterEach(() => vi.restoreAllMocks());

test.each([
  ['mod+shift+k', 'mod+shift+k'],
  ['Shift+MOD+K', 'mod+shift+k'],
  ['ctrl++', 'ctrl++'],
  ['+', '+'],
  ['shift+ArrowLeft', 'shift+ArrowLeft'],
  ['shift+1', null],
  ['alt+ctrl+x', null],
  ['alt+mod+x', null],
  ['toString+x', null],
  ['arrowleft', null],
  ['mod+', null],
  ['', null],
])('the combination %j reads as %j', (text, canonical) => {
  // A text that cannot be read gives null, which `&&` hands on to be compared with the null of the
  // table.
  const combo = parseKeyCombo(text);
  expect(combo && comboText(combo)).toBe(canonical);
});

test('the defaults hold together', () => {
  expect(keyConflict(studioKeyMap({}))).toBeNull();
});

/**
 * `changes` is what differs from the defaults afterwards; {} means that the whole own map was
 * refused, good entries included. `warns` is a part of the expected warning, null where there must
 * be none.
 */
interface OwnKeys {
  why: string;
  own: Record<string, unknown>;
  changes: object;
  warns: string | null;
}

test.each<OwnKeys>([
  { why: 'one changed key', own: { split: 'X' }, changes: { split: 'x' }, warns: null },
  { why: 'two that trade places', own: { split: 'v', select: 's' }, changes: { split: 'v', select: 's' }, warns: null },
  {
    why: 'an unknown action spoils the rest',
    own: { split: 'x', fly: 'y' },
    changes: {},
    warns: '"fly" is not a known',
  },
  { why: 'a name that every object has', own: { constructor: 'x' }, changes: {}, warns: '"constructor"' },
  { why: 'no text', own: { split: 7 }, changes: {}, warns: '"split" is not a known' },
  { why: 'a tool needs a plain letter', own: { draw: 'mod+u' }, changes: {}, warns: '"draw" is not a known' },
  { why: 'a shared key', own: { split: 'v' }, changes: {}, warns: 'have the same key' },
  { why: 'a key of the menu', own: { copy: 'mod+z' }, changes: {}, warns: 'kept for Undo' },
  { why: 'the same press on one platform only', own: { cut: 'ctrl+c' }, changes: {}, warns: 'have the same key' },
])('own keys, $why', ({ own, changes, warns }) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const defaults = studioKeyMap({});
  expect(studioKeyMap(own)).toEqual({ ...defaults, ...changes });
  if (warns) expect(warn).toHaveBeenCalledWith(expect.stringContaining(warns));
  else expect(warn).not.toHaveBeenCalled();
});

// 'v' for `split` can be swapped, as `select` may take 's'. 'v' for `copy` cannot: `select` would
// get 'mod+c', which is no plain letter, so the verdict is `keptFor`.
test.each([
  { why: 'its own key', id: 'split', combo: 's', verdict: null },
  { why: 'a free key', id: 'split', combo: 'x', verdict: null },
  { why: 'no combination at all', id: 'split', combo: 'shift+1', verdict: null },
  { why: 'another tool’s key', id: 'split', combo: 'v', verdict: { kind: 'action', with: 'select' } },
  { why: 'a tool cannot take Command', id: 'copy', combo: 'v', verdict: { kind: 'keptFor', owner: 'Select' } },
  { why: 'Settings has it', id: 'copy', combo: 'mod+,', verdict: { kind: 'action', with: 'settings' } },
  { why: 'Tab', id: 'copy', combo: 'Tab', verdict: { kind: 'cannot', reason: 'Tab moves from control to control.' } },
] as const)('a new key for an action: $why', ({ id, combo, verdict }) => {
  expect(bindingVerdict(studioKeyMap({}), id, combo)).toEqual(verdict);
});

test('a swap leaves a map that the studio takes', () => {
  const swapped = swapKeys(studioKeyMap({}), 'split', 'select')!;
  // Had the map been refused, the defaults would come back, with `split` at 's', and this would
  // fail.
  expect(studioKeyMap(swapped)).toMatchObject({ split: 'v', select: 's' });
});

/**
 * A press without modifiers unless `held` says otherwise.
 */
const press = (key: string, code: string, held: Partial<KeyPress> = {}): KeyPress => ({
  ...{ key, code, shiftKey: false, altKey: false, ctrlKey: false, metaKey: false },
  ...held,
});

test.each([
  { why: 'the space bar', on: 'MacIntel', event: press(' ', 'Space'), action: 'playPause' },
  { why: 'Command on a Mac', on: 'MacIntel', event: press('c', 'KeyC', { metaKey: true }), action: 'copy' },
  {
    why: 'Control on a Mac is another key',
    on: 'MacIntel',
    event: press('c', 'KeyC', { ctrlKey: true }),
    action: null,
  },
  { why: 'Control elsewhere', on: 'Linux x86_64', event: press('c', 'KeyC', { ctrlKey: true }), action: 'copy' },
  { why: 'a Cyrillic layout', on: 'Win32', event: press('с', 'KeyC', { ctrlKey: true }), action: 'copy' },
  { why: 'a French layout goes by its letters', on: 'Win32', event: press('v', 'KeyV'), action: 'select' },
  {
    why: 'a symbol that needs Shift',
    on: 'Win32',
    event: press('?', 'Slash', { shiftKey: true }),
    action: 'shortcuts',
  },
  { why: 'Shift with a letter', on: 'Win32', event: press('E', 'KeyE', { shiftKey: true }), action: null },
])('a press runs its action: $why', ({ on, event, action }) => {
  // The platform is passed in, so the result does not depend on the machine that runs the test.
  expect(actionOfPress(event, studioKeyMap({}), on)).toBe(action);
});

test('combinations are written as the platform does', () => {
  expect([showCombo('mod+shift+k', 'MacIntel'), showCombo('mod+shift+k', 'Win32')]).toEqual(['⇧⌘K', 'Ctrl+Shift+K']);
});
