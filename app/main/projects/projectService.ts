/*
 * Builds the app's one project service: the list, open projects, moves, renames, imports, pictures
 * and watches, joined to each other and to the studio. The parts share the list of recents and the
 * folder moves, and reach other concerns through joints at the time of need, so those may be
 * absent or arrive later. When a folder has moved, the parts report to one function, which carries
 * open projects and pictures along and then tells pages. Opening for a page waits for a move under
 * way and follows the project to its new folder.
 */
import { copySkillsIntoProject } from '@vantora/agents/skills/projectCopies.ts';
import { readFolderFacts } from '@vantora/projects/list/folderFacts.ts';
import { createFolderReads } from '@vantora/projects/list/folderReads.ts';
import { createImports } from '@vantora/projects/importing/importFolder.ts';
import { withoutLessonProjects } from '@vantora/projects/list/lessonProjects.ts';
import { createHomeList } from '@vantora/projects/list/listRecents.ts';
import { createProjectMover } from '@vantora/projects/moving/projectMover.ts';
import type { createArchiveOpener } from '@vantora/projects/links/openArchive.ts';
import { createRecents, isStranger } from '@vantora/projects/list/recents.ts';
import { createFoundPosters } from '@vantora/projects/search/foundPosters.ts';
import { createProjectMaker } from '@vantora/projects/createProject.ts';
import { createMoveNotes } from '@vantora/projects/moving/moveNotes.ts';
import { openProject } from '@vantora/projects/openProject.ts';
import { repairPackageScripts } from '@vantora/projects/packageScripts.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { createWarmProjects } from '@vantora/projects/warmProjects.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { OpenedProject } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { pageOfMedia } from '@vantora/projects/mediaFilm.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { createFolderMoves } from '@vantora/projects/moving/folderMoves.ts';
import { createWorkspacePlacement } from '@vantora/projects/workspaces/workspacePlacement.ts';
import { admitWhile, admittingIn, heldAs } from '@vantora/projects/projectHolds.ts';
import { createRenames } from '@vantora/projects/moving/renames.ts';
import { createSnoozes } from '@vantora/projects/list/snoozes.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { openStep } from '@vantora/system/reports/openStep.ts';
import { createOpenProjects } from '@vantora/projects/openProjects.ts';
import { createProjectsFolder } from '@vantora/projects/projectsFolder.ts';
import { createProjectWatches } from '@vantora/projects/projectWatches.ts';
import { createStills } from '@vantora/projects/pictures/stills.ts';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { APP_VERSION } from '../vantoraCli.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { isBoardHanded } from '@vantora/projects/links/handedBoard.ts';
import { createPosters } from '@vantora/projects/pictures/posters.ts';

/**
 * Longest wait for a folder that is held when a page asks for it.
 */
const moveWaitMs = 3000;
/**
 * How long after a page has asked for a project its report about the first picture is still
 * allowed to be on its way.
 */
const asksWithinMs = 1500;

type ServiceHost = Pick<Host, 'emit' | 'joints' | 'log' | 'paths' | 'server' | 'shell'>;

