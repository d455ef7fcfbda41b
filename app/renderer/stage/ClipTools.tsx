/*
 * Sets the speed, level and fades of one clip. The clip is looked up in the store by its key, so
 * the controls follow saved edits; if it is not found there, the one passed in is used. Dragging
 * previews a value and letting go saves it, speed through `useTriedSpeed` and level through
 * `quickEdit`. Level and fades are there only for clips that are heard.
 */
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { PopoverTitle } from '@vantora/kit/popups/PopoverTitle.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ReactNode } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { isHeard } from '../studio/tracks/clipKind.ts';
import { FadeSteppers } from './FadeSteppers.tsx';
import { SpeedRamps } from './SpeedRamps.tsx';
import { useTriedSpeed } from './useTriedSpeed.ts';

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="grid grid-cols-[48px_1fr_64px] items-center gap-2">
    <span className="text-ink-2">{label}</span>
    {children}
  </div>
);

/** The slider's ends are a quarter and four times the speed, with the clip's own in the middle. */
const toSlider = (rate: number) => Math.log2(rate) * 50;
/**
 * Undoes `toSlider` and rounds to hundredths: 50 gives 2 ** 1 = 2, and -100 gives 0.25. The number
 * field goes from 0.1 to 10, so a typed speed can lie beyond the slider's ends.
 */
const fromSlider = (value: number) => Math.round(2 ** (value / 50) * 100) / 100;

/** How a clip plays: how fast, how loud, and how it comes and goes. */
export function ClipTools({ clip: opened }: { clip: TimelineElement }) {
  const { edits } = useFilm();
  // An edit tells the clip anew.
  const clip = useStudio(({ elements }) => elements.find((one) => keyOf(one) === keyOf(opened))) ?? opened;
  // A clip that names no volume plays at 1, shown as 100%. While it has a speed ramp there is no
  // single speed to set, so the slider is disabled and a word takes the number's place.
  const { label, volume = 1, speedRamp } = clip;
  const speed = useTriedSpeed(clip);
  // Volumes are saved as factors but shown in per cent: 150 is saved as 1.5. The field accepts up
  // to 400, the slider ends at 200.
  const { quickEdit } = edits;
  return (
    <div className="flex w-[316px] flex-col gap-2.5">
      <PopoverTitle>{label}</PopoverTitle>
      <Row label="Speed">
        <Slider
          label="Speed"
          value={toSlider(speed.shown)}
          min={-100}
          max={100}
          disabled={speedRamp !== undefined}
          onPreview={(value) => speed.show(fromSlider(value))}
          onCommit={(value) => speed.save(fromSlider(value))}
        />
        {speedRamp === undefined ? (
          <NumberField
            label="Speed"
            showLabel={false}
            value={speed.shown}
            unit="×"
            min={0.1}
            max={10}
            step={0.05}
            onPreview={speed.show}
            onTyping={speed.show}
            onCommit={speed.save}
          />
        ) : (
          <span className="text-right text-ink-3">Changes</span>
        )}
      </Row>
      <SpeedRamps clip={clip} />
      {isHeard(clip) && (
        <>
          <Row label="Level">
            <Slider
              label="Level"
              value={Math.round(volume * 100)}
              min={0}
              max={200}
              onPreview={(value) => edits.onSetElementAttributeLive(clip, 'data-volume', String(value / 100))}
              onCommit={(value) => void quickEdit.saveVolume(clip, value / 100)}
            />
            <NumberField
              label="Level"
              showLabel={false}
              value={Math.round(volume * 100)}
              unit="%"
              min={0}
              max={400}
              step={1}
              onCommit={(value) => void quickEdit.saveVolume(clip, value / 100)}
            />
          </Row>
          <FadeSteppers clip={clip} />
        </>
      )}
    </div>
  );
}
