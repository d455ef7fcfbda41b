/*
 * Carries each change to a cut's graphics from the request to the files: an agent's list, a build,
 * a chosen picture, a removal, or the person's decision to go on. Most of them load the list and
 * the cut, work out a new list and hand it to `store`, which writes the record, redraws the film
 * page and refreshes the storyboard under one history key. Changes that leave the film alone go
 * through `keep` instead. Builds hold the project through `runs`, and the other writing operations
 * first ask it whether the project is idle. The one state kept in memory is the map of running
 * builds, which cancelling needs.
 */
import type { Graphic, GraphicsBuilt, GraphicsList, GraphicsView } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { readInside, removeInside, replaceUnder, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { copyFile } from 'node:fs/promises';
import { isDeepStrictEqual } from 'node:util';
import { filmPrint, readRows, recordText } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { refreshBoard } from './board/refreshBoard.ts';
import { buildGraphics, type BuildResult } from './build/buildGraphics.ts';
import { isGraphic } from './checkEntry.ts';
import { checkList } from './checkList.ts';
import { checkPictureFile, takePicture } from './choosePicture.ts';
import { placeGraphics } from './cutWords.ts';
import { creditsFor } from './credits.ts';
import { filmFactsOf } from './draw/drawCut.ts';
import type { ChangeFiles, GraphicsParts } from './graphicsParts.ts';
import { graphicsText, readGraphics } from './graphicsRecord.ts';
import { readProfile } from './look/footageProfile.ts';
import { mergeGraphics } from './mergeGraphics.ts';
import { overlayFor } from './overlay.ts';
import { type Cut, noCut, readCut } from './readCut.ts';
import { tieToWords } from './tieToWords.ts';
import { topProblem } from './topProblem.ts';
import { viewGraphics } from './viewGraphics.ts';

type Writes = Pick<ProjectWrites, 'change'>;

export interface GraphicsWritten {
  ok: true;
  /** What is seen in the film now. */
  drawn: string[];
  /** Their words are cut out. */
  dropped?: string[];
  /**
   * Several remarks are joined into one text; absent where there is nothing to tell.
   */
  note?: string;
}

/**
 * Changes with the same key belong to one step. The random part keeps two actions with the same
 * label from running together.
 */
const newStep = () => `graphics ${randomUUID()}`;

const held = 'Graphics are being built here. Wait until they are done.';

/** Graphics over a cut: proposed by agents, looked over and built by the person. `writes`: the person's own steps. */
export function createGraphics(parts: GraphicsParts, writes: Writes) {
  const { runs } = parts;
  // Holds an entry from the start of a build until its `finally`, one for each project folder.
  const building = new Map<Folder, AbortController>();

  const pageOf = async (project: Folder) => (await readInside(project, FILM_PAGE)).toString('utf8');

  // For actions that make no sense without a list. `write` and `settle` read the record directly,
  // since they may be the first to create it.
  async function listOf(project: Folder): Promise<Readonly<GraphicsList>> {
    const list = await readGraphics(project);
    if (!list) throw new Refusal('This cut has no graphics yet. Have some suggested first.');
    return list;
  }

  // Throws where the person acts; `write` answers the same text as a problem instead, so that an
  // agent can read it.
  async function cutOf(project: Folder): Promise<Cut> {
    const cut = await readCut(project);
    if (!cut) throw new Refusal(noCut);
    return cut;
  }

  /** Keeps the list, draws it into the film and refreshes the plan: all as one step. */
  async function store(
    project: Folder,
    list: GraphicsList,
    {
      before,
      cut,
      files = [],
      key = newStep(),
      isBuilt = false,
      label,
      writes: road,
    }: {
      cut: Cut;
      /**
       * What was stored before the edit. It is compared with the new list to find the graphics
       * whose look has changed.
       */
      before: GraphicsList | undefined;
      label: string;
      /**
       * The agent's own way of writing in `write`, the person's in all other calls.
       */
      writes: Writes;
      /**
       * Files that a build left outside the project, each with its target and a `release` for the
       * source.
       */
      files?: BuildResult['files'];
      /** The storyboard shows what has become of them. */
      isBuilt?: boolean;
      /** Joins the step of another change. */
      key?: string;
    },
  ): Promise<GraphicsWritten> {
    // Each write of one `store` call passes through here and shares label and key, so together
    // they can be undone as one step. `work` answers the paths that could not be named beforehand.
    const change: ChangeFiles = (paths, work) =>
      road.change(project, { label, coalesceKey: key, coalesceMs: null }, paths, async () => ({
        result: undefined,
        paths: await work(),
      }));
    // Null means that the file is to go: the overlay also lists files that no longer belong to the
    // film.
    const put = async (path: ProjectPath, content: string | null) => {
      await (content === null ? removeInside(project, path) : writeInside(project, path, content));
      return path;
    };

    // What the build has made must lie in the project before it can be drawn.
    if (files.length)
      await change(
        files.map(({ to }) => to),
        async () => {
          for (const { from, release, to } of files) {
            // Copies to a temporary name first, so the target is not seen half written.
            await replaceUnder(project, to, (temporary) => copyFile(from, temporary));
            // The source is let go as soon as its copy is in place. `build` releases the same
            // files again in its `finally`, so `release` has to bear a second call.
            release();
          }
          return [];
        },
      );
    const html = await pageOf(project);
    // Worked out before the change begins, because the change must name the overlay's files up
    // front.
    const overlay = await overlayFor(project, numbered(list, cut), { cut, html }, parts);
    await change([records.graphics, FILM_PAGE, records.episode, ...Object.keys(overlay.files)], async () => {
      const added: ProjectPath[] = [];
      // Which files a catalogue item brings is known only after it has been added, so they are
      // collected and reported at the end.
      for (const item of overlay.items) added.push(...(await parts.addItem(project, item)));
      for (const [path, content] of Object.entries(overlay.files)) await put(path, content);
      // Stores the look that was really drawn along with the list; the next `store` compares
      // against it.
      await put(records.graphics, graphicsText({ ...numbered(list, cut), look: overlay.look }));
      // Read again inside the change and not taken from `html`, which dates from before the
      // overlay was worked out and the items were added. Drawing over the older text would undo
      // whatever was written in between.
      const film = await pageOf(project);
      const now = overlay.over(film);
      if (now !== film) {
        await put(FILM_PAGE, now);
        // The app's own change does not make the episode an edited one.
        const rows = await readRows(project);
        // The print moves along only if it matched the page before this change. If the page had
        // already been edited, the old print stays, and the edit can still be told.
        if (rows?.film === filmPrint(film)) await put(records.episode, recordText({ ...rows, film: filmPrint(now) }));
      }
      return added;
    });

    const notes = [...overlay.notes];
    const isProposed = list.items.some(({ removed, status }) => !removed && status === 'proposed');
    // After a build the storyboard is always refreshed; otherwise only while a graphic that is not
    // removed is still proposed and the person has not skipped graphics. Removing one from a list
    // that is approved throughout therefore takes no new stills.
    if (isBuilt || (isProposed && list.settled !== 'skipped')) {
      const { height, width } = filmFactsOf(html);
      const state = {
        ...{ drawn: overlay.drawn, register: overlay.register, duration: cut.duration, width, height },
        changed: changedIds(before, { ...list, look: overlay.look }),
        fromOf: await sourcesOf(list),
      };
      // By now the list and the page are written, so a failure here becomes a note and does not
      // make the whole step fail.
      await refreshBoard(project, state, { change, takeStills: parts.takeStills }).catch((failure: unknown) => {
        noteError(failure, 'podcast-graphics-board');
        notes.push(
          `The graphics are saved, but the storyboard could not be refreshed (${(failure as Error).message}). It is taken again on the next write.`,
        );
      });
    }
    const dropped = overlay.dropped.map(({ id }) => id);
    return {
      ok: true,
      drawn: overlay.drawn.map(({ graphic }) => graphic.id),
      ...(dropped.length > 0 && { dropped }),
      ...(notes.length > 0 && { note: notes.join(' ') }),
    };
  }

  /** Nothing in the film changes. */
  const keep = (project: Folder, list: GraphicsList, step: StepInfo) =>
    writes.change(project, step, [records.graphics], async () => {
      // Writes the list as it is given: no new numbers, no drawing and no storyboard.
      await writeInside(project, records.graphics, graphicsText(list));
      return { result: undefined };
    });

  /** For the cards: what an item of the catalogue is called, and whose a Moment is. */
  async function sourcesOf({ items }: GraphicsList) {
    // The catalogue is asked for only if a graphic comes from it. If that fails, the cards merely
    // lack a title.
    const catalog = items.some(({ source }) => source.catalog) ? await parts.catalog().catch(() => []) : [];
    const credits = await creditsOf(items);
    return ({ graphic }: { graphic: GraphicsList['items'][number] }) =>
      catalog.find(({ item }) => item === graphic.source.catalog?.item)?.title ?? credits.get(graphic.id);
  }

  const creditsOf = (items: readonly Graphic[]) => creditsFor(items, parts.moments);

  async function saveAsPerson(
    project: Folder,
    label: string,
    edit: (list: GraphicsList) => GraphicsList,
    key?: string,
  ) {
    // Comes before the list is read, so that no edit starts from a list while a build is at work
    // on it.
    runs.assertIdle(project);
    const before = await listOf(project);
    const given = { before, cut: await cutOf(project), label, writes, ...(key !== undefined && { key }) };
    // `edit` runs before `store` is entered, so a refusal thrown in it leaves all files untouched.
    return store(project, edit(before), given);
  }

  return {
    catalog: parts.catalog,
    moments: parts.moments,

    /** `measure`: the footage is looked at where that was never done, which takes a while. */
    view: (project: Folder, { measure = false } = {}): Promise<GraphicsView> =>
      viewGraphics(project, { measure, creditsOf }, parts),

    /** An agent's list. Problems are its answer, and nothing is written then. */
    async write(
      project: Folder,
      input: { items: unknown; register?: unknown; accent?: unknown },
      road: Writes,
    ): Promise<GraphicsWritten | { ok: false; problems: string[] }> {
      runs.assertIdle(project);
      // Looks at the outer shape of the input first; the casts further down rely on it.
      const problem = topProblem(input);
      if (problem) return { ok: false, problems: [problem] };
      const cut = await readCut(project);
      if (!cut) return { ok: false, problems: [noCut] };
      const before = await readGraphics(project);
      // Problems in tying the entries to words are answered alone, further down: the full check
      // would only add complaints that follow from them.
      const tied = tieToWords(input.items as unknown[], cut.words);
      // Removals and approvals of the person survive here, although the agent's list does not
      // carry them.
      const merged = mergeGraphics(before?.items ?? [], tied.entries);
      const register = (input.register as GraphicsList['register']) ?? before?.register;
      // The pace measured from the footage serves the check but is not put into the list. So a
      // later measurement can still change it, unless a register was asked for.
      const pace = register ?? (await readProfile(project))?.register;
      const problems = tied.problems.length
        ? tied.problems
        : await checkList(project, merged, { cut, register: pace }, parts);
      if (problems.length) return { ok: false, problems };
      const items = merged.filter(isGraphic);
      // Example: an agent sends a built list again unchanged. Nothing is proposed, so the stage
      // stays "built"; one altered text sets it back to "proposed". An empty list counts as open.
      const isOpen = !items.length || items.some(({ removed, status }) => !removed && status === 'proposed');
      const accent = (input.accent as string | undefined) ?? before?.accent;
      // `settled` is left out on purpose of the new list: after "skipped", an agent's next list is
      // shown on the storyboard again. Entries of unknown kinds are carried over.
      const list: GraphicsList = {
        stage: isOpen ? 'proposed' : (before?.stage ?? 'proposed'),
        ...(register && { register }),
        ...(accent !== undefined && { accent }),
        items,
        ...(before?.others && { others: before.others }),
      };
      return store(project, list, { before, cut, label: 'Graphics', writes: road });
    },

    /** Makes all graphics, or one, and puts them into the film. */
    async build(project: Folder, id?: unknown): Promise<GraphicsBuilt> {
      if (id !== undefined && typeof id !== 'string') throw new Refusal('Say which graphic is to be built.');
      const list = await listOf(project);
      // A removed graphic counts as absent here, and so it cannot be built by its id.
      if (id !== undefined && !list.items.some((graphic) => graphic.id === id && !graphic.removed))
        throw new Refusal(`There is no graphic "${id}" in this cut.`);
      // From here on the `finally` below must run, or the project stays held. Nothing that waits
      // stands between this line and the `try`.
      const release = runs.hold(project, held);
      const stop = new AbortController();
      building.set(project, stop);
      // Declared outside the `try` so that the `finally` can release the files even if drawing
      // fails.
      let files: BuildResult['files'] = [];
      try {
        const [cut, html] = [await cutOf(project), await pageOf(project)];
        const register = list.register ?? (await readProfile(project))?.register;
        // `only` is undefined when all graphics are to be built.
        const work = { list, cut, html, register, only: id, signal: stop.signal };
        const { list: built, ...result } = await buildGraphics(project, work, parts);
        files = result.files;
        // The key is made here and not in `store`, because the fallback below has to write into
        // the same step.
        const [label, key] = ['Build graphics', newStep()];
        const { note } = await store(project, built, {
          ...{ before: list, cut, files, isBuilt: true, label, key, writes },
        }).catch(async (failure: Error) => {
          noteError(failure, 'podcast-graphics-draw');
          // What took minutes to make stays, and is drawn the next time.
          await keep(project, built, { label, coalesceKey: key, coalesceMs: null });
          return {
            note: `The graphics are built, but not drawn into the film yet (${failure.message}). Build again.`,
          };
        });
        const { built: done, failed, run } = result;
        return { built: done, failed, ...(run && { run }), ...(note !== undefined && { note }) };
      } finally {
        // Runs after success, failure and cancelling alike. There is no waiting in between, so no
        // other build of this project can start halfway through and lose its controller to the
        // delete.
        for (const file of files) file.release();
        parts.tellBuild(project, null);
        building.delete(project);
        release();
      }
    },
    // Only gives the signal; the build clears up after itself. Without a running build it does
    // nothing.
    cancelBuild: (project: Folder) => building.get(project)?.abort(),

    /** `pick` answers the file that the person has chosen, if any. */
    async choosePicture(
      project: Folder,
      id: unknown,
      pick: () => Promise<string | undefined>,
    ): Promise<{ cancelled?: true }> {
      if (typeof id !== 'string') throw new Refusal('Say which graphic the picture is for.');
      const check = async () => {
        const graphic = (await listOf(project)).items.find((one) => one.id === id && !one.removed);
        if (!graphic) throw new Refusal(`There is no graphic "${id}" in this cut.`);
        if (graphic.kind !== 'broll') throw new Refusal('This graphic shows words, so it takes no picture.');
      };
      // Asked before the file dialog, so that nobody picks a file in vain, and again after it,
      // since the list may have changed while the dialog was open.
      await check();
      const file = await pick();
      if (file === undefined) return { cancelled: true };
      await checkPictureFile(file);
      // The project is not held while the person chooses, so a build may have begun in the
      // meantime.
      runs.assertIdle(project);
      await check();
      const [label, key] = ['Choose a picture', newStep()];
      // No path is named up front, because `takePicture` decides it; the answer reports it. The
      // shared key joins this copy with the change of the list below.
      const copied = await writes.change(project, { label, coalesceKey: key, coalesceMs: null }, [], async () => {
        const path = await takePicture(project, file);
        return { result: path, paths: [path] };
      });
      try {
        // The chosen graphic loses its `failed` mark and its whole former source. The others are
        // returned as they were, with their own mark.
        const withPicture = (graphic: Graphic): Graphic => {
          const { failed: _, ...rest } = graphic;
          return graphic.id === id ? { ...rest, source: { picture: { path: copied.result } } } : graphic;
        };
        const edit = (list: GraphicsList) => ({ ...list, items: list.items.map(withPicture) });
        await saveAsPerson(project, label, edit, key);
      } catch (failure) {
        // `store` can fail after the list was already written. The copied picture is therefore
        // removed only if the stored list does not name it; otherwise the list would point to a
        // file that is gone.
        const isUsed = JSON.stringify(await readGraphics(project)).includes(copied.result);
        if (!isUsed) await unlessMissing(removeInside(project, copied.result));
        throw failure;
      }
      return {};
    },

    setRemoved: (project: Folder, id: string, removed: boolean) =>
      saveAsPerson(project, removed ? 'Remove a graphic' : 'Restore a graphic', (list) => {
        // Removed graphics count as present here, unlike in `build`, since restoring has to find
        // them.
        if (!list.items.some((graphic) => graphic.id === id))
          throw new Refusal(`There is no graphic "${id}" in this cut.`);
        // The flag is either true or absent, never false, and the other graphics keep theirs.
        const items = list.items.map(({ removed: before, ...graphic }) => {
          const now = graphic.id === id ? removed : before;
          return { ...graphic, ...(now && { removed: true as const }) };
        });
        return { ...list, items };
      }),

    /** The person goes on: without what is only proposed, or with all as it is. */
    async settle(project: Folder, as: 'skipped' | 'done'): Promise<void> {
      runs.assertIdle(project);
      const before = await readGraphics(project);
      // With no record yet, an empty list is made just to hold the decision, so that it is
      // remembered.
      const list: GraphicsList = { ...(before ?? { stage: 'proposed', items: [] }), settled: as };
      const label = as === 'skipped' ? 'Skip graphics' : 'Graphics are done';
      // Skipping changes the film only if there are graphics, and only then is a cut needed. In
      // the other cases the decision alone is saved.
      if (as === 'skipped' && before?.items.length)
        await store(project, list, { before, cut: await cutOf(project), label, writes });
      else await keep(project, list, { label });
    },

    /** For whoever writes the episode's page anew: the page with its graphics, and the files that belong to it. */
    async over(
      project: Folder,
      html: string,
      cut: Cut,
    ): Promise<{ html: string; files: Record<ProjectPath, string | null> }> {
      // Writes nothing: the caller gets the page and the files and must store both. A null among
      // the files means that this one is to be removed. Without a list the page comes back
      // unchanged.
      const list = await readGraphics(project);
      if (!list) return { html, files: {} };
      const { files, over } = await overlayFor(project, list, { cut, html }, parts);
      return { html: over(html), files };
    },
  };
}

export type Graphics = ReturnType<typeof createGraphics>;

/** A comment names a picture of the plan by its number. */
function numbered(list: GraphicsList, { words }: Cut): GraphicsList {
  // Numbers follow the time in the cut and not the order in the list. Example: graphics at 12 s
  // and 3 s and a removed one at 5 s become 2, 1 and no number.
  const inOrder = placeGraphics(
    list.items.filter(({ removed }) => !removed),
    words,
  ).placed.toSorted((one, other) => one.start - other.start);
  const frames = new Map(inOrder.map(({ graphic }, place) => [graphic.id, place + 1]));
  // The old number is dropped first, so a graphic that was removed or has lost its words does not
  // keep one that now belongs to another.
  const items = list.items.map(({ frame: _, ...graphic }) => {
    const frame = frames.get(graphic.id);
    return { ...graphic, ...(frame !== undefined && { frame }) };
  });
  return { ...list, items };
}

/** Another pace, and other colours of the brand, change how every graphic looks. */
function changedIds(before: GraphicsList | undefined, now: GraphicsList): Set<string> {
  // Without an earlier list the map is empty, and each graphic counts as changed. `store` passes
  // the list as it was before numbering, so a graphic that merely moved to another number does not
  // count as changed for that.
  const isSameLook = before?.register === now.register && isDeepStrictEqual(before?.look, now.look);
  const known = new Map(before?.items.map((graphic) => [graphic.id, graphic]));
  return new Set(
    now.items
      .filter((graphic) => !isSameLook || !isDeepStrictEqual(known.get(graphic.id), graphic))
      .map(({ id }) => id),
  );
}
