import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect } from 'react';

/** Stands above the composer until the person has read it. */
export function DictationAlert({ message, onDismiss }: { message: string; onDismiss: () => void }) {
  useEffect(() => {
    const dismiss = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      onDismiss();
    };
    window.addEventListener('keydown', dismiss, true);
    return () => window.removeEventListener('keydown', dismiss, true);
  }, [onDismiss]);
  return (
    <div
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
