import type { GraphicsBuild, GraphicsView } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useState } from 'react';
import { useRuns } from '../../runs/runList.ts';
import { isAboutGraphics, isSuggesting } from './graphicsAsks.ts';

interface Working {
  since: Epoch;
  jobId?: string;
}

const working = (job: AgentJob | undefined, mark: Epoch | undefined): Working | undefined =>
  job ? { since: job.startedAt, jobId: job.id } : mark === undefined ? undefined : { since: mark };

/** The graphics of a cut, and whoever works on them. */
export function useGraphics(project: Folder) {
  const [view, setView] = useState<GraphicsView>();
  const [build, setBuild] = useState<GraphicsBuild | null>(null);
  /** Asked for, and no job of the agent's yet. */
  const [mark, setMark] = useState<{ suggest?: Epoch; run?: Epoch }>({});
  const runs = useRuns((list) => list.runs);
  const own = [...runs.values()].filter((job) => job.projectPath === project && isAboutGraphics(job));
  const live = own.filter(isLive);
  const ended = own.length - live.length;
  const last = own.toSorted((one, other) => one.startedAt - other.startedAt).at(-1);

  const read = useCallback(
    () =>
      desktop.podcast.graphics(project).then(setView, (failure: unknown) => {
        console.warn('[podcast] graphics not read:', failure);
      }),
    [project],
  );
  // What an agent was asked for is in the list when it has ended.
  useEffect(() => void read(), [read, ended]);
  useEffect(
    () =>
      desktop.podcast.onGraphicsBuild(({ progress, projectPath }) => {
        if (projectPath !== project) return;
        setBuild(progress);
        if (progress === null) void read();
      }),
    [project, read],
  );

  const suggesting = working(live.find(isSuggesting), mark.suggest);
  return {
    view,
    build,
    read,
    suggesting,
    working: working(live[0], mark.run ?? mark.suggest),
    /** The last request came to nothing. */
    failed: live.length === 0 && last && jobState(last) === 'failed' ? last : undefined,
    /** Answers whether it is on its way to the agent. */
    async ask(what: 'suggest' | 'run', send: () => Promise<boolean>): Promise<boolean> {
      setMark({ [what]: Date.now() });
      try {
        return await send();
      } finally {
        setMark({});
      }
    },
  };
}
