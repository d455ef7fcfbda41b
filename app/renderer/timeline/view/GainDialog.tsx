/*
 * Lets the person set the volume of the clips whose keys are in the gain dialog's store, and
 * writes it to the film as one edit. Keys in that store open the form and emptying them closes it,
 * so each way out goes through the same call. The form keeps one number per mode; on applying, the
 * chosen mode turns its number into a linear gain for each clip, and only then are all of them
 * written together. Normalizing has to wait for a loudness plan per clip, which is cancelled when
 * the form goes away.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useEffect, useRef, useState } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { requestLoudnessPlan } from '../../studio/media/loudnessPlan.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useGainDialog } from './gainDialog.ts';

/** Decibels: as quiet as can be heard, and four times as loud as recorded. */
const RANGE = { min: -60, max: 12, step: 0.5 };
/** What films on the web are heard at. */
const USUAL_LUFS = -14;

type Mode = 'set' | 'change' | 'normalize';

/**
 * The bottom of the range stands for silence: a gain of 0 has no logarithm, so it becomes -60, as
 * does anything quieter. A gain of 1 gives 0 dB, and 0.5 gives about -6.
 */
const toDecibels = (gain: number) => (gain > 0 ? Math.max(RANGE.min, 20 * Math.log10(gain)) : RANGE.min);
/**
 * The way back: -60 or less becomes a true 0 rather than 0.001, and anything above 12 dB is held
 * at a gain of about 3.98.
 */
const toGain = (decibels: number) => (decibels <= RANGE.min ? 0 : 10 ** (Math.min(RANGE.max, decibels) / 20));

/** How loud the chosen clips are: at a level, by a difference, or as loud as others. */
export function GainDialog() {
  const { keys } = useGainDialog();
  const close = () => useGainDialog.setState({ keys: [] });
  // The effect only hands back `close` as its cleanup. Leaving the timeline therefore empties the
  // stored keys, which would otherwise open the dialog again at the next mount.
  useEffect(() => close, []);
  // Clips are looked up anew from the keys, so one that has left the film drops out, and the form
  // disappears with the last of them.
  const clips = useStudio(({ elements }) => elements).filter((clip) => keys.includes(keyOf(clip)));
  return clips.length > 0 && <GainForm clips={clips} onClose={close} />;
}

