/*
 * Shows a volume fader for the one chosen clip, inline in a wide toolbar and behind a button with
 * a popover in a narrow one. The stored volume is a factor, the words show per cent, and the
 * slider works in places from 0 to 100 along a curve, so each value is converted on its way in and
 * out. While the slider is dragged the level is only previewed on the clip; letting go saves it
 * through the film's edits.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useState } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { isHeard } from '../../studio/tracks/clipKind.ts';

/** The fader goes to twice the recorded level. What is quiet has more of its way than what is loud, as to the ear. */
const MOST = 200;
/**
 * The inverse of `toPercent`. The recorded level, 100%, stands at about 70.7, since the square
 * root of 100 / 200 is 0.707.
 */
const toPlace = (percent: number) => Math.sqrt(percent / MOST) * 100;
/**
 * Squaring gives quiet levels more room: place 50 is 0.25 of 200, so 50%, and the upper half of
 * the way covers 50% to 200%.
 */
const toPercent = (place: number) => Math.round((place / 100) ** 2 * MOST);

/** How loud the chosen clip is. */
export function ClipVolume() {
  // With several clips chosen there is no single level to show, so nothing is found and the
  // control disappears.
  const clip = useStudio(({ elements, selectedElementId, selectedElementIds }) =>
    selectedElementIds.size === 1 ? elements.find((one) => keyOf(one) === selectedElementId) : undefined,
  );
  if (!clip || !isHeard(clip)) return null;
  // A clip without a stored volume plays at factor 1, shown as 100%.
  const percent = Math.round((clip.volume ?? 1) * 100);
  const words = `${clip.label} volume, ${percent}%`;
  return (
    <>
      <span className="ml-3 flex w-36 items-center gap-1.5 text-ink-3 @max-[900px]:hidden" title={words}>
        <Icon name={clip.hidden ? 'volumeMuted' : 'volumeOn'} size={14} />
        <Fader clip={clip} percent={percent} />
      </span>
      <Popover
        aria-label={words}
        side="top"
        align="start"
        trigger={
          <IconButton label={words} className="ml-1 @min-[900px]:hidden">
            <Icon name={clip.hidden ? 'volumeMuted' : 'volumeOn'} />
          </IconButton>
        }
      >
        <span className="flex w-44">
          <Fader clip={clip} percent={percent} />
        </span>
      </Popover>
    </>
  );
}

function Fader({ clip, percent }: { clip: TimelineElement; percent: number }) {
  const { edits } = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  // A lane draws its level over time, and would win.
  const isDrawn = clip.automation?.includes('"volume"') ?? false;
  // Any one of these also stops the double-click, which is tested by hand because it sits on the
  // wrapper and not on the slider.
  const blocked = refused !== null || clip.timelineLocked === true || isDrawn;
  // Per cent becomes a factor again: 150 is saved as 1.5.
  const save = (value: number) => void edits.quickEdit.saveVolume(clip, value / 100);
  // The level under the hand during a drag, undefined otherwise. The figure shows it in place of
  // `percent`, which comes from the stored clip.
  const [heard, setHeard] = useState<number>();
  return (
    <span
      className="flex flex-1 items-center gap-2"
      title={isDrawn ? 'This clip’s volume is drawn in its lane' : 'Double-click for 100%'}
      onDoubleClick={() => !blocked && percent !== 100 && save(100)}
    >
      <Slider
        label={`Volume of ${clip.label}`}
        value={toPlace(percent)}
        min={0}
        max={100}
        disabled={blocked}
        valueText={(place) => `${toPercent(place)}%`}
        onPreview={(place) => {
          // The attribute gets the rounded per cent as a factor, the same value that a commit at
          // this place would save.
          setHeard(toPercent(place));
          edits.onSetElementAttributeLive(clip, 'data-volume', String(toPercent(place) / 100));
        }}
        onCommit={(place) => {
          // From here the figure follows the stored volume again.
          setHeard(undefined);
          save(toPercent(place));
        }}
      />
      <span aria-hidden className="figures w-9 flex-none text-right text-tool text-ink-2">
        {heard ?? percent}%
      </span>
    </span>
  );
}
