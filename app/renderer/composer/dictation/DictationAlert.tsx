/*
 * Shows one message with a button to dismiss it, and lets Escape do the same while the box can be
 * seen. The key is heard on the whole window, so the box needs no focus.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect, useRef } from 'react';

/** px; farther in than the round corner. */
const corner = 14;

/** Stands above the composer until the person has read it. */
export function DictationAlert({ message, onDismiss }: { message: string; onDismiss: () => void }) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const isInSight = () => {
      // Asks which element is topmost 14 px in from the top left; when another layer covers that
      // point, the answer lies outside the box.
      const { left, top } = box.current!.getBoundingClientRect();
      return box.current!.contains(document.elementFromPoint(left + corner, top + corner));
    };
    const dismiss = (event: KeyboardEvent) => {
      // While the settings lie over it, the key is theirs.
      if (event.key !== 'Escape' || !isInSight()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      onDismiss();
    };
    // Captures on the window, so Escape arrives here before handlers deeper in the page, which
    // then never get it.
    window.addEventListener('keydown', dismiss, true);
    return () => window.removeEventListener('keydown', dismiss, true);
  }, [onDismiss]);
  return (
    <div
      ref={box}
      role="alert"
      className="absolute right-0 bottom-full z-(--layer-peek) mb-2 flex max-w-80 items-start gap-1.5 rounded-panel bg-raised py-1.5 pr-1.5 pl-3 text-tool text-failed shadow-pop"
    >
      <span className="py-1">{message}</span>
      <IconButton size="tool" label="Dismiss" title="Dismiss" hint={false} onClick={onDismiss}>
        <Icon name="close" size={14} />
      </IconButton>
    </div>
  );
}
