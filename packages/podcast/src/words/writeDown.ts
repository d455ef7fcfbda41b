/** Has the words of a recording session written down, part by part. */
import type { PodcastNeed, PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { mixEnergies } from '@vantora/words/sound/energies.ts';
import { planParts, windowSeconds } from '@vantora/words/sound/speechParts.ts';
import type { Listening } from '@vantora/words/speech/recogniseSpeech.ts';
import { timedWords } from '@vantora/words/transcriptRecord.ts';
import type { HeardSpeech } from '@vantora/words/transcriptStore.ts';
import { parseWordsFile, wordsFilesOf } from '@vantora/words/wordsFile.ts';
import { readdir, readFile, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { sessionKey, type SessionWords } from './sessionWords.ts';

/**
 * Voices are told apart within one part only, so parts are long; each is kept as it comes, so that a stop costs one of them
 * at most.
 */
const longestPart: Seconds = 1800;
/**
 * Sets both the decoding rate and the window length in `listen`, so one energy value covers
 * `windowSeconds`; the two uses must change together.
 */
const sampleRate = 16_000;

/** What came before parts had a model's name with them. */
const oldestModel = 'scribe-v2';

export class WordsRefusal extends Refusal {
  /** What the person must give first. */
  readonly need: PodcastNeed | undefined;
  constructor(sentence: string, need?: PodcastNeed) {
    super(sentence);
    this.need = need;
  }
}

interface WritingParts {
  cameras: CameraRecord;
  /** Where the recordings themselves are; nothing while they are away, or not this person's. */
  originals: ((rel: string) => string) | undefined;
  /** The file to listen to. */
  pathOf: (rel: string) => string;
  /**
   * Goes into every word and into the key of each kept part, so it must answer the same on the
   * next run, or no kept part is found.
   */
  srcOf: (rel: string) => ProjectPath;
  /**
   * Times in the answer must be on the whole file's clock, not the range's: nothing later adds
   * where the part begins.
   */
  recognise: (file: string, how: Listening) => Promise<HeardSpeech | TranscriptFailure | undefined>;
  signal: AbortSignal;
  report: (progress: PodcastProgress) => void;
}

const part = z.object({
  words: z.array(z.object({ text: z.string(), start: z.number(), end: z.number(), speaker: z.string().optional() })),
  models: z.array(z.string()),
});
/**
 * Parts stay unchecked here and are checked one by one in `get`, so a damaged one is heard again
 * without losing the others.
 */
const checkpoint = z.object({ schema: z.literal(1), chunks: z.record(z.string(), z.unknown()) });
type Part = z.infer<typeof part>;

/** Parts that were written down before. An old one is a plain list of words. */
async function openCheckpoint(project: Folder) {
  const chunks = { ...(await readRecord(project, records.transcribing, checkpoint))?.chunks };
  return {
    get(key: string): Part | undefined {
      const kept = chunks[key];
      return part.safeParse(Array.isArray(kept) ? { words: kept, models: [oldestModel] } : kept).data;
    },
    async set(key: string, heard: Part): Promise<void> {
      chunks[key] = heard;
      await writeJsonInside(project, records.transcribing, { schema: 1, chunks });
    },
  };
}

/**
 * Takes each recording's words from a file beside it or else from `listen`, moves them from the
 * recording's clock to the session's, and sorts them once all are in.
 */
export async function writeDownSession(project: Folder, parts: WritingParts): Promise<SessionWords> {
  const { cameras, originals, srcOf } = parts;
  const kept = await openCheckpoint(project);
  const models = new Set<string>();
  const words: SessionWords['words'] = [];
  let language: string | undefined;
  let chunks = 0;
  for (const { rel, start } of cameras.analysis.session.audio) {
    // A words file that could be read wins even when it holds no words; `listen` runs only where
    // none was found.
    const heard = (originals && (await besideRecording(originals(rel)))) ?? (await listen(parts, rel, kept));
    for (const model of heard.models) models.add(model);
    language ??= heard.language;
    const src = srcOf(rel);
    // Fixed before the inner loop, because `chunks` grows inside it. If the first recording has
    // words in parts 0 and 1, `chunks` is 2 and part 0 of the next becomes 2, so voices of
    // different parts never share a number.
    const before = chunks;
    for (const [index, word] of timedWords(heard.words).entries()) {
      const chunk = before + word.chunk;
      chunks = Math.max(chunks, chunk + 1);
      // `index` and `id` count from 0 again in each recording, so a word is only told apart
      // together with its `src`. A word at 3.2 in a recording that starts at 12.5 gets 15.7.
      words.push({
        ...{ ...word, chunk, src, index, id: `w${index}` },
        ...{ start: toMs(word.start + start), end: toMs(word.end + start) },
      });
    }
  }
  // Reached only when every recording is through: a refusal or a stop leaves the parts for the
  // next attempt.
  await removeInside(project, records.transcribing);
  return {
    schema: 1,
    key: sessionKey(cameras),
    engine: [...models].toSorted().join('+') || 'unknown',
    diarize: words.some(({ speaker }) => speaker !== undefined),
    words: words.toSorted((a, b) => a.start - b.start),
    ...(language && { language }),
    notes: [],
  };
}

const toMs = (time: Seconds) => Math.round(time * 1000) / 1000;

type PartWord = Omit<TranscriptWord, 'id'> & { chunk: number };
/**
 * Times here are still on the recording's own clock, and `chunk` counts within this recording
 * only.
 */
interface HeardFile {
  words: PartWord[];
  models: string[];
  language?: string | undefined;
}

/** Words that came with the recording cost nothing. */
async function besideRecording(file: string): Promise<HeardFile | undefined> {
  const names = (await unlessMissing(readdir(dirname(file)))) ?? [];
  for (const name of wordsFilesOf(basename(file), names)) {
    const read = parseWordsFile(name, await readFile(join(dirname(file), name), 'utf8'));
    const owner = read?.audio && basename(read.audio);
    // A words file that names another recording is passed over only if that recording lies in the
    // same folder; a name that is not found there does not rule it out.
    const isOthers = owner !== undefined && owner !== basename(file) && names.includes(owner);
    if (!read || isOthers) continue;
    // The whole file counts as one part, so its speakers hold from beginning to end.
    const words = read.words.map(({ id: _, ...word }) => ({ ...word, chunk: 0 }));
    return { words, models: ['file'], language: read.detectedLanguage };
  }
  return undefined;
}

async function listen(
  { pathOf, recognise, report, signal, srcOf }: WritingParts,
  rel: string,
  kept: Awaited<ReturnType<typeof openCheckpoint>>,
): Promise<HeardFile> {
  const file = pathOf(rel);
  const { energies, seconds } = await mixEnergies([file], [windowSeconds * sampleRate], { sr: sampleRate, signal });
  const parts = planParts(energies[0]!, seconds, longestPart);
  // Recorders call their files alike, and end them at the same length.
  const owner = `${srcOf(rel)} ${(await stat(file)).size}`;
  const heard: HeardFile = { words: [], models: [] };
  for (const [chunk, { start, seconds: length }] of parts.entries()) {
    report({ step: 'words', done: chunk, total: parts.length, label: rel });
    const range = { from: start, to: start + length };
    // The range belongs to the key, as in "1800.00-3595.50": when the plan cuts elsewhere, old
    // parts no longer match and are heard again.
    const key = `${owner} ${start.toFixed(2)}-${range.to.toFixed(2)}`;
    let known = kept.get(key);
    if (!known) {
      known = await hearPart(file, range);
      // Awaited before the next part begins, so whatever fails later finds this one kept.
      await kept.set(key, known);
    }
    heard.models.push(...known.models);
    heard.words.push(...known.words.map(({ speaker, ...word }) => ({ ...word, ...(speaker && { speaker }), chunk })));
  }
  return heard;

  async function hearPart(from: string, range: { from: Seconds; to: Seconds }): Promise<Part> {
    const answer = await recognise(from, { language: 'auto', range, signal, at: () => {}, observe: () => {} });
    // Comes before the answer is looked at, so that a stop is not told to the person as a missing
    // file or a failure.
    signal.throwIfAborted();
    if (!answer) throw new WordsRefusal(`${rel} is not there any more. Put it back, then try again.`);
    if ('words' in answer) {
      heard.language ??= answer.detectedLanguage;
      return {
        words: answer.words.map(({ text, start, end, speaker }) => ({ text, start, end, ...(speaker && { speaker }) })),
        models: [answer.model],
      };
    }
    // Silence is a result, not a failure: the empty part is kept and not heard again, and it adds
    // no model to `engine`.
    if (answer.code === 'no-words' || answer.code === 'no-sound') return { words: [], models: [] };
    throw new WordsRefusal(answer.reason, needOf(answer));
  }
}

/**
 * The code is looked at before the cause, so a missing engine asks for a transcriber whatever the
 * cause says. Undefined means that the refusal has only its sentence.
 */
function needOf({ cause, code }: TranscriptFailure): PodcastNeed | undefined {
  if (code === 'no-engine') return 'transcriber';
  return cause === 'key' ? 'key' : cause === 'limit' ? 'credits' : undefined;
}
