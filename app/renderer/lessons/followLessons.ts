import { isActive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { recentsShown } from '../frame/project/recentProjects.ts';
import { queueCeremonies } from './award/ceremonyQueue.ts';
import { readLessons, useLessons } from './lessonList.ts';
import { changeLesson, lessonStateOf } from './lessonState.ts';

/** Lessons come once Home stands. A lesson whose piece an agent has built goes on by itself, wherever the person is. */
export function followLessons(): () => void {
  /** Their end is news. */
  const underWay = new Set<string>();
  let over = false;
  void recentsShown().then(() => requestIdleCallback(() => over || void readLessons(), { timeout: 5_000 }));
  const stops = [
    () => void (over = true),
    useLessons.subscribe(queueCeremonies),
    desktop.agent.onJobEvent(({ job }) => {
      if (job.kind === 'onboarding') return;
      if (isActive(job)) {
        underWay.add(job.id);
        noteWork(job, true);
      } else if (jobState(job) === 'failed') {
        // It may be taken up again.
        noteWork(job, false);
      } else if (underWay.delete(job.id)) {
        goOn(job)
          .catch((failure: unknown) => console.warn('[lessons]', failure))
          .finally(() => noteWork(job, false));
      }
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

function noteWork({ projectPath }: AgentJob, atWork: boolean) {
  const lesson = lessonStateOf(projectPath);
  if (lesson && lesson.atWork !== atWork) changeLesson(projectPath, { atWork });
}

async function goOn(job: AgentJob): Promise<void> {
  if (!(await desktop.lessons.current(job.projectPath))) return;
  const { afterLessonRun } = await import('./checks/afterLessonRun.ts');
  // Without a list of its files a run cannot tell, and may have changed some.
  await afterLessonRun(job.projectPath, jobState(job) === 'done' && job.changedFiles?.length !== 0);
}
