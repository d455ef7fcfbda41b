/*
 * Draws a small picture of what a tool does, as coloured blocks that fade in one after another.
 * The table holds the blocks by tool id, and the component turns each into a rectangle whose place
 * in the list sets its delay. A tool that isn't in the table gets its icon instead.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Tool } from '../tools/composerTools.ts';

/**
 * The keys are the looks a piece may name; `Piece` takes its first entry from them, so a misspelt
 * look fails the type check.
 */
const looks = {
  picture: 'fill-clip-video-edge',
  sound: 'fill-clip-sound-edge',
  words: 'fill-ink-3',
  made: 'fill-accent-ink',
};

/**
 * x and y are the upper left corner in sheet units: a piece at x 4 with width 11 ends at 15, and
 * the next in `length` starts at 16.
 */
type Piece = [look: keyof typeof looks, x: number, y: number, width: number, height: number];

/** What a tool does to a film, on a sheet of 48 by 27. The pieces come in their order. */
// prettier-ignore
const sketches: Record<string, Piece[]> = {
  storyboard: [['picture', 4, 6, 12, 9], ['words', 4, 18, 10, 2], ['picture', 18, 6, 12, 9], ['words', 18, 18, 7, 2], ['made', 32, 6, 12, 9], ['words', 32, 18, 9, 2]],
  length: [['picture', 4, 9, 11, 9], ['picture', 16, 9, 8, 9], ['picture', 25, 9, 12, 9], ['made', 39, 5, 2, 17]],
  podcast: [['picture', 4, 4, 13, 8], ['sound', 4, 14, 13, 4], ['made', 18, 4, 10, 8], ['sound', 18, 19, 10, 4], ['picture', 29, 4, 15, 8], ['sound', 29, 14, 15, 4]],
  'edit-footage': [['picture', 4, 5, 40, 7], ['made', 4, 15, 9, 7], ['made', 14, 15, 6, 7], ['made', 21, 15, 10, 7]],
  'side-quest': [['picture', 4, 5, 14, 7], ['picture', 19, 5, 25, 7], ['made', 19, 15, 17, 7]],
  'omni-reference': [['picture', 4, 5, 8, 7], ['picture', 13, 5, 19, 7], ['picture', 33, 5, 11, 7], ['made', 4, 15, 8, 7], ['made', 13, 15, 19, 7], ['made', 33, 15, 11, 7]],
  'ai-assets': [['picture', 4, 5, 12, 9], ['picture', 32, 5, 12, 9], ['made', 18, 5, 12, 9], ['made', 4, 17, 40, 5]],
};

/** A tool's peek: it plays once. Give it a `key`. A tool without a sketch shows its sign. */
export function ToolSketch({ tool: { icon, id } }: { tool: Tool }) {
  // Undefined for an unknown id, although the record's type doesn't say so. Each piece waits 90 ms
  // longer than the one before: the third starts at 180 ms. The fade starts only when the elements
  // are new, hence the `key` that `AbilityMenu` sets to the tool's id.
  const pieces = sketches[id];
  return (
    <span aria-hidden className="grid aspect-video w-[72px] flex-none place-items-center rounded-clip bg-sunk">
      {pieces ? (
        <svg viewBox="0 0 48 27" className="w-full">
          {pieces.map(([look, x, y, width, height], place) => (
            <rect
              key={place}
              {...{ x, y, width, height }}
              rx={1}
              className={`${looks[look]} transition-opacity motion-reduce:delay-0! starting:opacity-0`}
              style={{ transitionDelay: `${place * 90}ms` }}
            />
          ))}
        </svg>
      ) : (
        <Icon name={icon} size={20} />
      )}
    </span>
  );
}
