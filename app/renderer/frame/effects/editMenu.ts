import { isMac } from '../platform.ts';

type EditStep = 'undo' | 'redo';

/** Undo and Redo of the Edit menu: the page's own handlers first, else the text field that has the focus. */
export function followEditMenu(): () => void {
  return desktop.edit.onStep(runEditTextCommand);
}

function runEditTextCommand(step: EditStep): void {
  const shift = step === 'redo';
  const press = new KeyboardEvent('keydown', {
    key: shift ? 'Z' : 'z',
    code: 'KeyZ',
    shiftKey: shift,
    metaKey: isMac,
    ctrlKey: !isMac,
    bubbles: true,
    cancelable: true,
  });
  const untouched = (document.activeElement ?? document.body).dispatchEvent(press);
  if (untouched) desktop.edit.text(step).catch((failure: unknown) => console.warn('[edit]', step, failure));
}
