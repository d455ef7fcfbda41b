import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { ComponentProps, ReactNode } from 'react';
import { isAskedFirst, useSignInAsk } from '../account/signInFor.ts';
import { useKeyFor } from '../frame/keyAsk.ts';
import { WordsBar } from './WordsBar.tsx';

type PopoverProps = Omit<ComponentProps<typeof Popover>, 'className' | 'children' | 'onOpenChange'>;

interface WordsPopoverProps extends PopoverProps {
  onOpenChange: (open: boolean) => void;
  /** Of the bar. */
  width: 'w-[480px]' | 'w-[372px]';
  bar: ComponentProps<typeof WordsBar>;
  /** In the place of the bar. */
  children?: ReactNode;
}

/** The words bar as it floats beside the place that it is for. */
export function WordsPopover({ bar, children, onOpenChange, width, ...popover }: WordsPopoverProps) {
  // It waits behind the question for an account or a key, and is there again afterwards.
  const isSignInAsked = useSignInAsk(({ isOpen }) => isOpen);
  const isAsked = useKeyFor() !== null || isSignInAsked;
  return (
    <Popover
      sideOffset={8}
      {...popover}
      onOpenChange={(open) => (open || !isAskedFirst()) && onOpenChange(open)}
      className={`max-w-[calc(100vw-20px)] p-0! ${width} ${isAsked ? 'invisible' : ''}`}
    >
      {children || <WordsBar {...bar} />}
    </Popover>
  );
}
