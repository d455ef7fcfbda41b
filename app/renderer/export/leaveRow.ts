/** A row goes with the press of its button. Whoever pressed it by key goes on from what follows the rows. */
export function leaveRow(pressed: HTMLElement): void {
  if (pressed.matches(':focus-visible')) document.querySelector<HTMLElement>('[data-export-foot] button')?.focus();
}
