/**
 * A button that folds or unfolds a panel is gone with its press. Whoever pressed it by key goes on from the one that
 * does the opposite, which is marked `data-folds` with the panel's name.
 */
export function handOnFocus(panel: string): void {
  const pressed = document.querySelector('button:focus-visible');
  if (!pressed) return;
  requestAnimationFrame(() => {
    if (pressed.checkVisibility()) return;
    const buttons = document.querySelectorAll<HTMLElement>(`[data-folds="${panel}"]`);
    [...buttons].find((button) => button.checkVisibility())?.focus();
  });
}
