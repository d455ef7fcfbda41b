import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type RefObject } from 'react';

const stills = new Map<string, Promise<string | null>>();
/** The main process makes one picture at a time, and gives up an older wish for a newer one. */
let last: Promise<unknown> = Promise.resolve();

function askStill(project: Folder, step: string, at: Seconds): Promise<string | null> {
  const key = `${step}@${at}`;
  const known = stills.get(key);
  if (known) return known;
  const still = last.then(() => desktop.agent.stepStill(project, step, 'after', at)).catch(() => null);
  stills.set(key, still);
  last = still;
  void still.then((picture) => picture === null && stills.delete(key));
  return still;
}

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
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry!.isIntersecting) return;
      observer.disconnect();
      void askStill(projectPath, historyEntryId, wanted.current!).then(setStill);
    });
    observer.observe(place.current!);
    return () => observer.disconnect();
  }, [historyEntryId, isKnown, projectPath]);
  return { still, place };
}
