import { LAST_EDITS } from '@vantora/studio-contracts/lastEdits.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { hasWritten, isActive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { followBoard } from '../boards/boardStore.ts';
import { askRuns } from '../runs/runList.ts';
import { followComments } from '../composer/comments/commentThreads.ts';
import { reportHealth } from '../player/health/reportHealth.ts';
import { fileOf } from '../studio/clipKey.ts';
import type { Film } from '../studio/film.ts';
import type { EnteredScene } from '../studio/filmState.ts';
import { pathOfFile } from '../studio/frameToken.ts';
import { leaveField } from '../studio/leaveField.ts';
import { noteReplaced } from '../studio/media/fileVersions.ts';
import { lendFrames } from '../studio/media/lendFrames.ts';
import { yieldToFilm } from '../studio/media/mediaAssets.ts';
import { fileAddress } from '../studio/media/soundWork.ts';
import { runLockState, type RunLockInputs } from '../studio/runLocks.ts';
import { isOwnWrite } from '../studio/saves/projectFiles.ts';
import { resetStudio, useStudio } from '../studio/store/studioStore.ts';
import { offerTestHooks } from '../studio/testHooks.ts';
import { useFirstVideo } from '../studio/buildState.ts';
import { revealBuild } from './acting/buildReveal.ts';
import { visitComments } from './acting/visitComments.ts';
import { visitRuns } from './acting/visitRuns.ts';
import { followBuild } from './firstVideo/followBuild.ts';
import type { PressPlay } from './firstVideo/handBack.ts';
import { createEditFollower } from './follow/followEdits.ts';
import { publishSelection } from './publishSelection.ts';
import { followStageTabs } from '../studio/tabs/stageTabs.ts';

/** Keeps the page's picture of the film true while it is open: its clips, its files, its history, and who works on it. */
export function followFilm(film: Film, pressPlay?: PressPlay): () => void {
  const stops = [
    followClips(film),
    followFiles(film),
    followRuns(film),
    followHistory(film),
    followBuild(film, pressPlay),
    revealBuild(film),
    visitComments(film.player),
    visitRuns(film.player),
    followBoard(film),
    followComments(film),
    followStageTabs(film),
    offerLastEdits(film),
    publishSelection(film),
    offerTestHooks(film),
    yieldToFilm(film.player),
    lendFrames(film.player, (source) => ownAddress(film.id, source)),
    reportHealth(film.player, film.path),
  ];
  return () => {
    const { scene, atWork, gone } = film.store.getState();
    if (!scene && !atWork && gone === null) film.player.park(film.picture.isCurrent);
    for (const stop of stops) stop();
    // The next film must not begin with these clips.
    resetStudio();
  };
}

function offerLastEdits({ saves }: Film): () => void {
  function save() {
    leaveField();
    return saves.settle({ onlyCurrent: true });
  }
  Object.assign(globalThis, { [LAST_EDITS]: save });
  return () => Object.assign(globalThis, { [LAST_EDITS]: undefined });
}

