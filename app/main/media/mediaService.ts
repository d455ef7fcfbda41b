/*
 * Runs imports for the app and keeps track of them, so that a page can stop its own and a quit can
 * stop them all. `importFor` serves pages: it adds progress events and a stop by id, then calls
 * `importInto`, which holds the project, runs `importAssets` and tells the hearers. The quit hooks
 * read the same `running` set. Library, media list and project scenes are created here too, so
 * that they are shared.
 */
import { turnWrites } from '@vantora/studio-server/files/turnWrites.ts';
import type { HandedFile } from '@vantora/media/readHandover.ts';
import { admitWhile } from '@vantora/projects/projectHolds.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { ImportAnswer, ImportOptions, OneUndo } from '@vantora/studio-contracts/media/importRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createMediaLibrary } from '@vantora/media/mediaLibrary.ts';
import { createMediaList } from '@vantora/media/mediaList.ts';
import { createProjectScenes } from '@vantora/projects/projectScenes.ts';
import { importAssets, type ImportRequest } from '@vantora/media/importAssets.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';

/**
 * Accepts `one-undo:a1` and, with parts before it, `scene:one-undo:a1`. The last part has 1 to 64
 * characters; `isShort` limits the whole key to 200.
 */
const keyPattern = /^(?:[\w-]+:)*one-undo:[\w-]{1,64}$/;
const isShort = (text: unknown): text is string => typeof text === 'string' && text !== '' && text.length <= 200;

/** The step that an import joins, when a page names one in due form. */
function oneUndoOf(value: unknown): OneUndo | undefined {
  // The value comes from a page and may be anything. `null` becomes an empty object, and a plain
  // string or number simply has no `key`.
  const { key, label } = (value ?? {}) as Record<string, unknown>;
  return isShort(key) && keyPattern.test(key) && isShort(label) ? { key, label } : undefined;
}

export const stepOf = (undo: unknown): Partial<StepInfo> => {
  const one = oneUndoOf(undo);
  // An empty step leaves the import its own label.
  return one ? { label: one.label, coalesceKey: one.key, coalesceMs: null } : {};
};

/**
 * `ended` settles when the import does and never rejects, so a quit can wait for it without
 * handling its failure.
 */
interface Running {
  stop: AbortController;
  began: number;
  ended: Promise<unknown>;
}

/** Whoever quits a moment after a drop is not asked about it. */
const askedAfterMs = 2000;

function createMediaService(host: Host) {
  const { firstPicture, media, received, writes } = studioOf(host);
  const running = new Set<Running>();
  // Only imports that were given an id, so that `stop` can find them. `running` holds all of them.
  const named = new Map<string, AbortController>();
  const hearers: ((project: Folder, answer: ImportAnswer) => void)[] = [];

  /** Stops with the quit, and when `signal` says so. `inTurn`: for an agent at work, whose turn it then belongs to. */
  async function importInto({ inTurn, ...request }: ImportRequest & { inTurn?: true }): Promise<ImportAnswer> {
    const stop = new AbortController();
    // Either signal ends the import: the quit through `stop`, the caller through its own.
    const signal = AbortSignal.any([stop.signal, ...(request.signal ? [request.signal] : [])]);
    const importing = admitWhile(request.project, () =>
      importAssets(inTurn ? turnWrites : writes, { ...request, signal }),
    );
    const entry = { stop, began: Date.now(), ended: importing.catch(() => undefined) };
    // Entered before the first wait, so a quit finds an import that has only just begun.
    running.add(entry);
    const answer = await importing.finally(() => running.delete(entry));
    // Reached only when the import succeeded. A hearer that throws is reported and spoils neither
    // the answer nor the hearers after it.
    for (const hear of hearers) {
      try {
        hear(request.project, answer);
      } catch (failure) {
        noteError(failure, 'onImported');
      }
    }
    return answer;
  }

  host.quit.hold({
    name: 'imports',
    // An import begun 1.5 seconds ago does not raise the question; one begun 3 seconds ago does.
    // Without the question it is still stopped by the step below.
    holds: () => [...running].some(({ began }) => Date.now() - began > askedAfterMs),
    question: 'Media is still coming into a film. Quit and leave it out?',
    keep: 'Keep importing',
  });
  host.quit.step('work', 'imports', async () => {
    // All are stopped first and then waited for together, so each can remove its room before the
    // app ends.
    for (const { stop } of running) stop.abort();
    await Promise.all([...running].map(({ ended }) => ended));
  });

  return {
    importInto,
    /** Small files that the person has used, of all projects. */
    library: createMediaLibrary(join(host.paths.data, 'library')),
    list: createMediaList({
      media,
      keptIn: join(host.paths.data, 'media-facts.json'),
      whenQuiet: firstPicture.shown,
      onLearned: (project) => host.emit('media:learned', { projectPath: project }),
    }),

    /** What a page asks for: told about while it runs, and stopped with `stop` or when the page goes. */
    async importFor(
      { signal }: { signal: AbortSignal },
      project: Folder,
      files: readonly HandedFile[],
      { id, undo, folder }: ImportOptions = {},
    ): Promise<ImportAnswer> {
      const stop = new AbortController();
      // The project is part of the key, because two projects may use the same id.
      const key = `${project}\n${id}`;
      if (id !== undefined) named.set(key, stop);
      try {
        return await importInto({
          project,
          files,
          folder,
          step: stepOf(undo),
          signal: AbortSignal.any([signal, stop.signal]),
          onProgress: (progress) =>
            id !== undefined && host.emit('assets:importProgress', { projectPath: project, id, ...progress }),
        });
      } catch (failure) {
        // Only `stop` by id turns the failure into an empty answer: the person wanted it. When the
        // page goes or the app quits, the failure is thrown.
        if (!stop.signal.aborted) throw failure;
        return { files: [], notes: [] };
      } finally {
        named.delete(key);
      }
    },
    scenes: createProjectScenes({ writes, carryReceived: received.carry }),
    // An id that is unknown or already finished does nothing.
    stop: (project: Folder, id: string) => named.get(`${project}\n${id}`)?.abort(),

    /** After files have come in: time to write down what is said in them, and the like. */
    onImported: (hear: (project: Folder, answer: ImportAnswer) => void) => void hearers.push(hear),
  };
}

export type MediaService = ReturnType<typeof createMediaService>;

export const mediaOf = oncePerApp(createMediaService);
