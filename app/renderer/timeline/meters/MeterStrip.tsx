/*
 * Shows a level meter and a fader for each group of sounds, and the same for the whole film.
 * Groups come from the clips in the studio store, while the measured levels bypass React: a loop
 * finds the bars by their data-meter attribute and writes CSS variables on them. Faders report
 * previews and commits apart, and for groups these go to two different edits. Only the clip light
 * passes from the loop into React state.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { useEffect, useMemo, useRef, useState, type ReactNode, type RefObject } from 'react';
import { useFilm, useFilmState, usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { audioGroupsOf, CEILING_DB, decibelsOf, heightOf, meterAtRest, stepMeter, type Meter } from './meterLevel.ts';

/** In `data-meter` of the whole film's meter; no group has an empty name. */
const MASTER = '';
/** Where green turns amber, and amber red. */
const MARKS_DB = [-18, -6];

/** How loud each group of sounds and the whole film are while it plays, each with its fader. */
export function MeterStrip() {
  const { edits, player } = useFilm();
  const strip = useRef<HTMLDivElement>(null);
  const elements = useStudio((studio) => studio.elements);
  const groups = useMemo(() => audioGroupsOf(elements), [elements]);
  const volume = usePlayer((state) => state.volume);
  // Closes the group faders only; the master fader sets the player's volume and stays usable.
  const refused = useFilmState(({ locks }) => locks.refused !== null);
  // The loop only ever turns this on, so the light stays until it is clicked.
  const [lit, setLit] = useState(false);
  useMeasuring(strip, setLit);
  return (
    <div
      ref={strip}
      role="group"
      aria-label="Levels"
      className="flex max-w-[40%] flex-none gap-3 overflow-x-auto pb-2 pl-3"
    >
      {groups.map(({ id, label, volume: gain }) => (
        <Channel
          key={id}
          id={id}
          label={label}
          volume={gain}
          most={200}
          disabled={refused}
          onPreview={(next) => edits.onSetAudioGroupAttributeLive(id, names.volume, String(next))}
          onCommit={(next) =>
            void edits.onSetAudioGroupAttributeQuiet(id, names.volume, String(next), `Volume of ${label}`)
          }
        />
      ))}
      <Channel
        id={MASTER}
        label="Master"
        volume={volume}
        most={100}
        onPreview={player.setVolume}
        onCommit={player.setVolume}
      >
        <button
          type="button"
          data-lit={lit}
          title="Lights when the preview reaches −1 dBFS, the export ceiling. Click to reset."
          onClick={() => setLit(false)}
          className="rounded-clip px-1 text-micro font-strong text-ink-3 transition-colors hover:bg-hover data-[lit=true]:bg-failed-soft data-[lit=true]:text-failed"
        >
          CLIP
        </button>
      </Channel>
    </div>
  );
}

interface ChannelProps {
  id: string;
  label: string;
  /** 1 leaves the sound as it is. */
  volume: number;
  /** Per cent. */
  most: number;
  disabled?: boolean;
  onPreview: (volume: number) => void;
  onCommit: (volume: number) => void;
  children?: ReactNode;
}

/**
 * The colours are fixed areas, and the stage coloured layer hides what lies above the level, so a
 * rising level uncovers green, then amber, then red. The fader counts in per cent and the
 * callbacks in gain: 150 on the slider is reported as 1.5.
 */
function Channel({ id, label, volume, most, disabled, onPreview, onCommit, children }: ChannelProps) {
  // With a floor of −60 dB, −18 lands at 70% of the height and −6 at 90%.
  const [amber, red] = MARKS_DB.map((mark) => `${heightOf(mark) * 100}%`);
  return (
    <div className="flex w-13 flex-none flex-col items-center gap-1">
      <div className="grid h-5 place-items-center">{children}</div>
      <div className="flex min-h-0 flex-1 gap-1.5">
        <div
          aria-hidden
          data-meter={id}
          className="relative w-[18px] overflow-hidden rounded-clip bg-accent [--level:0%] [--peak:0%]"
        >
          <i className="absolute inset-x-0 top-0 bg-waiting" style={{ bottom: amber }} />
          <i className="absolute inset-x-0 top-0 bg-failed" style={{ bottom: red }} />
          <i className="absolute inset-x-0 top-0 bottom-(--level) bg-stage" />
          <i className="absolute inset-x-0 bottom-(--peak) -mb-px h-px bg-film" />
        </div>
        <Slider
          upright
          label={`Volume of ${label}`}
          value={Math.round(volume * 100)}
          valueText={(level) => `${level}%`}
          min={0}
          max={most}
          disabled={disabled}
          onPreview={(level) => onPreview(level / 100)}
          onCommit={(level) => onCommit(level / 100)}
        />
      </div>
      <span title={label} className="max-w-full truncate text-micro text-ink-2">
        {label}
      </span>
    </div>
  );
}

/** Asks the film for its levels with each frame and draws them past React, until all meters have come to rest. */
function useMeasuring(strip: RefObject<HTMLElement | null>, light: (lit: true) => void) {
  const { player } = useFilm();
  useEffect(() => {
    // Keyed by the bar's element, so a bar that is new to the strip starts at rest and a removed
    // one can be collected with its meter.
    const meters = new WeakMap<Element, Meter>();
    // Keeps a second loop from starting while the first still runs or lets its meters fall.
    let isRunning = false;
    let isOver = false;

    async function measure() {
      isRunning = true;
      for (let before = performance.now(), moves = true; moves;) {
        const { playing } = player.store.getState();
        // Without levels each meter hears a gain of 0, which decibelsOf holds at −60 dB, and so it
        // sinks to rest.
        const levels = playing ? await player.link()?.request('levels') : null;
        await new Promise(requestAnimationFrame);
        // The effect may have been cleaned up during the waits above, and then the strip's element
        // may be gone.
        if (isOver) return;
        // The time covers the request as well as the frame, so meters fall equally fast however
        // long an answer takes: 50 ms at 24 dB a second is 1.2 dB.
        const seconds = (performance.now() - before) / 1000;
        before = performance.now();
        moves = player.store.getState().playing;
        // A master gain of 0.9 is about −0.9 dB and lights it; 0.89 is just under −1 and doesn't.
        if (decibelsOf(levels?.master ?? 0) >= CEILING_DB) light(true);
        for (const bar of strip.current!.querySelectorAll<HTMLElement>('[data-meter]')) {
          const id = bar.dataset.meter!;
          // The Map holds only the entries sent, so a group called "constructor" can't pick up an
          // inherited property.
          const heard = id === MASTER ? levels?.master : new Map(Object.entries(levels?.groups ?? {})).get(id);
          const meter = stepMeter(meters.get(bar) ?? meterAtRest, decibelsOf(heard ?? 0), seconds);
          meters.set(bar, meter);
          bar.style.setProperty('--level', `${heightOf(meter.levelDb) * 100}%`);
          bar.style.setProperty('--peak', `${heightOf(meter.peakDb) * 100}%`);
          // After a pause the loop goes on until the last peak has reached the floor, since a peak
          // falls later than its level.
          moves ||= meter.peakDb > meterAtRest.peakDb;
        }
      }
      isRunning = false;
    }

    void measure();
    // Resumes the loop when playing starts after the meters came to rest.
    const stop = player.store.subscribe(({ playing }) => playing && !isRunning && void measure());
    return () => {
      isOver = true;
      stop();
    };
  }, [player, strip, light]);
}