/** The film may name any address; this page reads the project's own files alone, or the copy that is played of one. */
function ownAddress(projectId: string, source: string): string | undefined {
  const path = pathOfFile(source);
  return path && !path.split('/').includes('..')
    ? fileAddress(projectId, path) + (/\?[^#]*/.exec(source)?.[0] ?? '')
    : undefined;
}

function followClips({ player, store }: Film): () => void {
  const stops = [
    player.on('changed', () => useStudio.getState().setElements()),
    player.on('timeline', ({ clips }) => {
      // Clips inside a scene are the scene's own, and shown with it alone.
      const { scene } = store.getState();
      const { duration } = player.store.getState();
      const own = clips.filter((clip) => fileOf(clip) === (scene?.path ?? FILM_PAGE));
      useStudio.getState().setElements(scene && own.length === 0 && duration > 0 ? [wholeScene(scene, duration)] : own);
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** A scene without timed parts is one clip. It is moved and trimmed where it is mounted, not here. */
function wholeScene({ path, label }: EnteredScene, duration: Seconds): TimelineElement {
  const place = { start: 0, duration, track: 0, authoredTrack: 0, zIndex: 0 };
  const names = { key: path, id: path, label, compositionSrc: path, sourceFile: path };
  return { ...place, ...names, tag: 'div', kind: 'graphics', timelineLocked: true };
}

/** Milliseconds until a watch that could not begin is tried again. */
const AGAIN = 3_000;

function followFiles(film: Film): () => void {
  const { path, store, picture } = film;
  const follower = createEditFollower(film);
  let again: ReturnType<typeof setTimeout> | undefined;
  let missed = false;
  let over = false;
  const warn = (failure: unknown) => console.warn('[watch]', failure);

  /** Nobody tells of changes until it stands: what came meanwhile is then read from the disk. */
  async function watch() {
    clearTimeout(again);
    try {
      await desktop.watcher.start(path);
      if (missed) picture.reload();
      missed = false;
    } catch (failure) {
      warn(failure);
      watchAgain();
    }
  }
  function watchAgain() {
    if (over) return;
    missed = true;
    clearTimeout(again);
    again = setTimeout(() => void watch(), AGAIN);
  }

  const stops = [
    desktop.watcher.onChange(({ projectPath, files, films, writes = [], gone, words }) => {
      if (projectPath !== path) return;
      if (gone) return store.setState({ gone: words ?? "This project's folder was moved or renamed." });
      // A report without files says that the folder is back.
      if (store.getState().gone !== null) store.setState({ gone: null });
      if (files.length === 0) return picture.reload();
      noteReplaced(files.filter(isMedia));
      // The build tells when a scene is whole.
      if (useFirstVideo.getState().phase === 'building') return;
      if (films?.length === 0) return;
      // The page has not read the scenes, and would not know that one of them plays these.
      if (films && writes.length === 0 && files.every(isMedia)) return picture.reload();
      // The page's own edits are on the screen, but another program may have written the same file just after.
      (writes.length > 0 && writes.every(isOwnWrite) ? picture : follower).follow(files).catch(warn);
    }),
    // A folder that is being moved is watched again by whoever moves it.
    desktop.watcher.onStopped(({ projectPath, why }) => {
      if (projectPath === path && why === undefined) watchAgain();
    }),
    follower.stop,
  ];
  void watch();
  return () => {
    over = true;
    for (const stop of stops) stop();
    clearTimeout(again);
    desktop.watcher.stop().catch(warn);
  };
}

/** Milliseconds. */
const ARRIVES_WITHIN = 60_000;

function followRuns({ path, picture, player, store }: Film): () => void {
  const jobs = new Map<string, AgentJob>();
  const inputs: RunLockInputs = { outside: false, runWrote: false };

  function update() {
    const active = [...jobs.values()].filter(isActive);
    const writing = active.filter(hasWritten);
    const hasEnded = active.length === 0 && store.getState().atWork;
    if (hasEnded && useStudio.getState().elements.length === 0) void awaitFilm();
    inputs.runWrote = writing.length > 0;
    inputs.runWaiting = writing.some((job) => jobState(job) === 'asking');
    const locks = runLockState({
      ...inputs,
      building: useFirstVideo.getState().phase === 'building',
      gone: store.getState().gone !== null,
    });
    store.setState({ atWork: active.length > 0, locks, ...(active.length === 0 && { written: [] }) });
    player.setLocked(locks.playbackLocked);
  }
  let over = false;
  async function awaitFilm() {
    store.setState({ arriving: true });
    const latest = performance.now() + ARRIVES_WITHIN;
    const isBehind = async () => picture.isLoading() || !(await picture.isCurrent());
    do await new Promise((settle) => setTimeout(settle, 250));
    while (!over && performance.now() < latest && (await isBehind()));
    store.setState({ arriving: false });
  }
  const stops = [
    () => void (over = true),
    desktop.agent.onJobEvent(({ job }) => {
      if (job.projectPath !== path) return;
      jobs.set(job.id, job);
      update();
    }),
    desktop.agent.onExternalSession(({ state, projectPath }) => {
      if (projectPath !== path) return;
      inputs.outside = state === 'active';
      update();
    }),
    store.subscribe((now, before) => now.gone !== before.gone && update()),
    useFirstVideo.subscribe(update),
  ];
  // Events that came meanwhile are newer than the list.
  askRuns(path).then(
    (all) => {
      for (const job of all) if (!jobs.has(job.id)) jobs.set(job.id, job);
      update();
    },
    (failure: unknown) => console.warn('[runs]', failure),
  );
  return () => stops.forEach((stop) => stop());
}

function followHistory({ path, history }: Film): () => void {
  void history.refresh();
  return desktop.agent.onHistoryChanged(({ projectPath }) => {
    if (projectPath === path) void history.refresh();
  });
}
