import { SPEED_RAMPS } from '@vantora/core/lanes/speedRamps.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';

const ramps = [
  { value: 'none', label: 'Steady' },
  ...Object.entries(SPEED_RAMPS).map(([value, { label }]) => ({ value, label })),
];

/** How fast a clip plays: steadily, or in one of the ready shapes. Its lane in the timeline holds any other. */
export function SpeedRows({ clip }: { clip: TimelineElement }) {
  const { quickEdit } = useFilm().edits;
  const { refused } = useChosen();
  const { duration, playbackRate = 1, speedRamp = 'none' } = clip;
  const disabled = refused !== null || clip.timelineLocked === true;
  const save = (rate: number) => void quickEdit.saveSpeed(clip, rate);
  return (
    <>
      {speedRamp === 'none' && (
        <FlatSlider
          label="Speed"
          unit="×"
          scale="log"
          min={0.25}
          max={4}
          limits={{ min: 0.1, max: 10 }}
          step={0.05}
          centerTick
          value={playbackRate}
          own={playbackRate !== 1}
          disabled={disabled}
          onCommit={save}
          onReset={() => save(1)}
        />
      )}
      <FlatSelect
        label="Speed ramp"
        name={speedRamp === 'none' ? 'Ramp' : 'Speed'}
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
