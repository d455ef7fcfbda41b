import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PopupArrow } from '@vantora/kit/popups/PopupArrow.tsx';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState, type ReactNode } from 'react';
import type { PenStroke } from '../../composer/comments/penStroke.ts';
import { holdFilm } from '../../comments/pointAt.ts';
import { useBoxPlace } from '../../comments/useBoxPlace.ts';
import { claimComposer } from '../../composer/draft/inlineComposer.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { closePrompt } from './stagePrompt.ts';

interface BesideBoxProps {
  label: string;
  /** Screen pixels to one pixel of the film. */
  scale: number;
  /** What it stands beside, in pixels of the film. The same list as long as nothing moves. */
  things: readonly Box[];
  point?: Points[number] | undefined;
  /** By it the box is dragged. */
  head: ReactNode;
  /** `leave` gives the focus back to where it came from, for those who came by the keyboard. */
  children: (leave: () => void) => ReactNode;
  onClose: () => void;
  /** What closing it means, where that is more. */
  closes?: string;
  /** It takes no words: whatever is being written elsewhere stays open. */
  readOnly?: boolean;
}

const noStrokes: PenStroke[] = [];

/** A small box with words beside things of the picture. One is open at a time. */
export function BesideBox(props: BesideBoxProps) {
  const { children, closes = 'Close', head, label, onClose, point, readOnly = false, scale, things } = props;
  const { player } = useFilm();
  const [time] = useState(() => player.playhead.time());
  const { box, drag } = useBoxPlace({ time, strokes: noStrokes, things, ...(point && { point }) }, scale);
  const [opener] = useState(() => document.querySelector<HTMLElement>(':is(button, [data-clip]):focus-visible'));
  useEffect(() => {
    if (readOnly) return;
    holdFilm({ player });
    return claimComposer('stage', closePrompt);
  }, [player, readOnly]);
  // The strip beside the chosen thing is drawn anew once this is closed.
  const leave = () =>
    opener &&
    requestAnimationFrame(() =>
      (opener.isConnected ? opener : document.querySelector<HTMLElement>('[data-prompt-to-edit]'))?.focus(),
    );
  return (
    <div
      ref={box}
      role="dialog"
      aria-label={label}
      data-edit-prompt
      className="pointer-events-auto absolute z-3 w-[320px] origin-top rounded-panel bg-raised p-1.5 text-tool text-ink shadow-pop transition-[opacity,scale] duration-150 ease-land starting:scale-97 starting:opacity-0"
      onPointerDown={(event) => event.stopPropagation()}
    >
      <i
        data-composer-tail
        className="absolute hidden data-[side=bottom]:-bottom-2 data-[side=bottom]:block data-[side=bottom]:-translate-x-1/2 data-[side=bottom]:rotate-180 data-[side=left]:-left-[11px] data-[side=left]:block data-[side=left]:-translate-y-1/2 data-[side=left]:-rotate-90 data-[side=right]:-right-[11px] data-[side=right]:block data-[side=right]:-translate-y-1/2 data-[side=right]:rotate-90 data-[side=top]:-top-2 data-[side=top]:block data-[side=top]:-translate-x-1/2"
      >
        <PopupArrow />
      </i>
      <div className="flex min-h-tool cursor-grab touch-none items-center gap-1.5 pl-1.5" onPointerDown={drag}>
        {head}
        <IconButton
          size="tool"
          label={closes}
          {...(!readOnly && { shortcut: 'Esc' })}
          onClick={() => {
            onClose();
            leave();
          }}
        >
          <Icon name="close" size={13} />
        </IconButton>
      </div>
      {children(leave)}
    </div>
  );
}
