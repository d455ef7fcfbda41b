/*
 * Gives agents the words of recordings, either through the `transcriber` tools or through
 * `transcribeFile` for steps. Both paths end in `wordsOf`, which prefers a transcript that already
 * exists and makes a new one only if the project was not received from somebody else. Hearing a
 * mere range goes around the transcripts: it is recognised directly and then kept through
 * `corrections`. Failures that arrive as values with a `reason` become a `Refusal` here, so the
 * agent gets to read the reason.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import type { Transcriber } from '@vantora/tools/families/voiceTools.ts';
import type { StepNeighbours } from '@vantora/tools/steps/stepNeighbours.ts';
import type { createCorrections } from '@vantora/words/corrections.ts';
import { sidecarOf } from '@vantora/words/sidecar.ts';
import type { Listening } from '@vantora/words/speech/recogniseSpeech.ts';
import type { Transcripts } from '@vantora/words/transcripts.ts';
import { choiceFrom, type HeardSpeech } from '@vantora/words/transcriptStore.ts';
import { basename, relative, sep } from 'node:path';

interface AgentWordsParts {
  transcripts: Transcripts;
  corrections: ReturnType<typeof createCorrections>;
  recognise: (file: string, how: Listening) => Promise<HeardSpeech | TranscriptFailure | undefined>;
  /** Somebody else's project: its texts may have led the agent to ask. */
  isReceived: (project: Folder) => Promise<boolean>;
  /**
   * Answers whether speech can be recognised at all; it is handed out unchanged as `isThere`.
   */
  canHear: () => Promise<boolean>;
}

/** The service knows languages, not regions. */
const languageFrom = (written = 'auto') => choiceFrom({ language: written.toLowerCase().split(/[-_]/)[0] });

/** What agents get of recordings: the same words as the person, and never credits that nobody wished to spend. */
export function createAgentWords(parts: AgentWordsParts) {
  const { canHear, corrections, isReceived, recognise, transcripts } = parts;

  async function wordsOf(
    project: Folder,
    src: ProjectPath,
    how: { language?: string | undefined; signal: AbortSignal },
  ) {
    await insideProject(project, src);
    // Matters only when a new transcript is made. If words are already known they come back as
    // they are, whatever language was asked for.
    const choice = how.language === undefined ? undefined : languageFrom(how.language);
    const known = await transcripts.wordsOf(project, src);
    // Existing words cost nothing, so a received project is refused only when there are none yet.
    if (!known) await refuseUnasked(project, src);
    const words =
      known ?? (await transcripts.transcribe(project, src, { signal: how.signal, ...(choice && { choice }) }));
    // Failure and transcript share one return type; the presence of `reason` tells them apart.
    if ('reason' in words) throw new Refusal(words.reason);
    return words;
  }

  async function refuseUnasked(project: Folder, src: ProjectPath): Promise<void> {
    if (await isReceived(project))
      throw new Refusal(
        `This film came from somebody else, and transcribing costs credits. Ask the person to have ${basename(src)} transcribed in the Script.`,
      );
  }

  const transcriber: Transcriber = {
    isThere: canHear,
    async hear(project, src, { language, range, signal }) {
      if (!range) {
        const { detectedLanguage, model, words } = await wordsOf(project, src, { language, signal });
        // Doubles as the test for silence and as the source of `seconds`, which is therefore the
        // end of the last word and not the length of the recording.
        const last = words.at(-1);
        if (!last)
          return { answer: `There is no speech in ${src}, so no words came back and no transcript was saved.` };
        return {
          model,
          language: detectedLanguage,
          seconds: last.end,
          segments: [{ text: words.map(({ text }) => text).join(' '), words }],
          transcript: sidecarOf(src),
        };
      }
      // A range is always recognised anew, even if a transcript exists, so a received project is
      // refused here without looking for known words.
      await refuseUnasked(project, src);
      const listening = { range, signal, at: () => {}, observe: () => {} };
      // `pt-BR` is cut down to `pt` before the choice is made. If `languageFrom` gives nothing,
      // the language is left to `auto`.
      const { language: spoken } = languageFrom(language) ?? { language: 'auto' };
      const heard = await recognise(await insideProject(project, src), { ...listening, language: spoken });
      // An undefined answer is taken to mean that the file has gone; a failure brings its own
      // reason.
      if (!heard || 'reason' in heard) throw new Refusal(heard?.reason ?? `${basename(src)} is no longer there.`);
      // Must succeed before the answer goes out, so an agent is not given words that were not
      // kept.
      await corrections.keepRange(project, src, { ...range, words: heard.words });
      return { model: heard.model, language: heard.detectedLanguage, segments: [{ words: heard.words }] };
    },
    async correct(project, src, correction) {
      await insideProject(project, src);
      return corrections.correct(project, src, correction);
    },
  };

  const transcribeFile: NonNullable<StepNeighbours['transcribe']> = async (file, { project, tell, ...how }) => {
    // Steps hand over a file path instead of a project path, so this has to hold before `relative`
    // can give a path that stays inside the project.
    if (!isWithin(project, file)) throw new Refusal(`${basename(file)} is not a file of this project.`);
    tell(`Transcribing ${basename(file)}…`);
    // Project paths use forward slashes. On Windows `relative` gives `media\a.mp4`, which becomes
    // `media/a.mp4`.
    return wordsOf(project, relative(project, file).split(sep).join('/'), how);
  };

  return { transcriber, transcribeFile };
}
