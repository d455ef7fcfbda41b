/*
 * Has the service speak a text into a sound file of the project, together with the time of each
 * word. `makeSpeech` submits an order under a call key, follows the job to its end, saves the
 * sound and keeps the words that `wordsOfSpeech` draws from the job's data. The order's record
 * links one call to the next: a finished one answers from what was saved, a failed one is cleared
 * so that the same key can order anew. `cloneRefusal` and `kindOfVoice` are not called from here,
 * so whoever wants their checks must ask before ordering.
 */
import type { Payer } from '@vantora/account/paying/payer.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { followJob, readJob } from '../followJob.ts';
import type { Data } from '../postJson.ts';
import { findSaved } from '../relocateFiles.ts';
import type { Refused } from '../reply.ts';
import { saveResult } from '../saveResult.ts';
import { submitByKey } from '../submitByKey.ts';
import type { VoicePages } from './voicePages.ts';

export interface SpeechWish {
  text: string;
  voice_id: string;
  speed?: number | undefined;
  language?: string | undefined;
  engine?: string | undefined;
  /** What a kind of voice is told besides. */
  [setting: string]: number | string | undefined;
}

export interface SpokenWord extends Span {
  text: string;
}

export interface Speech {
  path: ProjectPath;
  /**
   * Null where the job gave no duration, or one outside 0 to 36,000.
   */
  seconds: Seconds | null;
  words: SpokenWord[];
}

export interface SpeechParts {
  payer: () => Payer | undefined;
  serviceAddress: () => Promise<string | undefined>;
  importFile: (project: Folder, file: string, name: string, signal: AbortSignal) => Promise<ProjectPath>;
  /** As the file's transcript. */
  keepWords: (project: Folder, path: ProjectPath, words: SpokenWord[]) => Promise<unknown>;
  /**
   * Used for submitting and saving; following the job has its own steady waits.
   */
  pausesMs?: readonly number[];
}

const makeMs = 590_000;
const pollMs = 2000;
const notMade = 'Zentrik could not speak this. Try again, or change the words.';
const second = z.number().min(0).max(36_000);
const timed = z.array(z.object({ word: z.string().max(500), start: second, end: second })).max(100_000);
const characters = z.array(z.object({ text: z.string().max(20), start_time: second, end_time: second })).max(500_000);

/** What was said when: by words, or put together from characters. */
export function wordsOfSpeech({ original_characters: letters, word_timestamps: words }: Data): SpokenWord[] {
  // One entry out of bounds fails the whole list, which then counts as not given, like an empty
  // one.
  const given = timed.safeParse(words).data;
  if (given?.length) return given.map(({ end, start, word: text }) => ({ text, start, end }));
  const spans = characters.safeParse(letters).data ?? [];
  const text = spans.map((one) => one.text).join('');
  // Offsets in `text` where words begin. The first begins right after the leading space instead of
  // at its own index, so an opening quote stays with it; later punctuation goes to the word
  // before.
  const starts = [...new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)]
    .filter(({ isWordLike }) => isWordLike)
    .map(({ index }, place) => (place === 0 ? /^\s*/.exec(text)![0].length : index));
  // One walk along the letters: a long text has a hundred thousand.
  let [at, end] = [0, spans[0]?.text.length ?? 0];
  // `end` is the offset just past entry `at`, as an entry may hold several characters. The walk
  // goes forward only, so places must be asked for in rising order.
  const letterAt = (place: number) => {
    while (end <= place && at + 1 < spans.length) end += spans[++at]!.text.length;
    return spans[at]!;
  };
  return starts.map((from, place) => {
    // For ` Hi, you.` the starts are 1 and 5: the first word is cut from 1 to 5, trimmed to `Hi,`,
    // and ends when the space at 4 ends.
    const to = starts[place + 1] ?? text.length;
    const { start_time: start } = letterAt(from);
    return { text: text.slice(from, to).trimEnd(), start, end: letterAt(to - 1).end_time };
  });
}

