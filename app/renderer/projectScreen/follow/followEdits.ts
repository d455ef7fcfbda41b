import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useFollowedRun } from '../../runs/followedRun.ts';
import { useRuns } from '../../runs/runList.ts';
import { commentDraftOf } from '../../composer/comments/commentDraft.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useFirstVideo } from '../../studio/buildState.ts';
import { changedMoment } from './changedMoment.ts';
import { diffClips } from '../../studio/clipDifferences.ts';
import { momentOfTarget } from './momentOfTarget.ts';

/** So long after a touch the film is the person's. Milliseconds. */
const QUIET = 1_500;
/** What an agent wrote last is heard of after its run has ended. Milliseconds. */
const LATE = 3_000;
/** For the film to tell its clips anew: after a change in place, and after a load. Milliseconds. */
const SETTLING = { inPlace: 1_500, loaded: 60_000 };

/** Shows what an agent writes, and takes the person there, unless they are busy with the film themselves. */
export function createEditFollower({ path, picture, player, store }: Film) {
  let touchedAt = -Infinity;
  let workedAt = -Infinity;
  /** The run at work has found no clips: the film is its own, and is seen from the beginning. */
  let isNewFilm = false;
  const stopListening = store.subscribe((now, before) => {
    if (before.atWork && !now.atWork) workedAt = performance.now();
    if (!before.atWork && now.atWork) isNewFilm = false;
  });
  const touch = ({ target }: Event) => {
    const isFilm = target instanceof Element && target.closest('[data-stage], [aria-label="Timeline"]');
    if (isFilm || target === document.body) touchedAt = performance.now();
  };
  const touches = ['pointerdown', 'keydown', 'wheel'] as const;
  for (const type of touches) window.addEventListener(type, touch, { capture: true, passive: true });

  function mayVisit(): boolean {
    const { scene } = store.getState();
    const { activeTool, timelineReady } = useStudio.getState();
    const isPointing = activeTool === 'comment' || activeTool === 'draw' || commentDraftOf(path).getState().draft;
    const isQuiet = performance.now() - touchedAt > QUIET && !player.store.getState().playing;
    return !scene && timelineReady && !isNewFilm && !isPointing && isQuiet && useFirstVideo.getState().phase === 'idle';
  }
  const isAgents = () => store.getState().atWork || performance.now() - workedAt < LATE;

  // A run that begins takes the person to what it is about.
  let followed: string | undefined;
  function followRun() {
    const job = [...useRuns.getState().runs.values()].find(isAtWork);
    // Where an element lies is known only once the film has told its clips.
    if (job?.id === followed || (job && !useStudio.getState().timelineReady)) return;
    followed = job?.id;
    const moment = job ? momentOfTarget(job, useStudio.getState().elements) : null;
    const goes = moment !== null && mayVisit();
    if (goes) player.visit(Math.max(0, moment));
    useFollowedRun.setState({ number: (goes && job?.number) || null });
  }

  /** Those inside scenes too, which the timeline does not list. */
  let allClips: readonly TimelineElement[] = [];
  const stops = [
    stopListening,
    player.on('timeline', ({ clips }) => (allClips = clips)),
    player.onSeek((byPerson) => byPerson && (touchedAt = performance.now())),
    useRuns.subscribe(followRun),
    useStudio.subscribe((now, before) => now.timelineReady !== before.timelineReady && followRun()),
    () => useFollowedRun.setState({ number: null }),
  ];

  const clipsTold = () =>
    new Promise<void>((resolve) => {
      const done = () => {
        for (const stop of ends) stop();
        clearTimeout(timer);
        resolve();
      };
      let timer = setTimeout(done, SETTLING.inPlace);
      const ends = [
        player.on('timeline', done),
        player.onLoad(() => {
          clearTimeout(timer);
          timer = setTimeout(done, SETTLING.loaded);
        }),
      ];
    });

  return {
    async follow(files: readonly ProjectPath[]): Promise<void> {
      if (!isAgents()) return picture.follow(files);
      const before = { html: await picture.read(FILM_PAGE), clips: useStudio.getState().elements };
      isNewFilm ||= before.clips.length === 0;
      const told = clipsTold();
      await picture.follow(files);
      await told;
      const { elements } = useStudio.getState();
      store.setState({ written: diffClips(before.clips, elements) });
      const inPage = files.includes(FILM_PAGE)
        ? changedMoment(before, { html: await picture.read(FILM_PAGE), clips: elements })
        : null;
      const scene = allClips.find(({ compositionSrc = '' }) => files.includes(compositionSrc));
      const moment = inPage ?? (scene && scene.start + scene.duration / 2);
      if (moment != null && mayVisit()) player.visit(moment);
    },
    stop() {
      for (const stop of stops) stop();
      for (const type of touches) window.removeEventListener(type, touch, { capture: true });
    },
  };
}
