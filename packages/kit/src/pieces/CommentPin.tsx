/*
 * Draws a comment's marker as a button whose size comes from `shape` and whose colours come from
 * `status`. An `addressed` comment shows a check in place of its children. The button is
 * positioned absolutely, so the caller has to give its place, by `className` or `style`.
 */
import type { CommentStatus } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';

interface CommentPinProps extends ComponentPropsWithRef<'button'> {
  /** A drop stands on its point; a dot lies on a line. */
  shape?: keyof typeof shapes;
  status?: CommentStatus;
  /** Pointed at somewhere else in the page. */
  lit?: boolean | undefined;
  /** Settled, and on its way out. */
  leaving?: boolean | undefined;
}

const shapes = {
  drop: 'h-4 min-w-4 rounded-bl-[3px] text-[10px] origin-bottom-left',
  large: 'h-5 min-w-5 rounded-bl-[3px] text-[11px] shadow-pop origin-bottom-left',
  dot: 'h-3.5 min-w-3.5 text-[9px]',
};

const waits = 'bg-solid text-on-solid';
/**
 * `open` and `resolved` look the same. The pulse of `in_progress` is a copy of the pin behind it,
 * which `isolate` on the button keeps from slipping below the page's own layers; it is hidden
 * under reduced motion.
 */
const looks: Record<CommentStatus, string> = {
  open: waits,
  in_progress:
    'bg-accent text-on-accent before:absolute before:inset-0 before:-z-1 before:rounded-[inherit] before:bg-accent before:animate-ping motion-reduce:before:hidden',
  addressed: `${waits} opacity-90`,
  declined: `${waits} outline-[1.5px] outline-waiting`,
  resolved: waits,
};

/** The number of a comment, where it is about something. */
export function CommentPin({
  shape = 'drop',
  status = 'open',
  lit,
  leaving,
  className,
  children,
  ...rest
}: CommentPinProps) {
  // `type` stands before the spread and can be overridden, while `inert` and the data attributes
  // stand after it and cannot. `inert` both blocks presses and focus and triggers the shrinking
  // and fading; the owner still has to unmount the pin. `lit || undefined` matters because the
  // style matches the attribute's presence, and `data-lit="false"` would enlarge the pin as well.
  return (
    <button
      type="button"
      {...rest}
      inert={leaving}
      data-comment-marker={status}
      data-lit={lit || undefined}
      className={classNames(
        'figures absolute isolate z-1 flex items-center justify-center rounded-full leading-none font-title whitespace-nowrap transition-[scale,opacity] duration-(--time-quick) inert:scale-60 inert:opacity-0 motion-safe:data-lit:scale-125',
        shapes[shape],
        looks[status],
        className,
      )}
    >
      {status === 'addressed' ? (
        <Icon
          name="check"
          size={shape === 'dot' ? 9 : 11}
          className="transition-[scale] duration-400 ease-land motion-safe:starting:scale-0"
        />
      ) : (
        children
      )}
    </button>
  );
}
