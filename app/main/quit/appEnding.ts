export interface EndingParts {
  /** The quit has begun, or the app is hidden for it. */
  isQuitting: () => boolean;
  /** Something outside ends the app's processes. Told once. */
  onOutsideStop: () => void;
}

const settleMs = 2000;
const burstMs = 1000;

/**
 * Tells a helper process that failed from one that went with the app. A system that shuts down kills them all, the app
 * last, so a kill counts only when the app still runs a moment later.
 */
export function createAppEnding({ isQuitting, onOutsideStop }: EndingParts) {
  let isSystemEnding = false;
  let kills: number[] = [];
  const isEnding = () => isSystemEnding || isQuitting();

  return {
    isEnding,
    systemEnds(): void {
      if (!isSystemEnding) onOutsideStop();
      isSystemEnding = true;
    },
    /** `report` is told how many were killed together with it; 0 for any other end. */
    asFailure(reason: string, report: (killedTogether: number) => void): void {
      if (reason !== 'killed') return report(0);
      const at = Date.now();
      kills = [...kills.filter((other) => at - other < settleMs + burstMs), at];
      const look = () => isEnding() || report(kills.filter((other) => Math.abs(other - at) <= burstMs).length);
      setTimeout(look, settleMs).unref();
    },
  };
}
