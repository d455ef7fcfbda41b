/*
 * Draws one wide button with three tilted cards, two lines of words and room for something behind
 * them. It handles only the click itself; for files dragged over Home it merely reads `dragging`
 * from the start store and changes its look. What a click does is left to `onChoose`, which the
 * panels fill in differently.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReactNode } from 'react';
import { useStart } from './startStore.ts';

/**
 * Shared by the three cards; place, tilt and colours are added to each. Only `translate` and
 * `rotate` are animated, which are what the drag styles change.
 */
const card =
  'absolute grid h-[42px] w-16 place-items-center rounded-control ring-2 ring-ground transition-[translate,rotate] duration-(--time-move) ease-glide';

interface AssetsDropProps {
  title: string;
  line: string;
  onChoose: () => void;
  /** Behind the words. */
  children?: ReactNode;
}

/** The short way to the person's own pictures and sound: press it, or drop them anywhere on Home. */
export function AssetsDrop({ children, line, onChoose, title }: AssetsDropProps) {
  // While true, an arrow takes the place of `children` and the cards spread apart. When false, the
  // attribute below is given `undefined`, because React would write "false" into it and the
  // `data-drag-over` styles match its mere presence.
  const dragging = useStart((start) => start.dragging);
  return (
    <button
      type="button"
      data-footage-drop
      data-drag-over={dragging || undefined}
      onClick={onChoose}
      className="group -mt-1 mb-3 flex h-[72px] w-fit flex-none items-center gap-3.5 rounded-sheet pr-[18px] pl-1 text-left text-body text-ink transition-colors hover:bg-hover active:bg-press data-drag-over:bg-accent-soft"
    >
      <span aria-hidden data-upload-art className="relative h-[60px] w-[108px]">
        <span
          className={`${card} top-2.5 left-0 -rotate-7 bg-clip-sound text-clip-sound-edge group-data-drag-over:-translate-x-1 group-data-drag-over:-rotate-12`}
        >
          <Icon name="music" size={18} />
        </span>
        <span
          className={`${card} top-3 left-11 rotate-6 bg-clip-picture text-clip-picture-edge group-data-drag-over:translate-x-1 group-data-drag-over:rotate-12`}
        >
          <Icon name="image" size={18} />
        </span>
        <span
          className={`${card} top-1 left-[22px] -rotate-1 bg-clip-video text-clip-video-edge group-data-drag-over:-translate-y-1`}
        >
          <Icon name="film" size={18} />
        </span>
      </span>
      <span className="whitespace-nowrap">
        <b className="font-strong">{title}</b>
        <br />
        <span className="text-ink-2">{line}</span>
      </span>
      {dragging ? <Icon name="arrowLeft" size={20} className="text-accent-ink motion-safe:animate-beat" /> : children}
    </button>
  );
}
