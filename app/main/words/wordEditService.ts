/*
 * Joins transcripts, sound levels, captions and the word thread into one service for edits by
 * words, built once per app. `wordsOf` and `levelsOf` supply the edits with their material and are
 * also offered to others. Heavy questions go through the `ask` of the word thread, which the edits
 * and the following of captions share.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { createCaptionsFollow } from '@vantora/words/captions/captionsFollow.ts';
import { nameSpeaker, type NamedSpeaker } from '@vantora/words/edits/speakerHints.ts';
import { createWordEdits } from '@vantora/words/edits/wordEdits.ts';
import { createRecordingPeaks, mostKept } from '@vantora/words/sound/levelBins.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { captionPartsOf } from './captionService.ts';
import { transcriptsOf } from './transcriptService.ts';
import { wordThreadOf } from './wordThreadService.ts';

/** Edits by words, for the pages and for agents. */
export const wordEditsOf = oncePerApp((host: Host) => {
  const { pages } = transcriptsOf(host);
  // A recording without a transcript gives an empty list, so the edits need no case for missing
  // words.
  const wordsOf = async (project: Folder, recording: ProjectPath) =>
    (await pages.words(project, recording))?.words ?? [];
  const peaksOf = createRecordingPeaks();
  // The path is checked on each call, before any sound is read.
  const levelsOf = async (project: Folder, recording: ProjectPath) =>
    peaksOf([await insideProject(project, recording)]);
  const { ask, warm } = wordThreadOf(host);
  const followCaptions = createCaptionsFollow({ ...captionPartsOf(host), ask });
  return {
    ...createWordEdits({ wordsOf, levelsOf, ask, followCaptions }),
    wordsOf,
    levelsOf,
    /** An hour of sound takes seconds to be heard. */
    prepare(project: Folder, recordings: readonly ProjectPath[]) {
      warm();
      // Warms up no more recordings than `mostKept`. Nobody waits for these reads, so their
      // failures are swallowed here; a later edit calls `levelsOf` again and meets the problem
      // itself.
      for (const recording of recordings.slice(0, mostKept)) levelsOf(project, recording).catch(() => undefined);
    },
    async nameSpeaker(project: Folder, named: NamedSpeaker) {
      const answer = await nameSpeaker(project, named, () => wordsOf(project, named.src));
      const recording = (await pages.list(project)).find(({ src }) => src === named.src);
      // Pages hear of the new name only after it has been given. A recording that is not in the
      // list, or has no hash yet, causes no event, but the answer is returned all the same.
      if (recording?.sha) host.emit('transcripts:changed', { projectPath: project, sha: recording.sha });
      return answer;
    },
  };
});
