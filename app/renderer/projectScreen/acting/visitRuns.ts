import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Player } from '../../player/player.ts';
import { useRuns } from '../../runs/runList.ts';
import { createVisits } from './visits.ts';

/** Zibbo goes to the thing of the picture that an agent begins on, where he then stays. Returns its stop. */
export function visitRuns(player: Player): () => void {
  const visits = createVisits(player);
  const stop = useRuns.subscribe(({ runs }, { runs: before }) => {
    const begun = [...runs].filter(([key, job]) => isAtWork(job) && before.has(key) && !isAtWork(before.get(key)!));
    if (begun.length === 0) return;
    const marks = begun.map(([key]) => `[data-run-guide="${CSS.escape(key)}"]`).join();
    void visits.go(() => [...document.querySelectorAll(marks)]);
  });
  return () => {
    stop();
    visits.stop();
  };
}
