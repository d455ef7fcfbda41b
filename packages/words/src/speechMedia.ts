import { hiddenFromMedia, isEpisodeSound, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { listReadable } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { createProjectMarks } from './projectMarks.ts';
import type { HashRecording } from './recordingHashes.ts';
import type { IsMusic } from './sound/musicTest.ts';

export const marksFile = '.vantora/non-speech.json';
/** When each was marked. */
const marks = createProjectMarks<number>(marksFile);
const hashedAtOnce = 4;

export const noSound: TranscriptFailure = {
  code: 'no-sound',
  reason: "This video has no sound, so there's nothing to transcribe.",
};
const notSpeech: TranscriptFailure = {
  code: 'no-words',
  reason: "This is a sound effect or music, so there's nothing to transcribe.",
};

export type SpeechMedium = { src: ProjectPath; sha: string } | { src: ProjectPath; sha: null; reason: string };

export const canSpeak = (path: ProjectPath) => ['video', 'audio'].includes(kindOf(path));

export interface SpeechMediaParts {
  hashOf: HashRecording;
  media: Pick<ProjectMediaFacts, 'factsOf'>;
  isMusic?: IsMusic;
  /** Whether words are known for a content. */
  hasWords?: (project: Folder, sha: string) => Promise<boolean>;
}

/** Which files of a project can carry speech, and which of them have nothing to write down. */
export function createSpeechMedia({ hashOf, media, isMusic, hasWords }: SpeechMediaParts) {
  const inSlot = createSlots(hashedAtOnce);

  return {
    async list(project: Folder): Promise<SpeechMedium[]> {
      const files = (await listReadable(project)).map(({ path }) => path);
      const recordings = files.filter((path) => canSpeak(path) && (!hiddenFromMedia(path) || isEpisodeSound(path)));
      const media = recordings.map((src) =>
        inSlot(async (): Promise<SpeechMedium | undefined> => {
          try {
            const sha = await hashOf(project, src);
            // Whoever lines a recording up has its words written down; until then there is nothing to tell of them.
            return isEpisodeSound(src) && !(await hasWords?.(project, sha)) ? undefined : { src, sha };
          } catch (failure) {
            const code = codeOf(failure);
            return code === 'ENOENT' ? undefined : { src, sha: null, reason: `This file cannot be read (${code}).` };
          }
        }),
      );
      return (await Promise.all(media)).filter((medium) => medium !== undefined);
    },

    /** Why there is nothing to write down; null where there may be. What cannot be probed may speak. */
    async nothingToHear(project: Folder, { src, sha }: { src: ProjectPath; sha: string }) {
      if (sha in (await marks.read(project))) return notSpeech;
      if (kindOf(src) !== 'video') return null;
      const facts = await media.factsOf(project, src);
      return facts && !facts.audio ? noSound : null;
    },

    /** Sounds that are no speech by all likelihood are not paid for unless somebody asks for their words. */
    async soundsLikeMusic(project: Folder, { src, sha }: { src: ProjectPath; sha: string }): Promise<boolean> {
      if (!isMusic || kindOf(src) !== 'audio') return false;
      const facts = await media.factsOf(project, src);
      return facts?.seconds ? isMusic(await insideProject(project, src), { sha, seconds: facts.seconds }) : false;
    },
  };
}

/** For a sound effect or music: content of this hash is never sent to be written down. */
export const markNotSpeech = async (project: Folder, sha: string) => marks.set(project, sha, Date.now());

export type SpeechMedia = ReturnType<typeof createSpeechMedia>;
