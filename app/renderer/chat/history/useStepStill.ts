import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type RefObject } from 'react';
import { askStill } from './stepStills.ts';

/** A picture of the film as the run left it, once `place` comes into view; none without a time. */
export function useStepStill(
  { historyEntryId, projectPath }: AgentJob,
  at: Seconds | undefined,
): { still: string | null; place: RefObject<HTMLDivElement | null> } {
  const place = useRef<HTMLDivElement>(null);
  const [still, setStill] = useState<string | null>(null);
  const isKnown = at !== undefined && historyEntryId !== undefined;
  // Where the clip lay when first seen: later edits do not change what the run made.
  const wanted = useRef(at);
  wanted.current ??= at;

  useEffect(() => {
    if (!isKnown) return;
    const observer = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
      observer.disconnect();
      void askStill(projectPath, historyEntryId, 'after', wanted.current!).then(setStill);
    });
    observer.observe(place.current!);
    return () => observer.disconnect();
  }, [historyEntryId, isKnown, projectPath]);
  return { still, place };
}
