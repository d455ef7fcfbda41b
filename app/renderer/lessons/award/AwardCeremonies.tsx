/*
 * Shows the first ceremony in the queue as a dialog, once no project is working and no other
 * dialog is open. `onScreen` remembers which stage has been let in, so those conditions count only
 * for the start. When the dialog is done, `end` takes the ceremony out of the queue, which brings
 * up the next.
 */
import { dialogOpen } from '@vantora/kit/surfaces/openSurfaces.ts';
import { watchDialogs } from '@vantora/kit/surfaces/watchDialogs.ts';
import { useState, useSyncExternalStore } from 'react';
import { appearanceStore } from '../../frame/appearance/appearanceStore.ts';
import { useWorkingProjects } from '../../runs/projectRuns.ts';
import { readLessons, useLessons } from '../lessonList.ts';
import { startLesson } from '../startLesson.ts';
import { tellLesson } from '../tellLesson.ts';
import { AwardCeremony } from './AwardCeremony.tsx';
import { useCeremonies, type Ceremony } from './ceremonyQueue.ts';

/** One award after another. None begins while an agent works or another dialog is open. */
export function AwardCeremonies() {
  const ceremony = useCeremonies(({ queue }) => queue[0]);
  const path = useLessons((lessons) => lessons.path);
  const isWorking = useWorkingProjects().length > 0;
  const isTaken = useSyncExternalStore(watchDialogs, dialogOpen);
  const [onScreen, setOnScreen] = useState<number>();
  const stage = path?.stages.find(({ n }) => n === ceremony?.stage);
  // Its own dialog, and a run that begins meanwhile, do not take it away again.
  if (stage && onScreen !== stage.n && !isWorking && !isTaken) setOnScreen(stage.n);
  if (!ceremony || !path || !stage || onScreen !== stage.n) return null;

  async function end({ skin, stage: n }: Ceremony, { goOn, wear }: { wear: boolean; goOn: boolean }) {
    const next = path!.next;
    tellLesson('award', { stage: n, action: goOn ? 'continued' : 'dismissed' });
    if (wear && skin) {
      const looks = appearanceStore.read();
      appearanceStore.write({ ...looks, agent: { ...looks.agent, skin, picked: true } });
    }
    // Comes before the awaits, so the dialog goes without waiting for them.
    useCeremonies.setState(({ queue }) => ({ queue: queue.filter((one) => one.stage !== n) }));
    const warn = (failure: unknown) => console.warn('[award]', failure);
    // A failure here is only logged, so the lessons are still read again and the next one can
    // start.
    await desktop.lessons.celebrate(n).catch(warn);
    await readLessons();
    if (goOn && next) await startLesson(next.resumeId).catch(warn);
  }
  return (
    <AwardCeremony
      key={ceremony.stage}
      ceremony={ceremony}
      stage={stage}
      path={path}
      onShown={() => tellLesson('award', { stage: ceremony.stage, action: 'shown' })}
      onDone={(way) => void end(ceremony, way)}
    />
  );
}
