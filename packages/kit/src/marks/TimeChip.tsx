import { Icon } from '../icons/Icon.tsx';
import { filmTime } from './filmTime.ts';

interface TimeChipProps {
  /** On the film's clock. */
  seconds: number;
  /** Makes it a stretch. */
  until?: number | undefined;
  /** After the point. */
  digits?: number | undefined;
  /** Its name, where "Go to" would not say what it does. */
  label?: string | undefined;
  /** The film was last taken to this one of several. */
  current?: boolean | undefined;
  /** Takes the film there. */
  onSeek: (seconds: number) => void;
}

/** A moment of the film among words; pressing it goes there. */
export function TimeChip({ current, digits, label, onSeek, seconds, until }: TimeChipProps) {
  const time = filmTime(seconds, digits);
  return (
    <button
      type="button"
      aria-label={label ?? `Go to ${time}`}
      aria-current={current || undefined}
      onClick={() => onSeek(seconds)}
      className="figures inline-flex items-center gap-[3px] rounded-[5px] bg-accent-soft px-[5px] text-tool leading-[17px] font-strong text-accent-ink transition-colors hover:text-ink aria-[current]:inset-ring aria-[current]:inset-ring-accent-line"
    >
      <Icon name="play" size={9} />
      {until === undefined ? time : `${time} to ${filmTime(until, digits)}`}
    </button>
  );
}
