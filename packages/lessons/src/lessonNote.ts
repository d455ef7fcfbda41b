/*
 * Keeps the note in a project folder that says which lesson it belongs to, when that began and how
 * far its session is. Times are numbers in memory and ISO text on disk, and readNote and writeNote
 * convert between them. A change to the session goes through changeSession, which holds a lock on
 * the note from reading to writing.
 */
import { lessonNote } from '@vantora/projects/list/lessonProjects.ts';
import type { LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessDamaged } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import { normaliseSession, normaliseSessionPatch } from './session.ts';

/** What ties a project to its lesson. */
export interface LessonNote {
  lessonId: string;
  startedAt: Epoch;
  /** What agents have built before that is of an earlier layer. */
  layerSince: Epoch;
  session: LessonSession;
}

export const newNote = (lessonId: string): LessonNote => ({
  lessonId,
  startedAt: Date.now(),
  layerSince: Date.now(),
  session: normaliseSession({}),
});

/** Nothing for a project that is no lesson's. */
export async function readNote(project: Folder): Promise<LessonNote | undefined> {
  const text = await unlessDamaged(readInside(project, lessonNote).then(String), undefined);
  const stored = text === undefined ? undefined : await unlessDamaged(parse(text), undefined);
  // The text may be valid JSON and still be `null`; the empty object lets that fall through to the
  // checks below.
  const { lessonId, layerSince, session, startedAt } = stored ?? {};
  // A missing time becomes the text "undefined", which parses to NaN, so the note counts as none.
  const since = Date.parse(String(startedAt));
  if (typeof lessonId !== 'string' || !Number.isFinite(since)) return undefined;
  // Only the id and the start are required. Without a usable layer time, the layer is taken to
  // have begun with the lesson.
  const layerAt = Date.parse(String(layerSince));
  return {
    lessonId,
    startedAt: since,
    layerSince: Number.isFinite(layerAt) ? layerAt : since,
    session: normaliseSession(session),
  };
}

/**
 * Being async turns a syntax error into a rejected promise, which unlessDamaged is handed in place
 * of a throw.
 */
const parse = async (text: string) => JSON.parse(text) as Record<string, unknown> | null;

/**
 * Takes no lock itself. toISOString throws on a time that is not a finite number, before anything
 * is written.
 */
export async function writeNote(project: Folder, { layerSince, startedAt, ...note }: LessonNote): Promise<void> {
  const [started, since] = [startedAt, layerSince].map((at) => new Date(at).toISOString());
  await writeJsonInside(project, lessonNote, { ...note, startedAt: started, layerSince: since });
}

/** Takes over what can be used of a change. Nothing for a project that is no lesson's. */
export async function changeSession(project: Folder, change: unknown): Promise<LessonSession | undefined> {
  return withFileLock(join(project, lessonNote), async () => {
    const note = await readNote(project);
    if (!note) return undefined;
    const { session: before } = note;
    // The patch lies over the old session, so fields it doesn't carry stay, and the result is
    // normalised once more as a whole.
    const session = normaliseSession({ ...before, ...normaliseSessionPatch(change) });
    // Any other layer, earlier or later, restarts layerSince; other changes leave it alone.
    const isNewLayer = session.layer !== before.layer;
    await writeNote(project, { ...note, session, ...(isNewLayer && { layerSince: Date.now() }) });
    return session;
  });
}
