import { useRef, useState, type KeyboardEvent, type PointerEvent } from 'react';

/** From the word where it began to the one where it ends; they may be the same, and either may come first. */
export interface Selection {
  anchor: number;
  focus: number;
}

const placeOf = (target: EventTarget | null): number | null => {
  const word = (target as Element | null)?.closest?.<HTMLElement>('[data-w]');
  return word ? Number(word.dataset.w) : null;
};

interface SelectionParts {
  count: number;
  /** A plain press on a word. */
  onPress: (at: number) => void;
}

/** Words are chosen as in a text: by a drag, a double press, or the keys. */
export function useSelection({ count, onPress }: SelectionParts) {
  const [selection, setSelection] = useState<Selection | null>(null);
  /** While the hand is down, nothing may open or stay in its way. */
  const [pressing, setPressing] = useState(false);
  const drag = useRef<{ from: number; moved: boolean } | null>(null);
  /** The word that was pressed last: with Shift the next press chooses from there. */
  const caret = useRef<number>(null);
  const within = selection && Math.max(selection.anchor, selection.focus) < count ? selection : null;
  const clear = () => setSelection(null);

  return {
    selection: within,
    isSettled: within !== null && !pressing,
    clear,
    select: setSelection,
    handlers: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        const at = event.button === 0 ? placeOf(event.target) : null;
        drag.current = at === null ? null : { from: at, moved: false };
        if (at === null) return;
        event.preventDefault();
        event.currentTarget.focus({ preventScroll: true });
        setPressing(true);
        // It may be let go of beside the text.
        const released = new AbortController();
        const release = () => {
          released.abort();
          drag.current = null;
          setPressing(false);
        };
        for (const type of ['pointerup', 'pointercancel'])
          window.addEventListener(type, release, { signal: released.signal });
        const before = caret.current ?? at;
        caret.current = at;
        if (!event.shiftKey) return;
        drag.current!.moved = true;
        setSelection((now) => ({ anchor: now?.anchor ?? before, focus: at }));
      },
      onPointerOver(event: PointerEvent<HTMLElement>) {
        const [at, held] = [placeOf(event.target), drag.current];
        if (!held || at === null || !(event.buttons & 1) || (at === held.from && !held.moved)) return;
        held.moved = true;
        caret.current = at;
        setSelection({ anchor: held.from, focus: at });
      },
      onPointerUp(event: PointerEvent<HTMLElement>) {
        const held = drag.current;
        drag.current = null;
        if (held?.moved) return;
        const at = placeOf(event.target);
        if (event.button === 0 && !(event.target as Element).closest('button, input, [data-script-bar]')) clear();
        if (held && at !== null) onPress(at);
      },
      onDoubleClick(event: { target: EventTarget }) {
        const at = placeOf(event.target);
        if (at !== null) setSelection({ anchor: at, focus: at });
      },
    },
    /** Answers whether the key has moved the selection. */
    moveBy(event: KeyboardEvent): boolean {
      const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
      if (step === undefined || event.altKey || event.metaKey || event.ctrlKey) return false;
      const at = Math.min(count - 1, Math.max(0, (within?.focus ?? (caret.current ?? 0) - step) + step));
      caret.current = at;
      setSelection({ anchor: event.shiftKey && within ? within.anchor : at, focus: at });
      return true;
    },
  };
}
