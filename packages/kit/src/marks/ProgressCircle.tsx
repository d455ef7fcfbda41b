import { classNames } from '../classNames.ts';

interface ProgressCircleProps {
  /** Pixels across. */
  size: number;
  /** 0 to 1; without it a quarter turns. */
  fraction?: number | undefined;
  thickness?: number | undefined;
}

/** A thin ring of any size. */
export function ProgressCircle({ size, fraction, thickness = 1.5 }: ProgressCircleProps) {
  const inner = size / 2 - thickness;
  const mask = `radial-gradient(circle, transparent ${inner - 0.5}px, #000 ${inner + 0.5}px)`;
  const filled = Math.min(1, Math.max(0, fraction ?? 0.25));
  return (
    <span
      aria-hidden
      className={classNames(
        'inline-block flex-none rounded-full',
        fraction === undefined && 'animate-turn motion-reduce:[animation-duration:2.4s]',
      )}
      style={{
        width: size,
        height: size,
        background: `conic-gradient(var(--accent) ${filled}turn, var(--line-strong) 0)`,
        mask,
      }}
    />
  );
}