/** Why a voice of the person's own would not speak this; nothing is sent then. */
export async function cloneRefusal(
  pages: Pick<VoicePages, 'forget' | 'readAll'>,
  { speed, voice_id }: Pick<SpeechWish, 'speed' | 'voice_id'>,
  signal: AbortSignal,
): Promise<string | undefined> {
  const find = async () => {
    const own = await pages.readAll('private', signal);
    return 'voices' in own ? own.voices.find((voice) => voice.voice_id === voice_id) : undefined;
  };
  let clone = await find();
  if (clone?.status !== 'ACTIVE' && clone) {
    // It may be ready by now.
    pages.forget();
    clone = await find();
  }
  // An unknown id passes, and so does a list that could not be read.
  if (!clone) return undefined;
  const { failure_reason: why, mode, status } = clone;
  if (status !== undefined && status !== 'ACTIVE')
    return `That clone is ${status}${typeof why === 'string' ? ` (${why})` : ''}; only an ACTIVE clone speaks.`;
  // Negated as a whole, so that NaN counts as off too; 0.75 and 1.25 themselves pass.
  const isOff = mode === 'professional' && speed !== undefined && !(speed >= 0.75 && speed <= 1.25);
  return isOff ? "A professional clone's speed is 0.75 to 1.25." : undefined;
}

/** Of a clone: how it was made. Nothing for a voice of the catalogue. */
export async function kindOfVoice(
  pages: Pick<VoicePages, 'readAll'>,
  id: string,
  signal: AbortSignal,
): Promise<string | undefined> {
  // A refused list is passed over like one without the voice.
  for (const type of ['private', 'public'] as const) {
    const all = await pages.readAll(type, signal);
    const found = 'voices' in all ? all.voices.find((voice) => voice.voice_id === id) : undefined;
    if (found) return String(found.mode ?? 'instant');
  }
  return undefined;
}

/** A voice speaks a text into a file of the project. Asked again with the same `callKey`, it is paid once. */
export async function makeSpeech(
  project: Folder,
  wish: SpeechWish,
  { callKey, signal }: { callKey: string; signal: AbortSignal },
  { importFile, keepWords, pausesMs, payer, serviceAddress }: SpeechParts,
): Promise<Speech | Refused> {
  const paying = payer();
  if (!paying) return { answer: 'Speaking needs a Zentrik account. Sign in, then try again.', need: 'key' };
  const route = paidRoutes.speech.path;
  const order = await submitByKey(project, callKey, {
    ...{ payer: paying, route, signal, timeoutMs: makeMs, pausesMs },
    body: async () => ({ ...wish }),
  });
  if ('answer' in order) return order;
  if ('saved' in order) {
    // What `keepSaved` stored at the end of an earlier call.
    const { seconds, words, ...file } = order.saved[0] as unknown as Speech & MadeFile;
    const path = await findSaved(project, file);
    if (path !== undefined) return { path, seconds, words };
    // The person has thrown it away, and wants it again.
    await order.record.clear();
    return makeSpeech(project, wish, { callKey, signal }, { importFile, keepWords, pausesMs, payer, serviceAddress });
  }

  const job = { route, id: order.id, by: order.by };
  // 590,000 / 2,000 gives 295 waits of two seconds each.
  const waits = Array.from({ length: Math.ceil(makeMs / pollMs) }, () => pollMs);
  const answer = await followJob(paying, job, { pausesMs: waits, signal });
  if (answer === 'elsewhere')
    return { answer: 'This was ordered from a different account or API key. Restore it, then try again.' };
  // The record is left alone here, so that the same `callKey` can lead back to this order.
  if (answer === 'working' || answer === 'silent')
    return { answer: 'Zentrik is still speaking this. Ask again with the same words: it won’t be charged twice.' };
  if (answer === 'gone' || answer.data.status !== 'completed') {
    // Whoever tries again wants a new one, not to hear of this one.
    await order.record.clear();
    return { answer: notMade };
  }
  const file = await saveResult(
    {
      name: `Zentrik voice ${order.id.slice(-8)}`,
      ending: '.mp3',
      endings: ['.mp3', '.wav', '.m4a', '.ogg'],
      // Reads the job anew at each call instead of reusing the address in `answer`; a job that
      // can't be read gives none.
      async link() {
        const now = await readJob(paying, job, signal);
        return typeof now === 'object' ? now.data.audio_url : undefined;
      },
    },
    { serviceAddress, signal, pausesMs, importFile: (...file) => importFile(project, ...file) },
  );
  const seconds = second.safeParse(answer.data.duration).data ?? null;
  const speech = { path: file.path, seconds, words: wordsOfSpeech(answer.data) };
  // Comes before `keepSaved`: if this throws, the record does not yet say that the speech is
  // finished.
  await keepWords(project, file.path, speech.words);
  await order.record.keepSaved([{ ...file, ...speech }]);
  return speech;
}
