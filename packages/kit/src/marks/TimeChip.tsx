import { Icon } from '../icons/Icon.tsx';
import { filmTime } from './filmTime.ts';

interface TimeChipProps {
  /** On the film's clock. */
  seconds: number;
  /** Takes the film there. */
  onSeek: (seconds: number) => void;
}

/** A moment of the film among words; pressing it goes there. */
export function TimeChip({ seconds, onSeek }: TimeChipProps) {
  const time = filmTime(seconds);
  return (
    <button
      type="button"
      aria-label={`Go to ${time}`}
      onClick={() => onSeek(seconds)}
      className="figures inline-flex items-center gap-[3px] rounded-[5px] bg-accent-soft px-[5px] text-tool leading-[17px] font-strong text-accent-ink transition-colors hover:text-ink"
    >
      <Icon name="play" size={9} />
      {time}
    </button>
  );
}
