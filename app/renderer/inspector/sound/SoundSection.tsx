/*
 * Shows level, fades and speed for a chosen audio or video clip. SoundSection picks the layout:
 * plain rows when the selected element is an audio one, otherwise two folding sections with
 * summaries. LevelRows draws the waveform with its fade handles above the level and the fade
 * fields, and SpeedRows does the speed. Level and fades are saved through the film's quick edits.
 */
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { SoundWave } from '../../media/SoundWave.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { isHeard } from '../../studio/tracks/clipKind.ts';
import { FadeHandles } from '../../timeline/view/FadeHandles.tsx';
import { useChosen } from '../chosen.ts';
import { trackPanelControl } from '../trackPanelControl.ts';
import { LevelRow } from './LevelRow.tsx';
import { soundOfClip } from './soundOwner.ts';
import { SpeedRows } from './SpeedRows.tsx';
import { percentForm } from './volumeText.ts';

/** How loud a clip is, how it comes and goes, and how fast it plays. */
export function SoundSection() {
  const { clip, selection } = useChosen();
  if (!clip || (clip.tag !== 'audio' && clip.tag !== 'video')) return null;
  // Made once for both layouts. As an element it costs little and does not run LevelRows unless it
  // is placed, so a clip that is not heard never renders it.
  const level = <LevelRows clip={clip} />;
  // Tests the selected element, not `clip.tag` as above, so the two layouts depend on what is
  // selected.
  if (selection.tagName === 'audio')
    return (
      <div>
        {level}
        <SpeedRows clip={clip} />
      </div>
    );
  // Missing values count as full volume and normal speed. A speed ramp takes the place of the rate
  // in the summary, since one number would not describe it.
  const { volume = 1, playbackRate = 1, speedRamp } = clip;
  return (
    <>
      <FoldingSection
        title="Sound"
        defaultCollapsed
        summary={isHeard(clip) ? percentForm.write(volume * 100) : 'No sound of its own'}
      >
        {isHeard(clip) ? level : <p className="text-ink-3">Its sound is a clip beside it, or it has none.</p>}
      </FoldingSection>
      <FoldingSection title="Speed" defaultCollapsed summary={speedRamp ? 'Changes' : `${playbackRate}×`}>
        <SpeedRows clip={clip} />
      </FoldingSection>
    </>
  );
}

function LevelRows({ clip }: { clip: TimelineElement }) {
  const film = useFilm();
  const { edits, id } = film;
  const { refused } = useChosen();
  const owner = soundOfClip(film, clip);
  // The waveform covers source time, not film time: a clip of 4 s at rate 2 draws 8 s of its file,
  // from `playbackStart` on. Each fade may last as long as the other leaves room for, so 5 s with
  // a fade out of 2 s allows a fade in of 3 s. That limit is kept from going below 0.
  const { duration, fadeIn = 0, fadeOut = 0, playbackRate = 1, playbackStart = 0 } = clip;
  // Without a source there is no path, and the waveform and its fade handles are left out.
  const path = clip.src && pathOfFile(clip.src);
  const disabled = refused !== null || clip.timelineLocked === true;
  return (
    <>
      {path && (
        <div className="group/clip relative mt-1.5 mb-2 h-12 rounded-clip bg-clip-sound text-clip-sound-edge">
          <div className="absolute inset-x-0 inset-y-1 overflow-hidden">
            <SoundWave
              projectId={id}
              path={path}
              from={playbackStart}
              seconds={duration * playbackRate}
              automation={clip.automation}
              lasts={duration}
            />
          </div>
          <FadeHandles clip={clip} duration={clip.duration} chosen />
        </div>
      )}
      <LevelRow owner={owner} disabled={disabled} onCommit={(gain) => void edits.quickEdit.saveVolume(clip, gain)} />
      <PropertyRow name="Fade" own={fadeIn + fadeOut > 0}>
        {(
          [
            ['In', 'in', fadeIn, fadeOut],
            ['Out', 'out', fadeOut, fadeIn],
          ] as const
        ).map(([label, side, value, other]) => (
          <NumberField
            key={side}
            label={label}
            unit=" s"
            className="flex-1"
            min={0}
            max={Math.max(0, duration - other)}
            step={0.1}
            value={value}
            disabled={disabled}
            onCommit={(seconds) => {
              trackPanelControl('slider', `Fade ${side}`);
              // Saves one side only, on commit; the limit of the other field follows from the clip
              // at the next render.
              void edits.quickEdit.saveFade(clip, side, seconds);
            }}
          />
        ))}
      </PropertyRow>
    </>
  );
}
