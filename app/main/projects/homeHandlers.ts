/*
 * Answers the calls of the Home page: listing, making, opening and choosing projects. Paths picked
 * in a system dialog are handed over first, and later calls from a page take files only if they
 * were handed over or carry recorded bytes. The ways of making a project from a request meet in
 * `create`, which also starts the title, the transcript and the poster. The list is read once
 * ahead of time for the first page, and whatever settles at launch is awaited before it.
 */
import { droppedVideo } from '@vantora/media/droppedVideo.ts';
import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { extensionsOf, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { PickFiles } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { openStep } from '@vantora/system/reports/openStep.ts';
import type { CreateRequest } from '@vantora/projects/createProject.ts';
import { mediaInFolder } from '@vantora/projects/importing/mediaInFolder.ts';
import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import { type Recording, withRecordingFiles } from '@vantora/projects/recordingFiles.ts';
import type { FileFilter } from '@vantora/shell/types.ts';
import { handOver, readHandedPaths, wasHanded } from '@vantora/projects/handedPaths.ts';
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, extname, isAbsolute, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Host } from '../host.ts';
import type { launchProjects } from './launchProjects.ts';
import type { ProjectService } from './projectService.ts';
import { createStuckProjects } from './stuckProjects.ts';

type ProjectHandlers = Handlers<typeof projectsBridge>;
type HomeHandlers = Pick<
  ProjectHandlers,
  | 'projects:list'
  | 'projects:pathOfId'
  | 'projects:takeMoved'
  | 'projects:create'
  | 'projects:createFromMedia'
  | 'projects:beginFilm'
  | 'projects:open'
  | 'projects:hangRecovery'
  | 'projects:dismissHangNotice'
  | 'projects:duplicate'
  | 'projects:remove'
  | 'projects:reveal'
  | 'projects:root'
  | 'projects:openRoot'
  | 'projects:chooseFiles'
  | 'projects:chooseFolder'
>;

/**
 * How long the list read ahead stays usable. A page that first asks later than this gets a fresh
 * read.
 */
const earlyForMs = 10_000;

