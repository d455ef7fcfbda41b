import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import type { Click } from './readScreenStudioProject.ts';

/** Clicks that come sooner after each other are one visit to a place. */
const gapMs = 2000;
/** Viewers are there before the click, and stay until the screen has answered. */
const leadMs = 600;
const tailMs = 1200;

/** A stretch that is worth a closer look. The place is a share of the recorded picture, 0 to 1. */
export interface ClickMoment {
  startS: Seconds;
  endS: Seconds;
  x: number;
  y: number;
  clicks: number;
}

export function clickMoments(clicks: readonly Click[], { width, height }: Size, durationMs: number): ClickMoment[] {
  const visits: Click[][] = [];
  for (const click of clicks.toSorted((a, b) => a.atMs - b.atMs)) {
    const visit = visits.at(-1);
    if (visit && click.atMs - visit.at(-1)!.atMs <= gapMs) visit.push(click);
    else visits.push([click]);
  }
  return visits.map((visit) => {
    const share = (of: (click: Click) => number, whole: number) =>
      whole > 0
        ? Math.min(1, Math.max(0, visit.reduce((sum, click) => sum + of(click), 0) / visit.length / whole))
        : 0.5;
    return {
      startS: round(Math.max(0, visit[0]!.atMs - leadMs) / 1000),
      endS: round(Math.min(durationMs, visit.at(-1)!.atMs + tailMs) / 1000),
      x: round(share(({ x }) => x, width)),
      y: round(share(({ y }) => y, height)),
      clicks: visit.length,
    };
  });
}

const round = (value: number) => Math.round(value * 1000) / 1000;
