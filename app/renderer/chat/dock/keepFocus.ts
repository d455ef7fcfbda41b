import { focusComposer } from '../../composer/draft/inlineComposer.ts';

/**
 * The ref of the dock. A button that was pressed is often gone with its step or its card: the keyboard then goes on in
 * that card, or in the words below. A card that moves the focus itself comes first.
 */
export function keepFocus(dock: HTMLElement | null): () => void {
  let held: { control: HTMLElement; card: HTMLElement | null } | undefined;
  const over = new AbortController();
  function note({ target, type }: Event) {
    const control = type === 'focusin' && target instanceof HTMLElement && dock!.contains(target) ? target : undefined;
    held = control && { control, card: control.closest('section') };
  }
  function mend() {
    if (!held || held.control.isConnected || document.activeElement !== document.body) return;
    const { card } = held;
    if (card?.isConnected) (card.querySelector<HTMLElement>('input:not([type=file])') ?? card).focus();
    else focusComposer();
  }
  for (const type of ['focusin', 'pointerdown']) addEventListener(type, note, { capture: true, signal: over.signal });
  const changes = new MutationObserver(() => held && requestAnimationFrame(mend));
  changes.observe(dock!, { childList: true, subtree: true });
  return () => {
    over.abort();
    changes.disconnect();
  };
}
