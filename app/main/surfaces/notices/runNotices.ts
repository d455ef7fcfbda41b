import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { endOf, questionOf } from './runWords.ts';

export type NoticeKind =
  | 'run_ready'
  | 'run_question'
  | 'run_needs_you'
  | 'run_problem'
  | 'export_ready'
  | 'export_failed';

export interface ProjectNotice {
  kind: NoticeKind;
  project: Folder;
  body: string;
  /** The film that a click shows in its folder. */
  file?: string;
}

export interface RunNoticesParts {
  /** The project that the person has before them, if any. */
  lookedAt: () => Promise<Folder | undefined>;
  isAsleep: (project: Folder) => Promise<boolean>;
  show: (notice: ProjectNotice) => void;
  /** What is unseen has changed. */
  changed: () => void;
}

/**
 * Tells about each end and each question once, to a person who is not looking, and keeps what they have not seen.
 * It is forgotten with the app: what ended while it was closed is no news.
 */
export function createRunNotices({ lookedAt, isAsleep, show, changed }: RunNoticesParts) {
  const unseen = new Map<Folder, Set<string>>();
  const live = new Set<string>();
  const told = new Set<string>();

  async function tell(id: string, notice: ProjectNotice) {
    if (told.has(id)) return;
    told.add(id);
    if ((await lookedAt()) === notice.project) return;
    unseen.set(notice.project, (unseen.get(notice.project) ?? new Set()).add(id));
    changed();
    const waits = notice.kind === 'run_needs_you' || notice.kind === 'run_question';
    if (!(waits && (await isAsleep(notice.project)))) show(notice);
  }

  function drop(project: Folder, isGone: (id: string) => boolean) {
    const ids = unseen.get(project);
    const gone = [...(ids ?? [])].filter(isGone);
    for (const id of gone) ids!.delete(id);
    if (ids?.size === 0) unseen.delete(project);
    if (gone.length) changed();
  }

  return {
    async job(job: AgentJob): Promise<void> {
      const { id, kind, projectPath: project, question } = job;
      if (kind !== 'run') return;
      const asks = jobState(job) === 'asking';
      const asked = `${id}?${question?.id ?? job.permission?.tool}`;
      drop(project, (one) => one.startsWith(`${id}?`) && !(asks && one === asked));
      if (isLive(job)) {
        live.add(id);
        if (asks) await tell(asked, { kind: 'run_question', project, body: questionOf(job) });
      } else if (live.delete(id) && job.status !== 'cancelled') await tell(id, { ...endOf(job), project });
    },
    exportEnded: (id: string, notice: ProjectNotice) => tell(id, notice),
    /** The person looks at the project. */
    seen: (project: Folder) => drop(project, () => true),
    /** Without a new place it is gone. */
    moved(from: Folder, to?: Folder) {
      const ids = unseen.get(from);
      if (!ids || from === to) return;
      unseen.delete(from);
      if (to) unseen.set(to, ids);
      changed();
    },
    has: (project: Folder) => unseen.has(project),
    count: () => [...unseen.values()].reduce((sum, ids) => sum + ids.size, 0),
  };
}

export type RunNotices = ReturnType<typeof createRunNotices>;