/** Finding, making and opening projects. */
export function buildHomeHandlers(
  projects: ProjectService,
  { emit, joints, paths, shell }: Pick<Host, 'emit' | 'joints' | 'paths' | 'shell'>,
  launch: ReturnType<typeof launchProjects>,
): HomeHandlers {
  const { folder, maker, open, recents } = projects;
  const stuck = createStuckProjects(join(paths.data, 'stuck-project.json'), shell);

  /** `isNamed`: the name is more than a stand-in, and no first request replaces it. */
  async function create(request: CreateRequest, isNamed: boolean) {
    // Only the making is timed as a step; presenting the result comes after it.
    const made = await projects.present((await openStep('create_ms', () => maker.create(request))).path);
    // The joint may have nobody behind it, in which case the title is simply not asked for.
    if (!isNamed) joints.ask('expectTitle')?.(made.path);
    // Without media there is nothing to transcribe and no new picture to draw, so the rest is
    // skipped.
    if (!request.media?.length) return made;
    joints.ask('transcribeProject')?.(made.path);
    projects.posters.refresh(made.path);
    return made;
  }

  /** An agent does the converting, by a guide that ships with the app. */
  const canConvert = () =>
    flagNow('desktop-remotion-convert') === true &&
    existsSync(join(paths.resources, 'skills/workflows/remotion-to-vantora'));

  async function choose(options: Parameters<typeof shell.dialogs.open>[0]) {
    const paths = await inDialog(() => shell.dialogs.open(options));
    // Handing over is what lets the same paths pass when the page sends them back to create or
    // open.
    handOver(paths);
    return paths;
  }

  // Waits for the launch work first, so that the list is not read while that is still under way.
  const list = () => launch.settled.then(projects.list);
  /** Read while the window opens, for the first page that asks. It hears of what has changed since then. */
  let early: Promise<RecentProject[]> | undefined = list();
  // Without this handler, a failed read that no page ever takes up would be an unhandled
  // rejection.
  early.catch(() => {}); // that page asks again
  // `unref` keeps this timer from holding the process open.
  setTimeout(() => (early = undefined), earlyForMs).unref();
  // Gives the early result at once and reads again behind it. If the two differ,
  // `projects:changed` makes the page ask anew. A failed early read is replaced by a fresh one,
  // and a failure of the second read is only noted.
  async function firstList(read: Promise<RecentProject[]>) {
    const all = await read.catch(list);
    list()
      .then((now) => isDeepStrictEqual(now, all) || emit('projects:changed', null))
      .catch((failure: unknown) => noteError(failure, 'projectsList'));
    return all;
  }

  return {
    'projects:list': async ({ sender }) => {
      // Taken and cleared with no await between, so of two pages asking together only one gets the
      // early list.
      const read = early;
      early = undefined;
      const all = await (read ? firstList(read) : list());
      // Works on the full list, before it is narrowed for a tab.
      projects.posters.refreshStale(all);
      // A link for one project shows no others.
      return sender.kind === 'tab' && sender.projectPath ? all.filter(({ path }) => path === sender.projectPath) : all;
    },
    'projects:pathOfId': async (_event, id) => {
      await launch.settled;
      return (await open.byId(id))?.dir ?? null;
    },
    'projects:takeMoved': () => launch.settled.then(launch.takeMoved),

    'projects:create': async (event, typed, details = {}) => {
      if (details.convertFrom && !canConvert())
        throw new Refusal('Converting a Remotion project is not available yet.');
      // The folder to convert comes from the page, so it has to have been handed over, just like
      // media.
      const [convertFrom] = readHandedPaths(details.convertFrom && [details.convertFrom], event);
      const handed = readMedia(details.media, event);
      const film = typeof details.film === 'string' ? details.film : undefined;
      // The first that applies decides the source: film, conversion, media, home. A film with
      // media sent along counts as `film`, and its media still go into the project.
      const request = {
        name: folderNameFrom(String(typed ?? '')) || 'Untitled',
        source: film ? 'film' : convertFrom ? 'convert' : handed.length ? 'media' : 'home',
        ...(film && { film }),
        ...(convertFrom && { convertFrom }),
        ...(Array.isArray(details.inspirations) && { inspirations: details.inspirations.map(String) }),
      };
      // A typed name alone does not count. `Boats` without `named` still has its title asked for,
      // while a film or a conversion brings a name that stays.
      const isNamed = details.named === true || Boolean(film ?? convertFrom);
      // The making happens inside the callback, because there the recordings have paths like other
      // files.
      return withRecordingFiles(handed, async (files) =>
        create({ ...request, media: await mediaAmong(files) }, isNamed),
      );
    },
    'projects:createFromMedia': async (event, files) =>
      withRecordingFiles(readMedia(files, event), async (handed) => {
        const media = await mediaAmong(handed);
        const [first] = handed;
        // A folder without media still counts as a folder, since it gives an empty list and not
        // undefined. It is accepted and makes a project with no media.
        const isFolder = first !== undefined && (await mediaInFolder(first)) !== undefined;
        if (first === undefined || (!media.length && !isFolder)) throw new Refusal('Choose a recording to begin with.');
        // Only the first file is checked, and only if it is a video; its reason for being unusable
        // becomes the refusal.
        const { unusable } = !isFolder && kindOf(first) === 'video' ? await droppedVideo(first) : { unusable: null };
        if (unusable) throw new Refusal(unusable);
        const name = isFolder ? folderNameFrom(basename(first)) || 'Untitled' : nameOfFile(first);
        return create({ name, media, source: 'media' }, false);
      }),
    async 'projects:beginFilm'(_event, path, files) {
      if (!Array.isArray(files)) throw new Refusal('Choose a recording to begin with.');
      await projects.beginFilm(path, files.map(String));
      joints.ask('transcribeProject')?.(path);
      projects.posters.refresh(path);
    },
    'projects:open': async ({ sender }, path) => {
      // Only a window may open a folder by a handed path, which is first turned into its path in
      // Home. Any other value goes to `openForPage` unchanged.
      const isPicked = sender.kind === 'window' && typeof path === 'string' && isAbsolute(path) && wasHanded(path);
      const listed = isPicked ? await openStep('home_path_ms', () => projects.imports.homePathOf(path)) : path;
      const project = await projects.openForPage(listed);
      const windowId = sender.kind === 'window' ? sender.windowId : undefined;
      // Asked before the project is noted as shown. If the person pauses it, the window is noted
      // as showing none.
      const isPaused = await openStep('dialog_ms', () => stuck.asksToPause(project, windowId));
      if (windowId !== undefined) stuck.show(windowId, isPaused ? undefined : project);
      return { ...project, ...(isPaused && { previewPaused: true }) };
    },
    'projects:hangRecovery': async () => {
      const last = await stuck.read();
      // The project stays listed after the notice was dismissed; only the notice itself goes once
      // it has been told.
      return { projects: last ? [last.path] : [], notice: last && !last.told ? { name: last.name } : null };
    },
    'projects:dismissHangNotice': () => stuck.dismissNotice(),
    'projects:duplicate': async (_event, path) => {
      const copy = await maker.duplicate(path);
      // The copy begins with the original's poster instead of having one drawn.
      await projects.posters.copy(path, copy.path);
      return projects.present(copy.path);
    },

    'projects:remove': async (_event, path) => {
      await recents.remove(path);
      emit('projects:changed', { path });
    },
    'projects:reveal': async (_event, path) => shell.desktop.reveal(await open.check(path)),
    'projects:root': () => ({ home: homedir(), root: folder.path }),
    'projects:openRoot': async () => {
      // The folder may not exist yet, and it has to before the desktop can open it.
      await mkdir(await folder.ready(), { recursive: true });
      await shell.desktop.openPath(folder.path);
    },

    'projects:chooseFiles': ({ sender }, what = {}) => {
      // A tab gets an empty answer, and no dialog opens.
      if (sender.kind === 'tab') return [];
      return choose({ many: true, folder: what.folders === true, filters: filtersFor(what) });
    },
    'projects:chooseFolder': async () => (await choose({ folder: true, at: folder.path }))[0] ?? null,
  };
}

