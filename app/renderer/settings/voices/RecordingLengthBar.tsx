/*
 * Draws how long a recording has run as a bar measured against mostSeconds, with the same reading
 * in words below it and for screen readers. When a voice is to be made, the bar also gets its
 * marks and a hint about what is still lacking; otherwise only the end mark is drawn.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { enoughSeconds, mostSeconds } from './useVoiceSample.ts';

const goodSeconds = 90;
const marks = [
  { at: enoughSeconds, label: 'enough' },
  { at: goodSeconds, label: 'good' },
  { at: mostSeconds, label: '' },
];

/**
 * Takes whole seconds: 12 gives "18 s more to go", 30 is already enough, and 90 is good.
 */
function hint(seconds: number): string {
  if (seconds < enoughSeconds) return `${enoughSeconds - seconds} s more to go`;
  return seconds < goodSeconds ? 'enough, and more makes it better' : 'good';
}

/** `isVoice`: a voice is made of it, for which there can be too little. */
export function RecordingLengthBar({ isVoice, seconds }: { seconds: number; isVoice: boolean }) {
  // A place on the bar in percent, so 90 of 180 seconds stands at 50%. Seconds beyond mostSeconds
  // would run past the end, which is why useVoiceSample caps what it reports.
  const along = (at: number) => `${(at / mostSeconds) * 100}%`;
  const whole = Math.floor(seconds);
  const words = `${filmTime(whole, 0)} recorded${isVoice ? `, ${hint(whole)}` : ''}`;
  return (
    <div className="min-w-0 flex-1">
      <div
        role="progressbar"
        aria-label="Recording length"
        aria-valuemin={0}
        aria-valuemax={mostSeconds}
        aria-valuenow={whole}
        aria-valuetext={words}
        className="relative mb-5 h-1 rounded-[2px] bg-line-strong"
      >
        <i className="block h-full rounded-[2px] bg-running" style={{ width: along(seconds) }} />
        {(isVoice ? marks : marks.slice(-1)).map(({ at, label }) => (
          <span
            key={at}
            aria-hidden
            className={`figures absolute top-[7px] text-micro whitespace-nowrap text-ink-3 ${at === mostSeconds ? '-translate-x-full' : '-translate-x-1/2'}`}
            style={{ left: along(at) }}
          >
            {filmTime(at, 0)} {label}
          </span>
        ))}
      </div>
      <p className="figures text-read text-ink-2">{words}</p>
    </div>
  );
}
