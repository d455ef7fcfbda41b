import type { OnboardingStatus } from '@vantora/studio-contracts/onboarding/onboardingStatus.ts';
import type { Span } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** `handback`: the film is finished and is being shown to the person, who has not touched it yet. */
type BuildPhase = 'idle' | 'building' | 'handback';

/** The first video, while it is the open project. */
export const useFirstVideo = create<{ status: OnboardingStatus | null; phase: BuildPhase }>(() => ({
  status: null,
  phase: 'idle',
}));

/** Seconds of a film that has not said how long it is. */
export const USUAL_LENGTH = 30.5;

export function buildProgress(status: OnboardingStatus) {
  const { sections = [], mountedNames = [], duration = USUAL_LENGTH, total = sections.length, state, current } = status;
  const isDone = (name: string) => state === 'done' || mountedNames.includes(name);
  return {
    done: state === 'done' ? total : mountedNames.length,
    total,
    narration: current ? `Making “${current}”` : 'Laying out the film',
    /** Shares of the film's length. */
    bars: sections.map(({ name, duration: length }) => ({ name, share: length / duration, isDone: isDone(name) })),
  };
}

/** What is played when the film is handed back: its first two scenes. */
export function handbackStretch({ sections = [] }: OnboardingStatus, duration: number): Span | null {
  const [first, second = first] = sections;
  return first && duration > 0
    ? { start: first.start, end: Math.min(duration, second!.start + second!.duration) }
    : null;
}
