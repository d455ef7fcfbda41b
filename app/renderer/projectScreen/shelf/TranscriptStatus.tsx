import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { TranscriptWait } from './transcriptWaits.ts';

interface TranscriptStatusProps {
  wait: TranscriptWait;
  /** On a picture there is room for a word alone. */
  short?: boolean;
}

/** Stands with a recording until its words are there. */
export function TranscriptStatus({ short, wait: { at, brief, title, words } }: TranscriptStatusProps) {
  return (
    <span
      data-tile-transcript={at}
      data-chrome={short ? 'night' : undefined}
      title={title ?? (short ? words : undefined)}
      className="flex items-center gap-1.5 overflow-hidden leading-[13px] whitespace-nowrap"
    >
      {at === 'running' && <LiveDiamond />}
      <span className="figures truncate">{short ? brief : words}</span>
    </span>
  );
}
