/*
 * Lists the example films and turns a chosen one into a project. A film either lies in a folder
 * among the app's resources or is named in a list of archives, which are fetched when asked for.
 * An install first looks for a copy among the recent projects, then downloads the archive if the
 * film has one, and then makes the project. The handlers share the map of running installs: the
 * list reads it for a film's state, a second install joins the running one, and cancel aborts
 * through it.
 */
import { readFolderManifest } from '@vantora/projects/manifest.ts';
import { filmFailureKind } from '@vantora/runs/usage/downloadFailures.ts';
import type { ExampleFilm, filmsBridge } from '@vantora/studio-contracts/bridge/areas/films.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { OpenedProject } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { type Pack, ensureFilmCached } from '@vantora/system/packs/ensureFilmCached.ts';
import { packArchive, readPackList } from '@vantora/system/packs/packList.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';

/** `shared/filmArchives.json`: films that are too large to ship. They lie in the store of the app's other downloads. */
const filmArchives = z.array(z.object({ slug: z.string(), name: z.string(), archive: packArchive }));

type Film = { slug: string; name: string; archive?: Pack['archive'] };

interface FilmParts extends Pick<Host, 'emit'> {
  projects: Pick<ProjectService, 'maker' | 'present' | 'reads' | 'recents'> & {
    posters: Pick<ProjectService['posters'], 'refresh'>;
  };
  paths: Pick<Host['paths'], 'data' | 'resources'>;
}

/** Example films: each becomes an ordinary project, once. */
export function buildFilmHandlers({ projects, paths, emit }: FilmParts): Handlers<typeof filmsBridge> {
  // Keyed by slug. An entry lives from `begin` until its promise settles, and `done` gives null if
  // the install failed after being stopped.
  const installing = new Map<string, { stop: AbortController; done: Promise<OpenedProject | null> }>();
  // The resources path is spread in last, so it wins over a variable of the same name in the
  // environment.
  const readStore = async () => (await readPackList({ ...process.env, VANTORA_RESOURCES: paths.resources }))?.baseUrl;

  async function films(): Promise<Film[]> {
    const folder = join(paths.resources, 'films');
    const shipped = (await readdir(folder, { withFileTypes: true }))
      .filter((entry) => entry.isDirectory())
      .map(async ({ name: slug }) => ({ slug, name: (await readFolderManifest(join(folder, slug))).name }));
    // Without a base URL an archive could not be fetched, so those films are left out and only the
    // shipped ones are offered.
    const named = (await readStore()) ? await readJsonOr(join(paths.resources, 'shared/filmArchives.json'), []) : [];
    return [...(await Promise.all(shipped)), ...filmArchives.parse(named)];
  }

  async function copyOf(slug: string) {
    for (const record of await projects.recents.read()) {
      const { film, path } = record;
      // A record counts only while its folder still answers. One that is gone or fails to answer
      // is passed over, so the film can be installed again.
      if (film === slug && (await projects.reads.read(path, 'there', () => stat(path)).catch(() => null)))
        return record;
    }
    return undefined;
  }

  // Relies on `films()` having named an archive, which it does only when the store has a base URL.
  async function download({ slug, name }: Film, archive: Pack['archive'], signal: AbortSignal) {
    const folder = await ensureFilmCached({
      pack: { name, archive },
      cacheDir: join(paths.data, 'film-cache'),
      baseUrl: (await readStore())!,
      signal,
      onProgress: ({ received, total }) => emit('films:progress', { slug, received, total }),
    }).catch((failure: unknown) => {
      // A cancelled download is no error to report, but it is still thrown on, so that `begin` can
      // turn it into null.
      if (!signal.aborted) noteError(failure, 'exampleFilm', { download_cause: filmFailureKind(failure) });
      throw failure;
    });
    return { folder, archive: archive.sha256 };
  }

  async function install(slug: string, signal: AbortSignal) {
    const film = (await films()).find((each) => each.slug === slug);
    if (!film) throw new Refusal(`There is no example video called "${slug}".`);
    const copy = await copyOf(slug);
    if (copy) {
      await projects.recents.touch({ path: copy.path, name: copy.name, openedAt: new Date().toISOString() });
      return projects.present(copy.path);
    }
    const downloaded = film.archive && (await download(film, film.archive, signal));
    // The last check for a cancel. The signal does not go to `create`, so a stop that comes later
    // still ends with a finished project.
    signal.throwIfAborted();
    const { path } = await projects.maker.create({ name: film.name, film: slug, downloaded, source: 'example' });
    projects.posters.refresh(path);
    return projects.present(path);
  }

  function begin(slug: string) {
    const stop = new AbortController();
    // The entry below is set in the same turn, before `finally` can run. Even an install that
    // fails at once therefore leaves no entry behind.
    const done = install(slug, stop.signal)
      .catch((failure: unknown) => (stop.signal.aborted ? null : Promise.reject(failure as Error)))
      .finally(() => installing.delete(slug));
    installing.set(slug, { stop, done });
    return done;
  }

  return {
    async 'films:list'() {
      const described = (await films()).map(async ({ slug, name, archive }): Promise<ExampleFilm> => {
        // A running install goes first, so a film is not shown as there while its project is still
        // being made.
        const state = installing.has(slug) ? 'installing' : (await copyOf(slug)) ? 'there' : 'offered';
        return { slug, name, state, ...(archive && { bytes: archive.bytes }) };
      });
      return Promise.all(described);
    },
    'films:install': (_event, slug) => installing.get(slug)?.done ?? begin(slug),
    'films:cancel'(_event, slug) {
      installing.get(slug)?.stop.abort();
      // Removal waits for the promise to settle, so this is true right after an abort, and false
      // if nothing was being installed.
      return installing.has(slug);
    },
  };
}
