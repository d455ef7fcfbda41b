import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { ProgressBar } from './ProgressBar.tsx';
import { Zibbo } from './Zibbo.tsx';

interface LoaderProps {
  title: string;
  detail?: ReactNode;
  /** A line from a program, in its own face. */
  mono?: string | undefined;
  /** Pixels across the mark. */
  size?: number | undefined;
  /** 0 to 1. */
  progress?: number | undefined;
}

/** The view of something that is still loading, in the middle of its room. */
export function Loader({ title, detail, mono, size = 64, progress }: LoaderProps) {
  const frame = Math.round(size * 1.16);
  const known = typeof progress === 'number' && Number.isFinite(progress);
  return (
    <div
      role="status"
      draggable={false}
      className="vna-loader flex animate-late flex-col items-center justify-center gap-2 p-6 text-center text-read select-none"
    >
      <span
        className={classNames('vna-loader-mark grid place-items-center', !known && 'motion-safe:animate-beat')}
        style={{ width: frame, height: frame }}
      >
        <Zibbo size={size} />
      </span>
      <p className="vna-loader-title cut-wide text-title">{title}</p>
      {detail && <p className="vna-loader-detail text-ink-2">{detail}</p>}
      {known && <ProgressBar label={title} fraction={progress} className="vna-loader-bar mt-1 w-40" />}
      {mono && <p className="vna-loader-mono max-w-full truncate font-mono text-micro text-ink-3">{mono}</p>}
    </div>
  );
}
