/*
 * Sets the fades at a clip's two ends, each with a number field between two buttons. No value is
 * kept here: the seconds are read from the clip, and a change goes to `quickEdit.saveFade`.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useFilm } from '../studio/FilmContext.ts';

/** Seconds. */
const STEP = 0.1;
/**
 * `of` is the clip's field to read, `side` is what `saveFade` is told.
 */
const sides = [
  { side: 'in', label: 'In', of: 'fadeIn' },
  { side: 'out', label: 'Out', of: 'fadeOut' },
] as const;

/** How long a clip comes and goes, typed or a tenth at a time; each at most half of it. */
export function FadeSteppers({ clip }: { clip: TimelineElement }) {
  const { quickEdit } = useFilm().edits;
  // Rounded down to a tenth, so that it does not pass the half: 2.5 seconds give 1.25 and so 1.2.
  const longest = Math.floor((clip.duration / 2) * 10) / 10;
  return (
    <div role="group" aria-label="Fade" className="grid grid-cols-[48px_1fr_1fr] items-center gap-2">
      <span className="text-ink-2">Fade</span>
      {sides.map(({ label, of, side }) => {
        const { [of]: seconds = 0 } = clip;
        // Pressing minus at 0, or plus at the longest fade, changes nothing and so saves nothing.
        const save = (next: number) => next !== seconds && void quickEdit.saveFade(clip, side, next);
        // Rounding keeps the sums in tenths: 0.2 + 0.1 is 0.30000000000000004 in floating point
        // and becomes 0.3.
        const step = (by: number) => save(Math.min(longest, Math.max(0, Math.round((seconds + by) * 10) / 10)));
        return (
          <span key={side} className="flex items-center rounded-[5px] bg-sunk">
            <IconButton size="mini" label={`Shorter fade ${side}`} hint={false} onClick={() => step(-STEP)}>
              <Icon name="minus" size={12} />
            </IconButton>
            <NumberField
              label={label}
              value={seconds}
              unit=" s"
              min={0}
              max={longest}
              step={STEP}
              onCommit={save}
              className="flex-1"
            />
            <IconButton size="mini" label={`Longer fade ${side}`} hint={false} onClick={() => step(STEP)}>
              <Icon name="plus" size={12} />
            </IconButton>
          </span>
        );
      })}
    </div>
  );
}
