import type { Point } from '@vantora/studio-contracts/units.ts';

/** He comes from where the screen says that an agent is at work. */
export function homeOfGuide(): Point {
  const home = document.querySelector('[data-run-chip]') ?? document.querySelector('[data-stage]');
  const { bottom, left } = home?.getBoundingClientRect() ?? { left: 0, bottom: 0 };
  return { x: left + 14, y: bottom - 8 };
}
