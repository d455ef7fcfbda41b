/*
 * Answers the pages' calls about lessons. Starting one makes its project or takes up the recorded
 * one, opens it for the page and records the start. Later calls about a project pass its folder
 * through `open.check` first and then work from the lesson and note found there. Results of checks
 * and celebrations go to the progress, while whether the film has been built is kept in the
 * session of the project's note.
 */
import { isLessonPassed, runLessonChecks } from '@vantora/lessons/checks/runChecks.ts';
import { hasBuiltSince } from '@vantora/lessons/hasBuilt.ts';
import { changeSession } from '@vantora/lessons/lessonNote.ts';
import { importLessonFile, logoTypes } from '@vantora/lessons/placeLogo.ts';
import { openingPrompt, startLesson } from '@vantora/lessons/startLesson.ts';
import type { lessonsBridge } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { lessonEvents } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import { listReadablePaths } from '@vantora/studio-server/files/projectFiles.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { track } from '@vantora/system/reports/track.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import type { LessonService } from './lessonService.ts';

/** Where the lessons' films have their logo, without its ending. */
const logo = 'assets/raduz-logo';

export function buildLessonHandlers(host: Host, lessons: LessonService): Handlers<typeof lessonsBridge> {
  const { downloads, library, progress } = lessons;
  const projects = projectsOf(host);
  const { maker, open, posters } = projects;
  const { assertProjectWritable, histories, writes } = studioOf(host);
  const noLesson = () => new Refusal('This project has no lesson.');

  /** Where the person has taken the lesson up last, if that is still one of their projects. */
  async function recordedFor(id: string): Promise<Folder | undefined> {
    // An id without a record gives undefined, and so does a folder that `open.check` rejects, so a
    // lost project does not keep the lesson from starting.
    const { projectPath } = (await progress.read()).progress[id] ?? {};
    return projectPath === undefined ? undefined : open.check(projectPath).catch(() => undefined);
  }

  // A title that leaves no folder name falls back to "Lesson".
  async function create(title: string, fill: (folder: Folder) => Promise<unknown>): Promise<Folder> {
    return (await maker.create({ name: folderNameFrom(title) || 'Lesson', fill, source: 'lesson' })).path;
  }

  return {
    'lessons:list': async () => ({
      path: await library.readPath(),
      lessons: await library.load(),
      ...(await progress.read()),
    }),
    async 'lessons:start'(_event, asked, options) {
      const id = String(asked);
      const isFresh = options?.fresh === true;
      // Only `fresh: true` passes over the recorded project; without options it is looked for.
      const recorded = isFresh ? undefined : await recordedFor(id);
      const { isResumed, lesson, missing, project } = await startLesson(id, recorded, { library, downloads, create });
      const opened = await projects.openForPage(project);
      posters.refresh(project);
      host.emit('projects:changed', { path: project });
      await progress.started(id, project);
      track('desktop_lesson_started', { lesson: id, kind: lesson.kind, resumed: isResumed, fresh: isFresh });
      // Read after the start, so a resumed project that is already built gets no opening prompt
      // again.
      const isBuilt = (await lessons.read(project))?.note.session.built;
      return { project: opened, prompt: isBuilt ? undefined : openingPrompt(lesson), missing };
    },
    'lessons:current': async (_event, project) => (await lessons.read(await open.check(project)))?.lesson ?? null,
    async 'lessons:session'(_event, folder) {
      const project = await open.check(folder);
      const { note } = (await lessons.read(project)) ?? {};
      if (!note) throw noLesson();
      // The page that would have noted it may have been closed while the agent worked.
      const isBuilt = !note.session.built && (await hasBuiltSince(project, note.layerSince));
      // Written down only while the session does not say so yet. If `changeSession` yields
      // nothing, the session read above is the answer.
      return (isBuilt && (await changeSession(project, { built: true }))) || note.session;
    },
    async 'lessons:saveSession'(_event, folder, change) {
      const session = await changeSession(await open.check(folder), change);
      if (!session) throw noLesson();
      return session;
    },
    async 'lessons:runChecks'(_event, folder, options) {
      const project = await open.check(folder);
      const { lesson, note } = (await lessons.read(project)) ?? {};
      if (!lesson || !note) throw noLesson();
      const results = await runLessonChecks(lesson, {
        project,
        startedAt: note.startedAt,
        starter: library.starterFolder(lesson),
        // A project without a history gives undefined here, not an empty list.
        steps: async () => (await histories.historyOrNone(project))?.list(),
        watch: () => lessons.watch(project),
      });
      // Counts unless `counted` is exactly false, so a call without options counts too.
      await progress.checked(lesson.id, { counted: options?.counted !== false, isPassed: isLessonPassed(results) });
      return results;
    },
    async 'lessons:chooseLogo'({ sender }, folder, sample) {
      const project = await open.check(folder);
      const shipped = join(lessons.content, 'starters/logo-sting', `${logo}.svg`);
      const filters = [{ name: 'Logos', extensions: [...logoTypes] }];
      // A browser tab gets an empty list instead of a dialog, and the call ends in null. The
      // sample logo skips this step, so tabs can use it as well.
      const choose = async () => (sender.kind === 'tab' ? [] : inDialog(() => host.shell.dialogs.open({ filters })));
      const [chosen] = sample === true ? [shipped] : await choose();
      if (chosen === undefined) return null;
      // Asked after the dialog, which may stay open for long: what matters is whether the project
      // may be written at the moment of the import. A cancelled choice does not get this far.
      assertProjectWritable(project);
      return importLessonFile(project, chosen, logo, {
        pages: async (of) => (await listReadablePaths(of)).filter((path) => /\.(?:html?|css)$/i.test(path)),
        // The import's work runs inside one labelled change of the project, and what it yields
        // travels back as `result`.
        change: (of, paths, work) =>
          writes.change(of, { label: 'Your logo' }, paths, async () => ({ result: await work() })),
      });
    },
    async 'lessons:celebrate'(_event, stage) {
      // A stage of 3 is recorded; 2.5 or the text "3" is passed over without an error.
      if (Number.isInteger(stage)) await progress.celebrated(stage);
    },
    'lessons:event'(_event, name, fields) {
      // The name becomes part of the tracked event's name, so one outside the known list is
      // refused before anything is tracked.
      if (!lessonEvents.some((known) => known === name)) throw new Refusal('Not a lesson event.');
      track(`desktop_lesson_${name}`, countable(fields));
    },
  };
}

/** Numbers and names of the lessons' own; never a path or a text of the person's. */
function countable(fields: unknown): ReportFields {
  // Of { seconds: 12, lesson: 'logo-sting', file: 'films/my film' } the first two stay; the slash
  // and the space rule out the third. Text longer than 60 characters is dropped as a whole, not
  // shortened, and missing fields give an empty record.
  return Object.fromEntries(
    Object.entries(fields ?? {}).filter(
      ([, value]) => ['number', 'boolean'].includes(typeof value) || /^[\w.-]{1,60}$/.test(String(value)),
    ),
  ) as ReportFields;
}
