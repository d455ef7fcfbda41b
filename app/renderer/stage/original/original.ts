/*
 * Finds the video a film follows and offers it to the stage, with a switch for showing it. The
 * path comes from the film's reference state, a look through the project's media confirms that the
 * file is still there, and only then is an address made for it. Whether it is shown is kept in
 * that same reference state, so the switch writes there and the hook reads it back.
 */
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { referenceOf } from '../../composer/references/referenceState.ts';
import { useProject } from '../../frame/project/projectSession.ts';
import { listProjectMedia } from '../../media/projectMedia.ts';
import { useRuns } from '../../runs/runList.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';

/** The video that the open film follows. Null: it follows none, or that one is no longer among its files. */
export function useOriginal() {
  const { id, path } = useFilm();
  const project = useProject();
  const state = useStore(referenceOf(path));
  // Path and creation time must both match: reference state kept under the same path for a project
  // made at another time does not count.
  const isOwn = project?.path === path && state.createdAt === project.createdAt;
  const video = isOwn && state.started ? state.video?.path : undefined;
  const isThere = useIsThere(id, path, video);
  const address = useFileAddress(id);
  const isBuilding = useRuns(({ runs }) => [...runs.values()].some((run) => run.id === state.runId && isAtWork(run)));
  const src = video && isThere ? address(video) : undefined;
  if (!src) return null;
  return {
    src,
    /** It then lies over the film, which is too unfinished to stand beside it. */
    isBuilding,
    isShown: state.originalShown === true,
    toggle: () => referenceOf(path).setState({ originalShown: !state.originalShown }),
  };
}

function useIsThere(projectId: string, project: string, video: string | undefined): boolean {
  const [found, setFound] = useState<string>();
  useEffect(() => {
    if (!video) return;
    let latest = 0;
    const look = () => {
      const own = ++latest;
      listProjectMedia(projectId).then(
        (files) => {
          const isListed = files.some(({ kind, missing, path }) => path === video && kind === 'video' && !missing);
          // Looks can overlap and answer out of order. If look 1 answers after look 2 has begun, 1
          // is no longer the latest and its answer is dropped.
          if (own === latest) setFound(isListed ? video : undefined);
        },
        (failure: unknown) => {
          console.warn('[original]', failure);
          if (own === latest) setFound(undefined);
        },
      );
    };
    look();
    const stop = desktop.watcher.onChange(({ projectPath }) => projectPath === project && look());
    return () => {
      // Looks are numbered from 1, so none matches -1 and a late answer sets nothing after the
      // cleanup.
      latest = -1;
      stop();
    };
  }, [project, projectId, video]);
  // Until the new look answers, `found` may still hold the video before this one; comparing the
  // paths makes that a no.
  return video !== undefined && found === video;
}
