/*
 * Lets a sound step back while chosen voices speak. voiceChoices and carveOf give the possible
 * voices and the present setting, and the switch, the checkboxes and the slider all end in
 * `change`, which hands a full list of voice clips to makeRoom. While that runs, `isBusy` locks
 * the controls and the summary says so. The effects marked `fromCarve` are read back from the
 * chain for the summary and the member list.
 */
import { carveDuckParams } from '@vantora/core/sound/carveSettings.ts';
import { readChain } from '@vantora/core/lanes/effectChain.ts';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { carveOf, voiceChoices, type Bed } from '../../studio/media/duckUnderVoice.ts';
import { makeRoom } from '../../studio/media/makeRoom.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useChosen } from '../chosen.ts';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { CarveMembers } from './CarveMembers.tsx';
import { carveSummary } from './carveSummary.ts';

/** Decibels that the strongest setting takes away. */
const MOST = carveDuckParams(1).duckDb;
/**
 * Shows a reduction as a positive number with a minus before it: 4.26 becomes "−4.3 dB" and 0
 * becomes "0 dB". Reading ignores the sign and takes a comma as the decimal point, so "−4,5 dB"
 * gives 4.5. Text without a number gives null.
 */
const decibels = {
  write: (value: number) => `${value > 0 ? '−' : ''}${Math.round(value * 10) / 10} dB`,
  read(text: string) {
    const value = Number(/[\d.]+/.exec(text.replace(',', '.'))?.[0] ?? Number.NaN);
    return Number.isFinite(value) ? value : null;
  },
};

/** That of the chosen sound. */
export function RoomSection() {
  const { clip } = useChosen();
  // Clips other than audio get the section only while their carve is on, so that it can still be
  // seen and turned off.
  return clip && (clip.tag === 'audio' || carveOf(clip).isOn) ? <Room bed={clip} /> : null;
}

/** For whose voice a sound, or a group of them, steps back, and how far. */
export function Room({ bed }: { bed: Bed }) {
  const film = useFilm();
  const { refused } = useChosen();
  const elements = useStudio((studio) => studio.elements);
  const [isBusy, setBusy] = useState(false);
  const choices = voiceChoices(bed, elements);
  const carve = carveOf(bed);
  // Comes after the hooks, since React needs them called in the same order at each render. A carve
  // that is on stays visible even without voices to choose from.
  if (choices.length === 0 && !carve.isOn) return null;

  // An empty source list means that every voice is heeded, not none.
  const isHeeded = ({ id }: { id: string }) => carve.sources.length === 0 || carve.sources.includes(id);
  // Not every bed has `timelineLocked`, hence the `in` test.
  const disabled = refused !== null || isBusy || ('timelineLocked' in bed && bed.timelineLocked === true);
  const nodes = readChain(bed.fxChain ?? null).nodes.filter(({ fromCarve }) => fromCarve);
  // carveSummary looks at `enabled` first. Without `isBusy` here, a carve being turned on for the
  // first time would read "off" during its analysis.
  const summary = carveSummary(nodes, { ...carve, enabled: carve.isOn || isBusy }, isBusy);

  // `heeded` replaces the earlier choice and is not added to it; an empty list is how the switch
  // turns the carve off. Only the slider passes `strength`, as a share of MOST, so half of MOST is
  // 0.5.
  async function change(heeded: typeof choices, strength?: number) {
    setBusy(true);
    const voices = heeded.flatMap((choice) => choice.clips);
    await makeRoom(film, bed, voices, strength);
    setBusy(false);
  }
  // Gives the outer bounds only: clips from 2 to 5 s and from 9 to 12 s are shown as 2 to 12,
  // without the gap.
  const span = (clips: readonly TimelineElement[]) => {
    const from = Math.min(...clips.map(({ start }) => start));
    const to = Math.max(...clips.map(({ start, duration }) => start + duration));
    return `${filmTime(from)} to ${filmTime(to)}`;
  };

  return (
    <FoldingSection
      title="Makes room for"
      summary={summary}
      accessory={
        <>
          {isBusy && (
            <span role="status" className="text-ink-3">
              {summary}
            </span>
          )}
          <Switch
            label="Makes room for voices"
            checked={carve.isOn}
            disabled={disabled}
            onTrack={() => trackPanelControl('toggle', 'carve')}
            onCommit={(on) => void change(on ? choices.filter(isHeeded) : [])}
          />
        </>
      }
    >
      {choices.map((choice) => (
        <div key={choice.id} data-carve-source={choice.id} className="flex min-h-7 items-center justify-between gap-2">
          {choices.length === 1 ? (
            <span className="truncate">{choice.label}</span>
          ) : (
            <span title={`Make room for ${choice.label}`} className="min-w-0 truncate">
              <Checkbox
                checked={carve.isOn && isHeeded(choice)}
                disabled={disabled}
                onChange={(on) => {
                  trackPanelControl('toggle', 'carve-source');
                  // With the carve off no box is ticked, so `others` is empty and a tick starts
                  // with that voice alone. With it on and no sources named, unticking B of A, B
                  // and C passes on A and C.
                  const others = choices.filter((one) => one !== choice && carve.isOn && isHeeded(one));
                  void change(on ? [...others, choice] : others);
                }}
              >
                {choice.label}
              </Checkbox>
            </span>
          )}
          <span className="figures flex-none text-ink-3">{span(choice.clips)}</span>
        </div>
      ))}
      {carve.isOn && (
        <FlatSlider
          label="How much"
          min={0}
          max={MOST}
          limits={{ min: 0, max: MOST }}
          step={0.5}
          form={decibels}
          value={carveDuckParams(carve.strength).duckDb}
          own
          disabled={disabled}
          onCommit={(less) => void change(choices.filter(isHeeded), less / MOST)}
        />
      )}
      {carve.isOn && <CarveMembers bed={bed} nodes={nodes} />}
    </FoldingSection>
  );
}
