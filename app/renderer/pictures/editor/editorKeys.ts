/*
 * Turns a key press and the current verb into one named command. The checks run in order,
 * modifiers first, so Ctrl with Delete gives nothing, and whatever no check or table entry catches
 * gives nothing too.
 */
import type { PictureVerb } from '@vantora/studio-contracts/media/pictureCommit.ts';

export type EditorKey =
  | 'cancel'
  | 'done'
  | 'undo'
  | 'next'
  | 'previous'
  | 'smaller'
  | 'larger'
  | 'remove'
  | 'brush'
  /** No key goes on to the screen behind. */
  | 'nothing';

const direct: Readonly<Record<string, EditorKey>> = {
  Escape: 'cancel',
  Enter: 'done',
  '[': 'smaller',
  ']': 'larger',
};

type Press = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'altKey' | 'ctrlKey' | 'metaKey'>;

/** What a key means to the picture editor. */
export function editorKey(press: Press, verb: PictureVerb): EditorKey {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = press;
  if (ctrlKey || metaKey) return key.toLowerCase() === 'z' && !shiftKey ? 'undo' : 'nothing';
  if (key === 'Tab') return shiftKey ? 'previous' : 'next';
  if (key === 'Delete' || key === 'Backspace') return verb === 'removeObject' ? 'remove' : 'nothing';
  // Compared in lower case, so B with Shift or Caps Lock counts as well.
  if (key.toLowerCase() === 'b' && !altKey) return 'brush';
  return direct[key] ?? 'nothing';
}
