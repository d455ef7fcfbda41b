import { classNames } from '../classNames.ts';

interface ProgressCircleProps {
  /** Pixels across. */
  size: number;
  /** 0 to 1; without it a quarter turns. */
  fraction?: number | undefined;
  thickness?: number | undefined;
  /** In the colour of the words around it, for a strong button. */
  plain?: boolean | undefined;
}

/** A thin ring of any size. */
export function ProgressCircle({ size, fraction, plain, thickness = 1.5 }: ProgressCircleProps) {
  const inner = size / 2 - thickness;
  const mask = `radial-gradient(circle, transparent ${inner - 0.5}px, #000 ${inner + 0.5}px)`;
  const filled = Math.min(1, Math.max(0, fraction ?? 0.25));
  const [full, rest] = plain
    ? ['currentColor', 'color-mix(in srgb, currentColor 30%, transparent)']
    : ['var(--accent)', 'var(--line-strong)'];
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
        background: `conic-gradient(${full} ${filled}turn, ${rest} 0)`,
        mask,
      }}
    />
  );
}
