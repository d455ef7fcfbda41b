import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { readInside, removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { timedWords } from './transcriptRecord.ts';

/** The path without its last ending: "talk.take2.mp4" gives "talk.take2", "a.b/clip" stays. */
export const stemOf = (path: ProjectPath) => path.replace(/\.[^./\\]+$/, '');

export const sidecarOf = (recording: ProjectPath): ProjectPath => `${stemOf(recording)}.transcript.json`;

/** Whom the words beside a recording belong to; nothing where there are none. */
async function ownerOf(project: Folder, sidecar: ProjectPath): Promise<unknown> {
  const text = await unlessMissing(readInside(project, sidecar));
  return text && (JSON.parse(text.toString('utf8')) as { audio?: unknown }).audio;
}

/**
 * Writes the words beside their recording, for agents and people to read; without words they go. Answers the file's path.
 * Never fails: the app itself does without. Recordings that differ in their ending alone share the file, so one without
 * words leaves the other's alone.
 */
export async function saveSidecar(
  project: Folder,
  recording: ProjectPath,
  { language = null, words }: { language?: string | null; words: readonly TranscriptWord[] },
  { overwrite = true } = {},
): Promise<ProjectPath | null> {
  const sidecar = sidecarOf(recording);
  try {
    const timed = timedWords(words);
    if (timed.length) {
      await writeJsonInside(project, sidecar, { audio: recording, language, words: timed }, { exclusive: !overwrite });
      return sidecar;
    }
    if (overwrite && (await ownerOf(project, sidecar)) === recording) await removeInside(project, sidecar);
  } catch (failure) {
    if (codeOf(failure) !== 'EEXIST') noteError(failure, 'saveSidecar', { sidecar });
  }
  return null;
}
