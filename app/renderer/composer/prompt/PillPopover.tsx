import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useEffect, useMemo, type ReactNode } from 'react';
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
    let last = new DOMRect();
    return { getBoundingClientRect: () => (last = box.find(mark, value)?.getBoundingClientRect() ?? last) };
  }, [box, mark, value]);

  useEffect(() => {
    box.find(mark, value)?.setAttribute('aria-expanded', 'true');
    return () => box.find(mark, value)?.setAttribute('aria-expanded', 'false');
  });

  return (
    <Popover
      open
      anchor={anchor}
      align="start"
      aria-label={label}
      initialFocus={takesFocus}
      finalFocus={false}
      className="w-[272px]"
      onOpenChange={(_open, { reason }) => {
        onClose(reason === 'escape-key');
        if (reason === 'escape-key') box.focus();
      }}
    >
      {children}
    </Popover>
  );
}
