import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { LiveDiamond } from './LiveDiamond.tsx';

const tones = {
  quiet: 'bg-chosen text-ink-2',
  live: 'bg-accent-soft text-accent-ink',
  waiting: 'bg-waiting-soft text-waiting',
  failed: 'bg-failed-soft text-failed',
  /** Lies on a picture. */
  picture: 'figures bg-scrim-film text-film',
  /** Lies on a picture and can be pressed. */
  onPicture: 'bg-film text-on-film',
};

interface BadgeProps {
  tone?: keyof typeof tones | undefined;
  className?: string | undefined;
  children: ReactNode;
}

/** A word or a length. Colour only when it asks for something. */
export function Badge({ tone = 'quiet', className, children }: BadgeProps) {
  return (
    <span
      className={classNames(
        'inline-flex h-[18px] flex-none items-center gap-[5px] rounded-[5px] px-1.5 text-micro font-[520] whitespace-nowrap',
        tones[tone],
        className,
      )}
    >
      {tone === 'live' && <LiveDiamond beats={false} />}
      {children}
    </span>
  );
}
