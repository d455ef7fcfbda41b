import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';

interface OpeningCoverProps {
  name: string;
  /** 0 to 1. */
  fraction: number;
  'data-opening-screen'?: boolean;
}

/** Over the whole window, while what the person has asked for is on its way. */
export function OpeningCover({ fraction, name, ...marks }: OpeningCoverProps) {
  const label = `Opening ${name}`.trim();
  return (
    <div
      {...marks}
      role="status"
      aria-label={label}
      className="fixed inset-0 z-50 flex flex-col items-center justify-center gap-4 bg-ground text-ink select-none"
    >
      <span className="max-w-[60vw] truncate text-title font-bold">{name}</span>
      <ProgressBar label={label} fraction={fraction} className="w-55" />
    </div>
  );
}
