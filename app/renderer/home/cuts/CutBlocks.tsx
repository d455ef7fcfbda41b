/*
 * Draws the row of blocks below the video, each a button with a picture, a name and its times. It
 * keeps no choice of its own: a click reports the index, and the picked index that comes back
 * marks the button and scrolls it into view.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useRef, type RefObject } from 'react';
import type { Cut } from './cut.ts';
import { CutFrame } from './CutFrame.tsx';

interface CutBlocksProps {
  clip: string;
  still: string | null;
  /**
   * Their order is what picked and onPick count by, and the index is the React key as well, so new
   * cuts belong at the end.
   */
  blocks: readonly Cut[];
  /** -1: none of them. */
  picked: number;
  onPick: (index: number) => void;
  /**
   * Owned by the dialog, which tests with it whether a dragged cut is over the row.
   */
  list: RefObject<HTMLUListElement | null>;
}

/** The moments of a video by their pictures, and after them the cuts that the person has put there. */
export function CutBlocks({ blocks, clip, list, onPick, picked, still }: CutBlocksProps) {
  // Sits on the picked button only. With -1 it is empty and nothing scrolls.
  const chosen = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // It answers a promise, which is no way to end an effect.
    chosen.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [picked]);
  // The data-over look is switched by the dialog directly on the element, so a drag across the row
  // needs no render.
  return (
    <ul
      ref={list}
      aria-label="Blocks"
      className="-m-1 flex gap-2 overflow-x-auto rounded-panel p-1 transition-colors [scrollbar-width:thin] data-over:bg-press"
    >
      {blocks.map((cut, index) => (
        <li key={index} className="w-28 flex-none">
          <button
            ref={index === picked ? chosen : undefined}
            type="button"
            aria-pressed={index === picked}
            onClick={() => onPick(index)}
            className="group block w-full text-left"
          >
            <CutFrame
              clip={clip}
              still={still}
              cut={cut}
              className="aspect-video rounded-clip group-aria-pressed:outline-2 group-aria-pressed:outline-offset-1 group-aria-pressed:outline-ink"
            />
            <span className="block truncate pt-1 text-tool">{cut.title || 'Your cut'}</span>
            <span className="figures block text-micro text-ink-3">
              {filmTime(cut.from, 0)} to {filmTime(cut.to, 0)}
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}
