const takers = new Set<object>();

/** For surfaces that are neither dialog nor menu but want every key; answers how to give the keyboard back. */
export function takeKeyboard(): () => void {
  const taker = {};
  takers.add(taker);
  return () => void takers.delete(taker);
}

/** A dialog, a menu or another surface owns the keys: handlers of the page below ignore them. */
export function keyboardTaken(): boolean {
  return takers.size > 0 || document.querySelector(':is([role=dialog], [role=alertdialog], [role=menu])[data-open]') !== null;
}

export function isTyping(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select, [role=textbox]'));
}
