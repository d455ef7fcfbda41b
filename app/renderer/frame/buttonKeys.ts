/**
 * Whether a button got its focus by keys, noted when it did: as soon as any key is pressed, `:focus-visible` holds for
 * buttons that were clicked too.
 */
let reachedByKeys: EventTarget | null = null;
document.addEventListener(
  'focusin',
  ({ target }) => (reachedByKeys = (target as Element).matches(':focus-visible') ? target : null),
);

/** Space and Enter press a button for whoever goes by keys. After a click on it they are the film's. */
export function pressesButton({ key, target }: KeyboardEvent): boolean {
  return (key === ' ' || key === 'Enter') && target === reachedByKeys && (target as Element).matches('button, a');
}
