/*
 * Names a key by the character its layout types, in capitals. Other keys get the first cap from
 * comboCaps as their face, and their full name from the table or the bare code.
 */
import { comboCaps } from '@vantora/kit/keys/showCombo.ts';
import type { Keyboard } from './keyboard.ts';

const words: Record<string, string> = {
  ArrowLeft: 'Left arrow',
  ArrowRight: 'Right arrow',
  ArrowUp: 'Up arrow',
  ArrowDown: 'Down arrow',
};

/** What stands on a key, and how it is called. */
export function keyName(code: string, { layout, mac }: Keyboard): { face: string; full: string } {
  const typed = layout.get(code)?.toUpperCase();
  if (typed) return { face: typed, full: typed };
  const face = comboCaps(code, mac ? 'MacIntel' : '')[0] ?? '';
  return { face, full: words[code] ?? code };
}
