/*
 * Anchors a popover to a pill or link that the editor may replace with a new element at any time.
 * The element is therefore looked up through `box.find` whenever it is needed, both for the
 * position and for the aria attributes that tie it to the panel.
 */
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useEffect, useId, useMemo, type ReactNode } from 'react';
import type { PromptHandle } from './PromptBox.tsx';

interface PillPopoverProps {
  box: PromptHandle;
  mark: 'pill-key' | 'link-chip';
  value: string;
  label: string;
  takesFocus?: boolean;
  /** `escaped`: what was begun in it is not wanted. */
  onClose: (escaped: boolean) => void;
  children: ReactNode;
}

/** A small panel at a pill. It stays there while the pill is drawn anew. */
export function PillPopover({ box, children, label, mark, onClose, takesFocus = true, value }: PillPopoverProps) {
  const anchor = useMemo(() => {
    // The last known rectangle stands in while the pill cannot be found, so the panel does not
    // jump. Before the first find it is an empty one at 0, 0.
    let last = new DOMRect();
    return { getBoundingClientRect: () => (last = box.find(mark, value)?.getBoundingClientRect() ?? last) };
  }, [box, mark, value]);

  const id = useId();
  // There is no dependency list on purpose: each render sets the attributes again, on whichever
  // element is the pill by then.
  useEffect(() => {
    const pill = box.find(mark, value);
    pill?.setAttribute('aria-expanded', 'true');
    pill?.setAttribute('aria-controls', id);
    return () => {
      pill?.setAttribute('aria-expanded', 'false');
      pill?.removeAttribute('aria-controls');
    };
  });

  return (
    <Popover
      open
      anchor={anchor}
      align="start"
      aria-label={label}
      initialFocus={takesFocus}
      finalFocus={false}
      className={mark === 'link-chip' ? 'max-w-[360px]' : 'w-[272px]'}
      onOpenChange={(_open, { reason }) => {
        // Only Escape hands the focus back to the box; after a press elsewhere the focus is left
        // alone.
        onClose(reason === 'escape-key');
        if (reason === 'escape-key') box.focus();
      }}
    >
      <div id={id}>{children}</div>
    </Popover>
  );
}