function createProjectService(host: ServiceHost, env = process.env) {
  const { emit, joints, log, paths, shell } = host;
  const { addressOf, filmPages, firstPicture, hasTokenFor, histories, received, settling } = studioOf(host);
  const folder = createProjectsFolder(paths.data, env);
  // File and root are given as functions, so the list sees the projects folder of the moment and
  // not the one at start.
  const recents = createRecents({ file: () => join(paths.data, 'recents.json'), projectsRoot: () => folder.path });
  const stills = createStills(join(paths.data, 'stills'));
  const open = createOpenProjects(recents);
  const reads = createFolderReads();
  const home = createHomeList({
    recents,
    reads,
    readFacts: readFolderFacts,
    idOf: projectIdOf,
    posterTime: stills.posterTime,
    onLate: () => emit('projects:changed', null),
  });
  const notes = createMoveNotes(join(paths.data, 'moves.json'));
  /** What the app knows of a project by its folder, for a copy of that. */
  async function copyRecords(source: Folder, copy: Folder) {
    await histories.copyTo(source, copy);
    await received.copyTo(source, copy);
  }
  const moves = createFolderMoves({
    notes,
    // Asked for when needed, so listeners that join after this service was built take part as
    // well.
    participants: () => joints.listeners('projectMove'),
    copyRecords,
  });
  const watches = createProjectWatches(hasTokenFor);
  // Without anyone to answer for jobs, no project counts as busy.
  const isBusy = (project: Folder) => joints.ask('jobs')?.hasActive(project) ?? false;
  /** When a page last asked for a project. */
  let openedAt = -Infinity;
  const renames = createRenames({
    recents,
    moves,
    // What a page shows stays where it is: its film would have to load again.
    isBusy: (project) => isBusy(project) || admittingIn(project) || watches.isWatched(project),
    // False when no concern offers renaming in the cloud.
    renameElsewhere: async (project, name) => joints.ask('renameInCloud')?.(project, name) ?? false,
    onNamed(path, name) {
      emit('projects:named', { path, name });
      joints.tell('projectNamed');
    },
    // The renames do not wait for these follow-up steps, so a failure is noted here; nobody else
    // would catch it.
    onMoved: (from, to) => void moved(from, to).catch((failure: unknown) => noteError(failure, 'projectMoved')),
  });
  // whyItStays and moved are declared further down, which works because function declarations are
  // hoisted. They use constants such as home, so they must not be called before this function has
  // run through.
  const mover = createProjectMover({ recents, moves, whyItStays, onMoved: moved });
  const account = () => joints.ask('account')?.workspaces();
  const workspaces = createWorkspacePlacement({ recents, mover, projectsRoot: () => folder.path, session: account });
  const ownFolders = () => [folder.path, ...workspaces.knownFolders()];
  // A packaged app passes an empty environment, so variables set on the person's computer do not
  // steer the copying there.
  const copySkills = (project: Folder, converted = false) =>
    copySkillsIntoProject({
      source: join(paths.resources, 'skills'),
      project,
      converted,
      env: paths.packaged ? {} : process.env,
    });
  const warm = createWarmProjects({ folder: join(paths.data, 'warm'), prepare: copySkills, log });
  // The projects folder is made ready even if a workspace then provides the place; without one,
  // the new project goes into that folder.
  async function placeForNew(owner?: string) {
    const root = await folder.ready();
    return (await workspaces.forNewProject(owner)) ?? { folder: root };
  }
  const maker = createProjectMaker({
    recents,
    placeForNew,
    filmsFolder: join(paths.resources, 'films'),
    copySkills,
    takeWarm: warm.take,
    copyRecords,
  });
  const imports = createImports({
    recents,
    reads,
    notes,
    ownFolders,
    // The change runs first and its new place is reported only if it succeeded. An undefined place
    // means that the project is no longer anywhere, so it is also dropped from the open ones.
    async whileFree(path, at, change) {
      // Checked before the folder is claimed, so a working agent does not lose its folder midway.
      if (isBusy(path)) throw new Refusal('An agent is working in this project. Stop it first.');
      await moves.whileFree(path, (lies) => change().then(() => lies(at)));
      if (at === undefined) open.forget(path);
    },
    onMoved: moved,
  });

  // Compares the history's lock with the running processes. With lockedAt 50000, a process of that
  // number started at 40000 counts, since 40000 < 52000; one started at 60000 only got the same
  // number later and does not.
  async function isOpenElsewhere(project: Folder) {
    const owner = await histories.ownerOf(project);
    // No lock, or one of this very process, is no reason to stay; the process table is then not
    // read.
    if (!owner || owner.pid === process.pid) return false;
    // A lock that a crash has left names a process that is gone, or a later one with its number.
    return (await listProcesses()).some(({ pid, startedAt }) => pid === owner.pid && startedAt < owner.lockedAt + 2000);
  }

  // Gives the reason as text for the person, or undefined when the project may move. The costly
  // look at the process table comes last, after the two quick answers.
  async function whyItStays(project: Folder): Promise<string | undefined> {
    if (isBusy(project)) return 'An agent is working in this project.';
    if (admittingIn(project)) return 'This project is in use right now.';
    return (await isOpenElsewhere(project)) ? 'Another program has this project open.' : undefined;
  }

  /** A project lies elsewhere now: pages, pictures and addresses follow. */
  async function moved(from: Folder, to: Folder) {
    // Pages are told last, so that what they ask for next already finds the open project and its
    // pictures under the new folder.
    open.moved(from, to);
    await stills.carry(projectIdOf(from), projectIdOf(to));
    // Looked up by the new folder, so callers must have recorded the move before. Without a record
    // only the general change is told.
    const record = await recents.find(to);
    if (record) emit('projects:renamed', { from, project: await home.describe(record) });
    emit('projects:changed', { path: to });
  }

  /** A folder takes its name the moment that its page is left, and the person may be back before it has. */
  async function afterMove(path: Folder): Promise<Folder> {
    const givesUpAt = Date.now() + moveWaitMs;
    // Looks again every 20 ms until the folder is let go or the time is up. The value comes from a
    // page and may not be a string; such a one skips the wait and is left to open.check.
    while (typeof path === 'string' && heldAs(path) && Date.now() < givesUpAt) await wait(20);
    return open.check(path).catch((failure: unknown) => {
      // The page may know the project by a folder it has since left. If a later folder is known,
      // the whole wait starts afresh there; otherwise the first failure stands.
      const now = typeof path === 'string' ? open.formerly(projectIdOf(path)) : undefined;
      if (now === undefined) throw failure;
      return afterMove(now);
    });
  }

  async function repair(project: Folder) {
    // The listeners run side by side and all must finish before the scripts are repaired. If one
    // fails, the repair stops there.
    await Promise.all(joints.listeners('projectOpening').map((hear) => hear(project)));
    const tool = CHANNEL.cliPackage && `${CHANNEL.cliPackage}@${APP_VERSION}`;
    if (tool) await openStep('repair_scripts_ms', () => repairPackageScripts(project, tool));
  }

  /** The project as pages know it. */
  async function describe(path: Folder): Promise<RecentProject> {
    // open.check comes first, so a folder it turns down fails with that error and not with the one
    // below.
    const record = await recents.find(await open.check(path));
    if (!record) throw new Refusal('This project is no longer in your list.');
    return home.describe(record);
  }

  /** The film of a new project begins with what the person brought; nobody did that by hand, so it is no step. */
  async function beginFilm(path: Folder, files: readonly ProjectPath[]) {
    const project = await open.check(path);
    // May give no page for these files, and then the project's film is left untouched.
    const page = await pageOfMedia(project, (await describe(project)).name, files);
    if (page !== undefined) await histories.amend(project, [FILM_PAGE], () => writeInside(project, FILM_PAGE, page));
  }

  return {
    beginFilm,
    folder,
    recents,
    open,
    home,
    maker,
    placeForNew,
    warm,
    stills,
    moves,
    watches,
    renames,
    imports,
    reads,
    notes,
    mover,
    account,
    workspaces,
    ownFolders,
    foundPosters: createFoundPosters(),
    snoozes: createSnoozes(recents, () => emit('projects:changed', null)),
    isBusy,
    // The joint is asked at the time of the call; until some concern offers a rename with undo,
    // the plain one is used.
    renameWithUndo: (project: Folder, name: string) => (joints.ask('renameWithUndo') ?? renames.rename)(project, name),
    /** A project that lies packed on the web becomes one of the person's own. */
    async openArchive(...args: Parameters<ReturnType<typeof createArchiveOpener>>) {
      // Loaded on the first use, so that the app's start does not pay for it. Later calls get the
      // same module but build a new opener.
      const { createArchiveOpener } = await import('@vantora/projects/links/openArchive.ts');
      return createArchiveOpener({ placeForNew, recents, recordReceived: received.record })(...args);
    },
    posters: createPosters({
      projects: { describe, isBusy, recents, stills },
      filmPages,
      stamp: settling.stamp,
      async whenSeen() {
        // Its page asks for the project first, and tells only later that it waits for the picture.
        const untilAsked = openedAt + asksWithinMs - performance.now();
        // If a page asked at 10000 and it is now 10400, 10000 + 1500 - 10400 leaves 1100 ms to
        // wait; at 12000 the rest is negative and nothing is waited for. Before any page has
        // asked, openedAt is -Infinity, which also means no wait. The timer does not keep the
        // process alive.
        if (untilAsked > 0) await wait(untilAsked, undefined, { ref: false });
        await firstPicture.shown();
      },
      addressOf,
      emit,
      shell,
    }),
    moved,
    describe,

    async list(): Promise<RecentProject[]> {
      let list = await withoutLessonProjects(await home.list(), folder.path, reads);
      // In turn, not side by side: a later listener gets the list as the earlier ones have changed
      // it.
      for (const decorate of joints.listeners('projectList')) list = await decorate(list);
      return list;
    },

    /** A made project is open at once: its first request may already be on its way. */
    async present(path: Folder): Promise<RecentProject> {
      open.register(path);
      emit('projects:changed', { path });
      // Refuses a project without a record, so whoever made it must have put it in the list
      // before.
      return describe(path);
    },

    async openForPage(path: Folder): Promise<OpenedProject> {
      // Set before anything is waited for, so that whenSeen counts from the moment the page asked.
      openedAt = performance.now();
      // May return another folder than the one asked for; from here on only project is used, not
      // path.
      const project = await openStep('where_ms', () => afterMove(path));
      // Passed as a function so that the work starts only within admitWhile. A failed opening
      // throws before the project is registered as open.
      const opening = () => openProject(project, { recents, isBusy, repair });
      const { movedUp } = await openStep('open_ms', () => admitWhile(project, opening));
      open.register(project);
      joints.ask('transcribeProject')?.(project);
      const record = (await recents.find(project))!;
      // sealed, movedUp and boardFirst are present only when they apply; a page has to read a
      // missing key as no.
      return {
        ...(await home.describe(record)),
        ...(isStranger(record) && { sealed: true }),
        ...(movedUp && { movedUp }),
        ...((await isBoardHanded(project)) && { boardFirst: true }),
      };
    },
  };
}

export type ProjectService = ReturnType<typeof createProjectService>;

/**
 * The service keeps state such as openedAt and its open projects in one closure. Take it from
 * here, since a second createProjectService would know nothing of the first one's projects.
 */
export const projectsOf = oncePerApp(createProjectService);
