import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { useFollowedRun } from '../../runs/followedRun.ts';
import { useRuns } from '../../runs/runList.ts';
import { commentDraftOf } from '../../composer/comments/commentDraft.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useFirstVideo } from '../../studio/buildState.ts';
import { saysTheSame } from '../../studio/saves/compareFolders.ts';
import { readProjectFile } from '../../studio/saves/projectFiles.ts';
import { createEditActor } from '../acting/actEdits.ts';
import { changedMoment, type FilmText } from './changedMoment.ts';
import { diffClips } from '../../studio/clipDifferences.ts';
import { momentOfTarget } from './momentOfTarget.ts';

/** So long after a touch the film is the person's. Milliseconds. */
const QUIET = 1_500;
/** What an agent wrote last is heard of after its run has ended. Milliseconds. */
const LATE = 3_000;
/** For a film that is loaded anew to tell its clips. Milliseconds. */
const LONGEST_LOAD = 60_000;

/** The picture of another moment, before the change is shown all the same. Milliseconds. */
const LONGEST_WAY = 300;
/** Seconds that make no other moment. */
const SAME = 0.001;

const editIds = (html: string) => new Set([...html.matchAll(/data-vna-id="([^"]+)"/g)].map(([, one]) => one!));

/** Shows what an agent writes, and takes the person there, unless they are busy with the film themselves. */
export function createEditFollower(film: Film) {
  const { id, path, picture, player, store } = film;
  const actor = createEditActor(film);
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
    const { previewTool, timelineTool, timelineReady } = useStudio.getState();
    const isPointing =
      previewTool !== 'select' || (timelineTool ?? 'select') !== 'select' || commentDraftOf(path).getState().draft;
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

  /** Until the film on the screen has told its clips as its files are now; it says nothing where they are the same. */
  async function showFiles(files: readonly ProjectPath[]) {
    let isTold = () => {};
    const told = new Promise<void>((settle) => (isTold = settle));
    const stop = player.on('timeline', () => picture.isLoading() || isTold());
    await picture.follow(files);
    const timer = setTimeout(isTold, LONGEST_LOAD);
    await (picture.isLoading() ? told : Promise.race([told, player.link()?.request('presented')]));
    clearTimeout(timer);
    stop();
  }

  function momentOf(files: readonly ProjectPath[], before: FilmText, after: FilmText): Seconds | null {
    const inPage = files.includes(FILM_PAGE) ? changedMoment(before, after) : null;
    const scene = allClips.find(({ compositionSrc = '' }) => files.includes(compositionSrc));
    return inPage ?? (scene ? scene.start + scene.duration / 2 : null);
  }

  /** The person is there before the change is, and sees it happen. */
  async function prepareShow(moment: Seconds | null, gone: string[]) {
    if (moment !== null && !isThere(moment)) {
      const stops: (() => void)[] = [];
      const there = new Promise<void>((settle) => {
        stops.push(player.on('seeked', ({ time }) => Math.abs(time - moment) < SAME && settle()));
        setTimeout(settle, LONGEST_WAY);
      });
      player.visit(moment);
      await there;
      for (const stop of stops) stop();
    }
    return actor.note(gone);
  }
  const isThere = (moment: Seconds) => Math.abs(moment - player.playhead.time()) < SAME;

  return {
    async follow(files: readonly ProjectPath[]): Promise<void> {
      const before = { html: await picture.read(FILM_PAGE), clips: useStudio.getState().elements };
      const html = files.includes(FILM_PAGE) ? await readProjectFile(id, FILM_PAGE).catch(() => null) : before.html;
      // The app gives new elements their ids; nothing is to be seen of that, and a show goes on.
      if (files.length === 1 && html !== null && saysTheSame(html, before.html) && html !== before.html)
        return picture.follow(files);
      actor.stop();
      if (!isAgents()) return picture.follow(files);
      isNewFilm ||= before.clips.length === 0;
      const ahead = { html: html ?? before.html, clips: before.clips };
      const kept = editIds(ahead.html);
      const gone = [...editIds(before.html)].filter((one) => !kept.has(one));
      const show = mayVisit() ? await prepareShow(momentOf(files, before, ahead), gone) : null;
      await showFiles(files);
      const { elements } = useStudio.getState();
      const written = diffClips(before.clips, elements);
      store.setState({ written });
      const moment = momentOf(files, before, { html: await picture.read(FILM_PAGE), clips: elements });
      const visits = moment !== null && !isThere(moment) && mayVisit();
      // Not awaited: the next change need not wait for a show.
      void show?.act(written, visits);
      if (visits) player.visit(moment);
    },
    stop() {
      actor.stop();
      for (const stop of stops) stop();
      for (const type of touches) window.removeEventListener(type, touch, { capture: true });
    },
  };
}
