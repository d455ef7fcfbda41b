/*
 * Checks the parts of the shortcut settings that need no rendering: what a captured press means,
 * whether the keyboard's rows add up, and where a combination lands on the picture. The last test
 * follows changed keys into the form that the menu takes.
 */
import { menuKeysOf } from '@vantora/kit/keys/menuKeysOf.ts';
import { studioKeyMap } from '@vantora/kit/keys/studioKeyMap.ts';
import { menuKeysFrom } from '@vantora/studio-contracts/menuKeys.ts';
import { expect, test } from 'vitest';
import { captureKey } from './captureKey.ts';
import { americanKeyboard, keyboardRows, placeKey } from './keyboard.ts';

/**
 * Builds a press from the letters of the held modifiers: "ca" sets Control and Alt, "g" sets
 * AltGr. The code is derived from the key, so "K" gives KeyK; a case where the physical key
 * matters passes its own, as "@" on KeyQ does.
 */
const press = (key: string, held = '', code = `Key${key.toUpperCase()}`) => ({
  ...{ key, code, isAltGraph: held.includes('g') },
  ...{ ctrlKey: held.includes('c'), metaKey: held.includes('m'), altKey: held.includes('a') },
  shiftKey: held.includes('s'),
});

test.each([
  { why: 'Shift and a letter', id: 'copy', event: press('K', 's'), answer: 'shift+k' },
  { why: 'Command', id: 'copy', event: press('k', 'm'), answer: 'mod+k' },
  { why: 'Control', id: 'copy', event: press('k', 'c'), answer: 'mod+k' },
  { why: 'the space bar', id: 'copy', event: press(' ', '', 'Space'), answer: 'Space' },
  { why: 'an arrow with Shift', id: 'copy', event: press('ArrowUp', 's'), answer: 'shift+ArrowUp' },
  { why: 'Shift alone waits', id: 'copy', event: press('Shift', 's'), answer: 'nothing' },
  { why: 'Escape gives up', id: 'copy', event: press('Escape'), answer: 'cancel' },
  { why: 'Escape is a key for letting go', id: 'cancel', event: press('Escape'), answer: 'Escape' },
  { why: 'Tab gives up there too', id: 'cancel', event: press('Tab'), answer: 'cancel' },
  { why: 'Control with Alt', id: 'copy', event: press('k', 'ca'), answer: 'Ctrl and Alt together' },
  { why: 'AltGr', id: 'copy', event: press('@', 'g', 'KeyQ'), answer: 'AltGr types' },
  { why: 'an accent', id: 'copy', event: press('Dead', '', 'Equal'), answer: 'only adds an accent' },
  { why: 'Shift and a digit', id: 'copy', event: press('!', 's', 'Digit1'), answer: 'Shift with a symbol' },
  { why: 'a key without a name', id: 'copy', event: press('MediaPlay'), answer: 'Use a letter' },
  { why: 'a tool', id: 'draw', event: press('k'), answer: 'k' },
  { why: 'a tool with Control', id: 'draw', event: press('k', 'c'), answer: 'a single letter' },
  { why: 'a menu’s command with a bare letter', id: 'sidebar', event: press('k'), answer: 'works while you type' },
] as const)('a captured key: $why', ({ id, event, answer }) => {
  // Answers with a text are compared by it, the others by their kind. The match is on a part, so a
  // case needs to quote only a few words of a notice.
  const captured = captureKey(event, id);
  expect('text' in captured ? captured.text : captured.kind).toContain(answer);
});

test.each([
  { mac: true, iso: true, corner: 'IntlBackslash' },
  { mac: true, iso: false, corner: 'Backquote' },
  { mac: false, iso: true, corner: 'Backquote' },
  { mac: false, iso: false, corner: 'Backquote' },
])('the keyboard is whole: macOS $mac, ISO $iso', ({ mac, iso, corner }) => {
  const rows = keyboardRows({ mac, iso });
  // The first row holds nothing but Escape and is left out. With a tall Enter the third row is
  // 1.75 + 11 + 1 = 13.75 units. The last is 12 on either system, which leaves the 3 units of the
  // arrows out of 15.
  const widths = rows.slice(1).map((row) => row.reduce((sum, { units }) => sum + units, 0));
  // The arrows stand at the end of the last row; the tall Enter reaches into the third.
  expect(widths).toEqual([15, 15, iso ? 13.75 : 15, 15, 12]);
  // On a Mac with an ISO keyboard the two codes change places, so the corner is IntlBackslash.
  expect(rows[1]![0]!.code).toBe(corner);
  // A code that appeared twice would light up two caps for one pick, and give two elements the
  // same React key.
  expect(new Set(rows.flat().map(({ code }) => code)).size).toBe(rows.flat().length);
});

test('a combination lies on its key and in its layer', () => {
  const [windows, mac] = [americanKeyboard(false), americanKeyboard(true)];
  expect(placeKey(windows, 'mod+shift+d')).toEqual({ code: 'KeyD', layer: 'ms' });
  expect(placeKey(mac, 'ctrl+c')).toEqual({ code: 'KeyC', layer: 'c' });
  // The layout has no "?" of its own, so the key of "/" is used and Shift joins the layer.
  expect(placeKey(windows, '?')).toEqual({ code: 'Slash', layer: 's' });
  // This layout has neither "?" nor "/", so no key is found. The code must then be undefined and
  // not a guess.
  expect(placeKey({ ...windows, layout: new Map([['Minus', 'ß']]) }, '?').code).toBeUndefined();
});

test('the menu has the keys of the key map, in a form that it takes', () => {
  // Two actions get new keys, while undo and newProject show that the rest of the map remains.
  // ArrowLeft has to come out as Left, and PageUp unchanged.
  const keys = menuKeysOf(studioKeyMap({ sidebar: 'mod+shift+PageUp', settings: 'mod+ArrowLeft' }));
  expect(keys).toMatchObject({
    ...{ undo: 'CommandOrControl+Z', newProject: 'CommandOrControl+N' },
    ...{ sidebar: 'CommandOrControl+Shift+PageUp', settings: 'CommandOrControl+Left' },
  });
  // The reader must accept the whole set as it is: an entry that it dropped or altered would make
  // the two differ.
  expect(menuKeysFrom(keys)).toEqual(keys);
});
