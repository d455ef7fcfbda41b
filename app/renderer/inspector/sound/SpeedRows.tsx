/*
 * Sets the speed of a clip in one of two ways, depending on whether its automation has a 'rate'
 * lane with points. Without one, the slider shows and saves a single rate. With one, AtPlayhead
 * supplies the value under the playhead and the slider writes a point there. The mark switches
 * between the two, and the select below applies a ready shape.
 */
import { laneValueAt, readLanes } from '@vantora/core/lanes/automation.ts';
import { SPEED_RAMPS } from '@vantora/core/lanes/speedRamps.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { MarkButton } from '../rows/MarkButton.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { AtPlayhead } from './AtPlayhead.tsx';
import { soundOfClip } from './soundOwner.ts';

/**
 * 'none' exists only in this list and is saved as null. 'custom' is missing here on purpose: it is
 * added while the clip has it, and choosing it saves nothing.
 */
const ramps = [
  { value: 'none', label: 'Steady' },
  ...Object.entries(SPEED_RAMPS).map(([value, { label }]) => ({ value, label })),
];
/** Seconds within which a point is the one at the playhead. */
const HERE = 0.05;

/** How fast a clip plays: steadily, in one of the ready shapes, or as it is set at the playhead. */
export function SpeedRows({ clip }: { clip: TimelineElement }) {
  const film = useFilm();
  const { quickEdit } = film.edits;
  const { refused } = useChosen();
  const { automation, duration, playbackRate = 1, speedRamp = 'none', start } = clip;
  const disabled = refused !== null || clip.timelineLocked === true;
  // A lane without points counts as no lane, so the clip is then treated as steady.
  const points = readLanes(automation).find(({ target }) => target === 'rate')?.points ?? [];
  const isChanging = points.length > 0;

  function saveHere(v: number) {
    // Lane times count from the clip's start, within its length and in whole milliseconds. For a
    // clip at 10 s lasting 4 s, a playhead at 12.34567 gives 2.346 and one at 20 gives 4.
    const t = Math.round(Math.min(duration, Math.max(0, film.player.playhead.time() - start)) * 1_000) / 1_000;
    // Replaces near points so that they don't pile up: at 2.346 a point at 2.3 goes, while one at
    // 2.4 stays.
    const others = points.filter((point) => Math.abs(point.t - t) > HERE);
    // The new point is appended last, so sorting is what brings the lane back into time order.
    void quickEdit.saveRateLane(
      clip,
      [...others, { t, v }].toSorted((one, other) => one.t - other.t),
    );
  }
  const save = (rate: number) => (isChanging ? saveHere(rate) : void quickEdit.saveSpeed(clip, rate));
  // A function, not an element, because the value comes from two places: AtPlayhead gets it as its
  // child, and a steady clip calls it with `playbackRate`.
  const speed = (value: number) => (
    <FlatSlider
      label={isChanging ? 'Speed at the playhead' : 'Speed'}
      name="Speed"
      unit="×"
      scale="log"
      min={0.25}
      max={4}
      limits={{ min: 0.1, max: 10 }}
      step={0.05}
      centerTick
      value={value}
      own={isChanging || playbackRate !== 1}
      mark={
        <MarkButton
          label={isChanging ? 'Remove speed automation' : 'Automate speed'}
          isSet={isChanging}
          pressed={isChanging}
          refused={refused}
          onPress={() => {
            trackPanelControl('button', isChanging ? 'remove-param-automation' : 'automate-param');
            // A new lane begins with the present rate, so adding it does not by itself set another
            // speed. An empty list removes the lane.
            void quickEdit.saveRateLane(clip, isChanging ? [] : [{ t: 0, v: playbackRate }]);
            // `isChanging` still holds the state from before the press, so the lanes open only
            // when one was just added.
            if (!isChanging) soundOfClip(film, clip).openLanes();
          }}
        />
      }
      disabled={disabled}
      onCommit={save}
      onReset={isChanging ? undefined : () => save(1)}
    />
  );
  return (
    <>
      {isChanging ? (
        <AtPlayhead start={start} valueAt={(time) => laneValueAt({ points }, time, 'log') ?? playbackRate}>
          {speed}
        </AtPlayhead>
      ) : (
        speed(playbackRate)
      )}
      <FlatSelect
        label="Speed ramp"
        name="Ramp"
        value={speedRamp}
        options={speedRamp === 'custom' ? [...ramps, { value: 'custom', label: 'Drawn in its lane' }] : ramps}
        own={speedRamp !== 'none'}
        disabled={disabled || duration <= 0}
        onChange={(ramp) => ramp !== 'custom' && void quickEdit.saveRamp(clip, ramp === 'none' ? null : ramp)}
        onReset={() => void quickEdit.saveRamp(clip, null)}
      />
    </>
  );
}
