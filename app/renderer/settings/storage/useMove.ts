/*
 * Follows the move through the desktop bridge and hands out its status, its last error and the
 * calls to start and pause it. Progress events set the status, and a single question at mount
 * fills it in until the first event comes.
 */
import { failureText } from '@vantora/kit/failureText.ts';
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useEffectEvent, useState } from 'react';

/**
 * Phases in which nothing is being moved any more, so counts are worth reading again.
 */
const resting = new Set<MoveStatus['phase']>(['done', 'paused', 'stopped']);

/** The move of projects from earlier folders, as the main process drives it. `onRest`: it has changed what lies where. */
export function useMove(onRest: () => void) {
  const [status, setStatus] = useState<MoveStatus>();
  const [problem, setProblem] = useState<string>();
  // Calls the newest onRest without making the effect subscribe again on each render.
  const rest = useEffectEvent(onRest);

  useEffect(() => {
    let isHere = true;
    // Once an event has come, the answer to the first question is older news and must not replace
    // it.
    let isTold = false;
    const stop = desktop.projects.onMoveProgress((now) => {
      isTold = true;
      setStatus(now);
      if (resting.has(now.phase)) rest();
    });
    desktop.projects.moveStatus().then(
      (now) => isHere && !isTold && setStatus(now),
      (failure: unknown) => isHere && setProblem(failureText(failure, 'Could not read how the move stands.')),
    );
    return () => {
      // Keeps an answer that comes after unmounting from setting state.
      isHere = false;
      stop();
    };
  }, []);

  async function act(run: () => Promise<void>, fallback: string) {
    setProblem(undefined);
    // Resolves after a failure too, so a caller's then runs either way; the error is found in
    // problem.
    await run().catch((failure: unknown) => setProblem(failureText(failure, fallback)));
  }
  return {
    status,
    problem,
    start: (sources: Folder[]) => act(() => desktop.projects.moveStart(sources), 'Could not start moving. Try again.'),
    pause: () => act(() => desktop.projects.movePause(), 'Could not pause. Try again.'),
  };
}
