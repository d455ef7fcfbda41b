import type { ReactNode } from 'react';
import { Count } from '../marks/Count.tsx';
import { Thumb } from './Thumb.tsx';

interface ChangeRowProps {
  /** An address, or a drawing of the same size. */
  picture?: ReactNode;
  title: string;
  /** What is different now. */
  detail: ReactNode;
  time?: string | undefined;
  onPress?: (() => void) | undefined;
}

/** Something that a run changed, first with its picture; pressing it shows the place. */
export function ChangeRow({ picture, title, detail, time, onPress }: ChangeRowProps) {
  const isAddress = typeof picture === 'string';
  return (
    <button
      type="button"
      disabled={!onPress}
      onClick={onPress}
      className="-mx-1.5 flex min-h-[42px] w-[calc(100%+12px)] items-center gap-2.5 rounded-[7px] px-1.5 text-left text-read -outline-offset-2! transition-colors enabled:hover:bg-hover"
    >
      {isAddress || !picture ? <Thumb src={isAddress ? picture : null} size="change" /> : picture}
      <span className="min-w-0 flex-1">
        <span className="block truncate font-strong">{title}</span>
        <span className="block truncate text-tool text-ink-3">{detail}</span>
      </span>
      {time && <Count>{time}</Count>}
    </button>
  );
}
