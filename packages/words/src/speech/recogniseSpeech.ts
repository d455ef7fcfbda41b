/*
 * Has the service write down a file part by part. The energies of the sound give its length and
 * the places to divide it; each part is encoded, sent and answered before the next, and its words
 * are moved to the file's time. The first refusal ends the work, and words from earlier parts are
 * dropped. Speakers are numbered over the words of all parts together, and ids come last. Failures
 * to read the media become a `TranscriptFailure`, or nothing for a file that is gone; aborts and
 * other faults are thrown.
 */
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type {
  TranscriptCause,
  TranscriptFailure,
  TranscriptProgress,
} from '@vantora/studio-contracts/words/transcriptList.ts';
import { isBeingWritten } from '@vantora/system/files/isBeingWritten.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { extname } from 'node:path';
import { numberSpeakers } from '../speakers/numberSpeakers.ts';
import { createVoicePrints } from '../speakers/voicePrints.ts';
import { levelOf } from '../sound/clipLevel.ts';
import { hasNoSound, mixEnergies } from '../sound/energies.ts';
import { speechClip } from '../sound/speechClip.ts';
import { planParts, windowSeconds } from '../sound/speechParts.ts';
import { noSound } from '../speechMedia.ts';
import { withIds } from '../transcriptRecord.ts';
import type { HeardSpeech } from '../transcriptStore.ts';
import { wordsOfSegments } from '../wordsFrom.ts';
import type { SpeechAccess } from './postSpeech.ts';
import { askSpeechService } from './speechService.ts';

export interface Listening {
  /** "auto" or a code. */
  language: string;
  /** Only this stretch. */
  range?: { from: Seconds; to: Seconds } | undefined;
  signal: AbortSignal;
  /** How far the work has come, for whoever gives it up. */
  at: (stage: string) => void;
  progress?: (progress: TranscriptProgress) => void;
  /** What is known of a failure here, for the reports. */
  observe: (details: ReportFields) => void;
}

const rate = 16_000;
const stillWritten: TranscriptFailure = {
  code: 'failed',
  cause: 'writing',
  retry: true,
  reason: 'This file is still being saved. Transcription starts once it stops changing.',
};

/**
 * Has the maker's service write down what is said in a file. Only its sound leaves the computer, as a stream that takes no
 * room on the disk. Nothing comes of a file that went away.
 */
export async function recogniseSpeech(
  file: string,
  access: SpeechAccess,
  { at, language, observe, range, signal }: Listening,
): Promise<HeardSpeech | TranscriptFailure | undefined> {
  try {
    at('duration');
    const { energies, seconds } = await mixEnergies([file], [windowSeconds * rate], { sr: rate, signal });
    // The range ends no later than the file: 50 to 90 in a file of 60 seconds gives 10 seconds.
    // One that begins past the end gets a negative length.
    const stretch = range && { start: range.from, seconds: Math.min(range.to, seconds) - range.from };
    // A stretch without length is left out, so nothing is sent and the result has no words. A
    // range stays one part, whatever its length; only whole files are planned.
    const parts = stretch ? [stretch].filter((one) => one.seconds > 0) : planParts(energies[0]!, seconds);
    const heard: Omit<HeardSpeech, 'words'> = { engine: 'zentrik', model: 'scribe-v2' };
    // `chunk` remembers the part a word came from, for the speaker labels below; it is taken off
    // before the words are returned.
    const words: (Parameters<typeof withIds>[0][number] & { chunk: number })[] = [];
    for (const [number, part] of parts.entries()) {
      at('encode');
      const bytes = await speechClip([file], part, signal);
      at('service');
      const spoken = { bytes, seconds: part.seconds };
      const answer = await askSpeechService(access, { ...spoken, ...(language !== 'auto' && { language }) }, signal);
      if ('code' in answer) {
        await observeRefusal(answer, bytes, part.seconds, seconds);
        return answer;
      }
      heard.model = answer.model;
      // The first part that names a language decides for the whole file, while the model is taken
      // from the latest answer.
      if (answer.language) heard.detectedLanguage ??= answer.language;
      for (const word of wordsOfSegments(answer.segments))
        words.push({
          ...word,
          start: toMs(word.start + part.start),
          end: toMs(word.end + part.start),
          chunk: number,
        });
    }
    at('speakers');
    const numbered = await numberSpeakers(words, createVoicePrints(file, words, signal));
    // With several parts the label gets the part's number, counted from one: "A" in the second
    // becomes "2-A". A single part keeps its labels, and a word without a speaker gets no such
    // field.
    const own = numbered.words.map(({ chunk, speaker, ...word }) => ({
      ...word,
      // A label means somebody else in each part.
      ...(speaker !== undefined && { speaker: parts.length > 1 ? `${chunk + 1}-${speaker}` : speaker }),
    }));
    return { ...heard, words: withIds(own), ...(numbered.note !== undefined && { speakerNote: numbered.note }) };
  } catch (failure) {
    // Asked first, so that work somebody gave up is not taken for a damaged file.
    signal.throwIfAborted();
    if (hasNoSound(failure)) return noSound;
    if (!(failure instanceof MediaFailure)) throw failure;
    if (failure.reason === 'not-found') return undefined;
    // A half-saved file can look damaged, so this is asked before the file is blamed:
    // `stillWritten` allows another try, `unreadable` does not.
    if (await isBeingWritten(file)) return stillWritten;
    observe({ local_stage: 'duration', media_ext: extname(file).slice(1).toLowerCase(), decoder_exit: failure.code });
    return unreadable(failure);
  }

  async function observeRefusal({ cause }: TranscriptFailure, bytes: Buffer, chunk: number, all: number) {
    // Only refusals that the sound itself may explain are observed. Both tell the lengths;
    // `bad_audio` adds the file's extension and the level of the clip that was sent.
    if (cause !== 'too_long' && cause !== 'bad_audio') return;
    const lengths = { local_stage: 'chunks', chunk_s: Math.round(chunk), file_s: Math.round(all) };
    const sound = { media_ext: extname(file).slice(1).toLowerCase(), level: await levelOf(bytes) };
    observe({ ...lengths, ...(cause === 'bad_audio' && sound) });
  }
}

const toMs = (time: number) => Math.round(time * 1000) / 1000;

function unreadable(failure: MediaFailure): TranscriptFailure {
  // Only an invalid file gets the fixed sentence about damage; other reasons show ffmpeg's own
  // message. Neither is tried again.
  const cause: TranscriptCause = failure.reason === 'invalid' ? 'invalid_data' : 'encode';
  const reason =
    cause === 'invalid_data'
      ? 'The sound of this file is damaged and cannot be read. Choose another copy of it.'
      : `The sound of this file could not be read: ${failure.message}`;
  return { code: 'failed', reason, retry: false, cause };
}