function GainForm({ clips, onClose }: { clips: readonly TimelineElement[]; onClose: () => void }) {
  const { edits, id } = useFilm();
  const [mode, setMode] = useState<Mode>('set');
  // Worked out once, at mount. With several clips the first one supplies the starting level: a
  // volume of 0.5 is -6.02 dB and shows as -6; a missing volume counts as 1, so 0 dB.
  const [values, setValues] = useState<Record<Mode, number>>(() => ({
    set: Math.round(toDecibels(clips[0]!.volume ?? 1) * 10) / 10,
    change: 0,
    normalize: USUAL_LUFS,
  }));
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  const applying = useRef<HTMLButtonElement>(null);
  const over = useRef(new AbortController());
  // Each run of the effect needs its own controller, because an aborted one stays aborted and
  // would cancel every later measurement.
  useEffect(() => {
    const measuring = (over.current = new AbortController());
    return () => measuring.abort();
  }, []);
  // One clip without a project file is enough to rule out normalizing for the whole choice.
  const isMeasurable = clips.every(({ src = '' }) => pathOfFile(src));
  const what = clips.length === 1 ? `“${clips[0]!.label}”` : `${clips.length} clips`;

  async function gainOf(clip: TimelineElement): Promise<{ gain: number; isLimited: boolean }> {
    if (mode === 'set') return { gain: toGain(values.set), isLimited: false };
    // The difference is added in decibels, clip by clip, so the clips keep their relation to each
    // other until one meets an end of the range. With +6, volumes of 1 and 0.5 become about 2 and
    // 1.
    if (mode === 'change') return { gain: toGain(toDecibels(clip.volume ?? 1) + values.change), isLimited: false };
    const plan = await requestLoudnessPlan(id, clip, values.normalize, over.current.signal);
    return { gain: plan.volume, isLimited: plan.limitedBy !== null };
  }

  async function apply() {
    setBusy(true);
    setFailure(undefined);
    try {
      // Nothing is written until every gain is known, so one failed measurement leaves all clips
      // as they were. The results keep the order of the clips, which the lookup by `at` relies on.
      const planned = await Promise.all(clips.map(gainOf));
      const entries = clips.map((clip, at) => ({
        clip,
        writes: { [names.volume]: String(roundForSource(planned[at]!.gain)) },
      }));
      const saved = await edits.onSetElementsAttributeQuiet(entries, `Gain of ${what}`);
      // Without a save the form stays open with its numbers, ready for another try.
      if (saved.status !== 'saved') return setBusy(false);
      if (planned.some(({ isLimited }) => isLimited)) edits.onNotice('It is as loud as it can be without distortion.');
      onClose();
    } catch (problem) {
      // Closing the form aborts the measurement, and that is no failure to report.
      if (over.current.signal.aborted) return;
      setFailure(isRefusal(problem) ? problem.message : 'The sound could not be measured. Try again.');
      setBusy(false);
    }
  }

  const row = { mode, onMode: setMode };
  // Each mode keeps its own number, so switching between them loses nothing.
  const number = (own: Mode, label: string, unit: string, range: { min: number; max: number; step: number }) => (
    <NumberField
      label={label}
      showLabel={false}
      value={values[own]}
      unit={unit}
      {...range}
      onCommit={(value) => {
        setValues({ ...values, [own]: value });
        // Committing a number also chooses its mode, so that Apply uses the number entered last.
        setMode(own);
      }}
      className="w-24"
    />
  );
  return (
    <Dialog
      open
      onOpenChange={(open) => !open && onClose()}
      title="Audio gain"
      description={`How loud ${what} ${clips.length === 1 ? 'is' : 'are'} in the film.`}
      actions={
        <>
          <Button size="home" onClick={onClose}>
            Cancel
          </Button>
          <Button ref={applying} size="home" kind="solid" busy={isBusy} onClick={() => void apply()}>
            {isBusy && mode === 'normalize' ? 'Measuring' : 'Apply'}
          </Button>
        </>
      }
    >
      <div
        role="radiogroup"
        aria-label="Gain"
        className="mt-4 flex flex-col gap-1 text-read"
        onKeyDown={({ key, nativeEvent }) => {
          // The field gives up its number at the same press, so that is drawn first.
          if (key === 'Enter' && !nativeEvent.isComposing) requestAnimationFrame(() => applying.current?.click());
        }}
      >
        <GainModeOption {...row} own="set" label="Set it to">
          {number('set', 'Gain', ' dB', RANGE)}
        </GainModeOption>
        <GainModeOption {...row} own="change" label="Change it by">
          {number('change', 'Difference', ' dB', { min: -60, max: 60, step: 0.5 })}
        </GainModeOption>
        <GainModeOption
          {...row}
          own="normalize"
          label="Make it as loud as"
          why={isMeasurable ? undefined : 'Only project media can be normalized'}
        >
          {number('normalize', 'Loudness', ' LUFS', { min: -40, max: -5, step: 0.5 })}
        </GainModeOption>
      </div>
      {failure && (
        <p role="alert" className="mt-3 text-read text-failed">
          {failure}
        </p>
      )}
    </Dialog>
  );
}

interface GainModeOptionProps {
  own: Mode;
  mode: Mode;
  onMode: (mode: Mode) => void;
  label: string;
  /** Why it cannot be chosen. */
  why?: string | undefined;
  children: React.ReactNode;
}

/**
 * A reason in `why` makes the whole row inert, not just the radio button: otherwise a number
 * committed in its field would still choose the mode.
 */
function GainModeOption({ children, label, mode, onMode, own, why }: GainModeOptionProps) {
  return (
    <div inert={why !== undefined} title={why} className="flex h-control items-center gap-2.5 inert:opacity-40">
      <label className="flex flex-1 items-center gap-2.5">
        <input
          type="radio"
          name="audio-gain-mode"
          checked={mode === own}
          disabled={why !== undefined}
          onChange={() => onMode(own)}
          className="accent-(--ink)"
        />
        {label}
      </label>
      {children}
    </div>
  );
}
