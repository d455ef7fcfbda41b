import { EditorView } from '@codemirror/view';

/** A column in which a person writes to somebody: its name in the page. */
export const WRITING_COLUMN = 'data-writing-column';

const CONTROL = 'a, button, input, select, textarea, summary, [role="button"], [contenteditable="true"]';
const FIELD = 'input:not([type="checkbox"], [type="radio"], [type="range"]), textarea, [contenteditable="true"]';

/** What the person writes in, until the hand or the focus leaves its column. */
let field: HTMLElement | null = null;

const columnOf = (target: EventTarget | null) =>
  target instanceof Element ? target.closest(`[${WRITING_COLUMN}]`) : null;

document.addEventListener('focusin', ({ target }) => {
  if (!columnOf(target)) field = null;
  else if (target instanceof HTMLElement && target.matches(FIELD)) field = target;
});
document.addEventListener(
  'pointerdown',
  ({ target }) => {
    const column = columnOf(target);
    if (!column) field = null;
    // Beside the words they are meant all the same; a button is only pressed.
    else if (!(target as Element).closest(CONTROL)) field ??= column.querySelector<HTMLElement>('.chat-input');
  },
  { capture: true },
);

/**
 * Whether a key is meant for the words that a person writes, though the focus has left them for another place of their
 * column. What is typed then lands in them.
 */
export function belongsToWriting(event: KeyboardEvent): boolean {
  if (!field?.isConnected) return false;
  const { altKey, ctrlKey, key, metaKey, target } = event;
  const commands = ctrlKey || metaKey;
  // There is nothing to take back either: the film goes back.
  if (playsFilm(event) || (isEmpty(field) && commands && key.toLowerCase() === 'z')) return false;
  const writes = commands ? key.toLowerCase() === 'v' : !altKey && (key.length === 1 || key === 'Backspace');
  // An editor that is given the focus as any element is finds its caret a moment later, and the key would be lost.
  if (writes && target !== field) (EditorView.findFromDOM(field) ?? field).focus();
  return true;
}

/** Nothing that is written begins with a space: before the first word it plays the film. */
export const playsFilm = ({ key }: KeyboardEvent): boolean => key === ' ' && field !== null && isEmpty(field);

const isEmpty = (field: HTMLElement) => wordsIn(field).trim() === '';

/** An editor shows a hint where it has no words. */
function wordsIn(field: HTMLElement): string {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) return field.value;
  return EditorView.findFromDOM(field)?.state.doc.toString() ?? field.textContent ?? '';
}
