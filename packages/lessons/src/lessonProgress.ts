/*
 * Keeps one record of the lessons a person has started, tried and finished, and of the stages
 * celebrated. What is read is normalised first, so callers get well-formed entries whatever the
 * file holds. Writers go through update, which reads, changes and writes under one lock; the
 * change functions return new objects and don't alter what they are given.
 */
import type { LessonList, LessonProgress } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';

type Progress = LessonList['progress'];
type Stages = LessonList['celebrated'];

const schemaVersion = 1;

/**
 * Arrays pass too; what matters is that fields can be read from it without throwing.
 */
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

function normaliseProgress(file: unknown): Progress {
  const stored = isRecord(file) && isRecord(file.lessons) ? Object.entries(file.lessons) : [];
  return Object.fromEntries(
    stored.flatMap(([id, entry]): [string, LessonProgress][] => {
      // An entry without a start is dropped alone and the others stay. Other fields that don't fit
      // are left out, or set to 0 for attempts.
      if (!isRecord(entry) || typeof entry.startedAt !== 'string') return [];
      const { attempts, doneAt, projectPath, startedAt } = entry;
      return [
        [
          id,
          {
            startedAt,
            attempts: Number.isInteger(attempts) ? (attempts as number) : 0,
            ...(typeof doneAt === 'string' && { doneAt }),
            ...(typeof projectPath === 'string' && { projectPath }),
          },
        ],
      ];
    }),
  );
}

/** Null: lessons were done before awards were counted, so none of them is new. */
function celebratedIn(file: Record<string, unknown>, progress: Progress): Stages {
  if (Array.isArray(file.celebrated)) return file.celebrated.filter((stage) => Number.isInteger(stage));
  // With no list stored, a finished lesson gives null, and none finished gives an empty list, from
  // which awards can be counted.
  return Object.values(progress).some(({ doneAt }) => doneAt !== undefined) ? null : [];
}

/** How far the person is with the lessons. */
export function createLessonProgress(file: string) {
  async function read(): Promise<Pick<LessonList, 'progress' | 'celebrated'>> {
    const stored = await readKept(file, {});
    const progress = normaliseProgress(stored);
    return { progress, celebrated: celebratedIn(stored, progress) };
  }

  /** One after another. `celebrate` gets the new progress as well. */
  async function update(
    change: (progress: Progress) => Progress,
    celebrate: (stages: Stages, progress: Progress) => Stages = (stages) => stages,
  ): Promise<Progress> {
    // The read has to be inside the lock: with an earlier copy, two updates at once would each
    // write back their own and lose the other's change.
    return withFileLock(file, async () => {
      const before = await read();
      const lessons = change(before.progress);
      const celebrated = celebrate(before.celebrated, lessons);
      // Null is left out of the file, so the next read works it out again. An empty list is truthy
      // and is written, which keeps lessons finished later from looking like old ones.
      await writeKept(file, { schemaVersion, lessons, ...(celebrated && { celebrated }) });
      return lessons;
    });
  }

  // Where `change` gives undefined, the progress stays as it was.
  const updateLesson = (id: string, change: (before: LessonProgress | undefined) => LessonProgress | undefined) =>
    update((progress) => {
      const now = change(progress[id]);
      return now ? { ...progress, [id]: now } : progress;
    });

  return {
    read,
    update,
    // The order of the spread matters: 0 attempts and the present time serve only a new lesson,
    // the old entry overrides them, and the project path is replaced each time.
    started: (id: string, projectPath: Folder) =>
      updateLesson(id, (before) => ({ attempts: 0, startedAt: new Date().toISOString(), ...before, projectPath })),
    /** `counted`: the person has asked for the checks. */
    checked: (id: string, { counted, isPassed }: { counted: boolean; isPassed: boolean }) =>
      updateLesson(id, (before) => {
        // A lesson that was not started has no entry, and checking it doesn't make one.
        if (!before) return undefined;
        // The first pass sets the time. Later checks keep it, even failed ones, though counted
        // ones still add to the attempts.
        const doneAt = before.doneAt ?? (isPassed ? new Date().toISOString() : undefined);
        return { ...before, attempts: before.attempts + Number(counted), ...(doneAt !== undefined && { doneAt }) };
      }),
    // The set keeps a stage from being listed twice. Coming from null, the list begins with this
    // stage alone.
    celebrated: (stage: number) =>
      update(
        (progress) => progress,
        (stages) => [...new Set([...(stages ?? []), stage])],
      ),
    /** A lesson's project lies elsewhere now. */
    async moved(from: Folder, to: Folder) {
      const { progress } = await read();
      const isThere = ({ projectPath }: LessonProgress) =>
        projectPath !== undefined && pathKey(projectPath) === pathKey(from);
      // Looks without the lock first, so that moving a folder of no lesson writes nothing. update
      // then reads afresh and tests each entry again, since the file may have changed in between.
      if (!Object.values(progress).some(isThere)) return;
      await update((now) =>
        Object.fromEntries(
          Object.entries(now).map(([id, entry]) => [id, isThere(entry) ? { ...entry, projectPath: to } : entry]),
        ),
      );
    },
  };
}