/**
 * The first match wins: folders take no filter, and `video` goes before `recording`, which also
 * lets audio through. With none set, media comes first and all files second.
 */
function filtersFor({ folders, video, recording }: PickFiles): FileFilter[] {
  if (folders) return [];
  if (video) return [{ name: 'Videos', extensions: extensionsOf('video') }];
  if (recording) return [{ name: 'Recordings', extensions: extensionsOf('video', 'audio') }];
  return [
    { name: 'Media', extensions: extensionsOf('video', 'audio', 'image', 'font') },
    { name: 'All files', extensions: ['*'] },
  ];
}

/** Files that the person has handed over, and what the page has recorded. */
function readMedia(value: unknown, event: CallEvent): (string | Recording)[] {
  // A value that is not a list is left to `readHandedPaths` to judge.
  if (!Array.isArray(value)) return readHandedPaths(value, event);
  // Only real bytes make an item a recording, and just its name and bytes are kept. Anything else
  // must be a path that was handed over. The order of the items stays.
  return value.map((item: Partial<Recording> | null) =>
    item?.bytes instanceof Uint8Array
      ? { name: String(item.name), bytes: item.bytes }
      : readHandedPaths([item], event)[0]!,
  );
}

/** A folder stands for the media that lie right in it. */
async function mediaAmong(paths: string[]): Promise<string[]> {
  // Results keep the order given. `/a.mp4` and a folder `/trip` holding two clips give three
  // paths, with `/a.mp4` first.
  return (await Promise.all(paths.map(async (path) => (await mediaInFolder(path)) ?? [path]))).flat();
}

/** The name of a film that begins with a file: the file's own. */
function nameOfFile(path: string): string {
  // `/x/Boats.mp4` loses its folder and ending and gives `Boats`. If no usable name is left, the
  // film is called `Untitled`.
  return folderNameFrom(basename(path, extname(path))) || 'Untitled';
}
