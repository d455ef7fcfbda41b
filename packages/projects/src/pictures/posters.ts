import { readPlain } from '@vantora/system/files/readPlain.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { type PosterOutcome, isPosterStale, withPoster } from './posterRecord.ts';
import { walkable } from '../walk/walkable.ts';
import { heldAs } from '../projectHolds.ts';
import { projectIdOf } from '../projectId.ts';
import { COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import type { Recents } from '../list/recents.ts';
import type { createStills } from './stills.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { VideoNotReady } from '@vantora/studio-server/captures/videoReadiness.ts';
import { once } from 'node:events';
import { join } from 'node:path';
import { capturePoster, type PosterCapture } from './capturePoster.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';

const laterMs = 15_000;
const mostTries = 10;

export interface PosterParts {
  emit: (channel: 'projects:changed', payload: { path: Folder }) => void;
  /** Not every computer can take pictures of films. */
  shell: { can: (ability: 'hiddenPages') => boolean };
  projects: {
    describe: (project: Folder) => Promise<RecentProject>;
    isBusy: (project: Folder) => boolean;
    recents: Pick<Recents, 'changeRecord' | 'find'>;
    stills: ReturnType<typeof createStills>;
  };
  filmPages: PosterCapture['filmPages'];
  /** Gives the film's elements the ids that it is shown with. Answers whether it had to write them. */
  stamp: (project: Folder) => Promise<boolean | undefined>;
  /** Settles when the person sees the film that is being opened, if one is. */
  whenSeen: () => Promise<void>;
  /** The film's page for captures. */
  addressOf: (id: string) => string;
}

/** Keeps the pictures on Home as the films are. One capture at a time; a film that an agent works on waits for its end. */
export function createPosters({ projects, filmPages, stamp, whenSeen, addressOf, emit, shell }: PosterParts) {
  const { recents, stills } = projects;
  const waiting = new Set<Folder>();
  const tries = new Map<Folder, number>();
  const life = new AbortController();
  let running = false;
  let capturing: { path: Folder; stop: AbortController } | undefined;

  /** Copies of footage that a browser cannot play are being made; long films take minutes. */
  function tryLater(path: Folder): boolean {
    const count = (tries.get(path) ?? 0) + 1;
    tries.set(path, count);
    if (count > mostTries) return false;
    const again = setTimeout(() => add(path), laterMs * count).unref();
    life.signal.addEventListener('abort', () => clearTimeout(again), { once: true });
    return true;
  }

  async function refresh(path: Folder, signal: AbortSignal) {
    if (heldAs(path) || !(await recents.find(path))) return;
    let project = await projects.describe(path);
    if (!isPosterStale(project) || projects.isBusy(path)) return;
    // Written only as the page is loaded, they would make the new picture older than its film.
    if (await stamp(path)) project = await projects.describe(path);
    const { id, editedAt = 0, compositionWidth: width = 1920, compositionHeight: height = 1080 } = project;
    const keep = async (outcome: PosterOutcome) => {
      // The film's page is written once when it is first shown; that is no change of the film.
      const madeFrom = outcome.at === 'made' ? editedAt : ((await projects.describe(path)).editedAt ?? editedAt);
      await recents.changeRecord(path, (record) => withPoster(record, outcome, id, madeFrom));
      emit('projects:changed', { path });
    };
    if (await isUntouched(path)) return keep({ at: 'empty' });
    try {
      const outcome = await capturePoster({
        address: addressOf(id),
        size: { width, height },
        filmPages,
        posterFile: stills.posterFile(id),
        hoverFile: (number) => stills.hoverFile(id, number),
        onPoster: keep,
        whenSeen,
        signal,
      });
      await keep(outcome);
      tries.delete(path);
    } catch (failure) {
      if (signal.aborted || !(await recents.find(path))) return;
      // A drive that was unplugged meanwhile says nothing about its films: they are tried again once it is back.
      const { folderGone, folderSilent } = await projects.describe(path);
      if (folderGone || folderSilent || heldAs(path)) return;
      // One failure says little of the film: the browser may have ended, or the computer was busy.
      const mayPass = failure instanceof VideoNotReady || !tries.has(path);
      if (mayPass && tryLater(path)) return;
      tries.delete(path);
      noteError(failure, 'poster', { project: id });
      await keep({ at: 'failed' });
    }
  }

  async function run() {
    if (running) return;
    running = true;
    for (const path of waiting) {
      if (life.signal.aborted) break;
      waiting.delete(path);
      await whenSeen();
      const stop = new AbortController();
      const done = refresh(path, AbortSignal.any([life.signal, stop.signal]));
      capturing = { path, stop };
      // A call to a page that was closed under it ends only with its time limit.
      await Promise.race([done.catch((failure: unknown) => noteError(failure, 'poster')), once(stop.signal, 'abort')]);
      capturing = undefined;
    }
    running = false;
  }

  function add(path: Folder) {
    waiting.add(path);
    void run();
  }

  return {
    /** Pictures that are older than their film are made anew, in the order of the list. */
    refreshStale(list: readonly RecentProject[]): void {
      if (!shell.can('hiddenPages')) return;
      for (const project of list) if (isPosterStale(project)) waiting.add(project.path);
      void run();
    },
    refresh(path: Folder): void {
      if (shell.can('hiddenPages')) add(path);
    },
    /** The picture goes with a copy. */
    async copy(from: Folder, to: Folder): Promise<void> {
      await stills.carry(projectIdOf(from), projectIdOf(to), { copy: true });
      const { posterRule, posterPath, posterHidden, durationSeconds, hoverFrames } = (await recents.find(from)) ?? {};
      const poster = { posterRule, posterPath, posterHidden, durationSeconds, hoverFrames };
      const known = Object.fromEntries(Object.entries(poster).filter(([, value]) => value !== undefined));
      await recents.changeRecord(to, (record) => ({ ...record, ...known }));
    },
    /** A picture never keeps a folder from moving: it is made where the project lies afterwards. */
    async leave(path: Folder): Promise<(at: Folder | undefined) => void> {
      if (capturing?.path !== path) return () => {};
      capturing.stop.abort();
      return (at) => at && tryLater(at);
    },
    stop: () => life.abort(),
  };
}

/** A new project shows nothing yet: no browser is needed to see that. */
async function isUntouched(project: Folder): Promise<boolean> {
  const text = await readPlain(join(project, FILM_PAGE)).catch(() => '');
  if (!walkable()(text)) return false;
  const page = parseComposition(text);
  const film = page.querySelector(`[${COMPOSITION_ATTRIBUTES.compositionId}]`);
  return !film || film.querySelector('*') === null;
}
