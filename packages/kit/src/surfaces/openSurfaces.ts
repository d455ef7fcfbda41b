/** Set on every popup of the kit while it is open. */
const openPopup = '[data-kit-popup][data-open]';
const openDialog = 'dialog[open], [role="dialog"][aria-modal="true"], [role="alertdialog"]:not([data-closed])';

/** A surface placed by hand: a panel at the pointer, a dialog of its own. */
export interface PlacedSurface {
  element: () => HTMLElement | null;
}

/** Last opened last. Empty whenever nothing is placed by hand. */
const placed: PlacedSurface[] = [];

export function placeSurface(surface: PlacedSurface): () => void {
  placed.push(surface);
  return () => {
    placed.splice(placed.indexOf(surface), 1);
  };
}

/** Escape belongs to one thing alone: the last surface, unless a popup of the kit has opened above it. */
export function isTopmost(surface: PlacedSurface): boolean {
  return placed.at(-1) === surface && !popupAbove(surface.element());
}

/** Whether a press lands in a popup that opened above the surface, such as the list of a select inside it. */
export function pressedAbove(surface: PlacedSurface, target: Element): boolean {
  const popup = target.closest(openPopup);
  return popup !== null && !popup.contains(surface.element());
}

function popupAbove(element: HTMLElement | null): boolean {
  return [...document.querySelectorAll(openPopup)].some((popup) => !popup.contains(element));
}

export function dialogOpen(): boolean {
  return document.querySelector(openDialog) !== null;
}

export function topmostDialog(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>(openDialog)].at(-1);
}

/** Whether the node is a dialog that is open, or holds one. */
export function holdsDialog(node: Node): boolean {
  return node instanceof Element && (node.matches(openDialog) || node.querySelector(openDialog) !== null);
}

/** Whether a menu, popover or dialog has the keys; those of stage and timeline then rest. */
export function keyboardTaken(): boolean {
  return dialogOpen() || document.querySelector(openPopup) !== null;
}
