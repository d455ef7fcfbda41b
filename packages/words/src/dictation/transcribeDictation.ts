/*
 * Turns a recording into text by encoding it to a small mono Ogg, sending it inline or as an
 * uploaded file, and asking one model first and a second one where the first cannot serve. The
 * order matters: the length is read from the encoded bytes, and it sets the timeout of what is
 * sent afterwards. Network steps run inside the sign-in fence, which checks the account before and
 * after each. `metrics` is filled along the way, so it has something to tell after a failure too.
 * The prepared audio is shared by both models, so a take that had to become a file stays one.
 */
import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import {
  type Audio,
  postSpeech,
  soundFor,
  type SpeechAccess,
  type SpeechReply,
  whyNoAnswer,
} from '../speech/postSpeech.ts';
import { transcriptionRoute } from '../speech/speechService.ts';
import { uploadFailureWords } from '../speech/uploadFailure.ts';
import { signinFence } from './signinFence.ts';

export interface DictationParts {
  /**
   * Answering undefined is treated like a 401: the dictation ends with the sentence to sign in.
   */
  access: () => Promise<SpeechAccess | undefined>;
  /** The person that is signed in. */
  who: () => string | undefined;
  signal: AbortSignal;
  /** Grows while the take is worked on, and is told also when it fails. */
  metrics: ReportFields;
}

export interface Dictated {
  text: string;
  /** Why the second model answered. */
  fallback: string | null;
  /** The language that it heard. */
  scribeHeard?: string;
}

/** A constant rate, so that the size tells the length. */
const bytesPerSecond = 3000;
/**
 * 24k bits a second with the variable rate off makes 24,000 / 8 = 3000 bytes, which is
 * `bytesPerSecond`. Change the two together, or the length and the timeout come out wrong.
 */
const encoding = ['-vn', '-ac', '1', '-ar', '16000', '-c:a', 'libopus', '-b:a', '24k', '-vbr', 'off', '-f', 'ogg'];
const ownModel = 'zentrik-hark-1';
const otherModel = 'scribe-v2';

const answer = z.object({ data: z.object({ text: z.string(), language: z.string().nullish() }) });

const sentences: Record<number, string> = {
  401: 'Sign in to dictate.',
  402: 'The credit for dictation is used up. Add some, then record again.',
  403: 'This account cannot dictate.',
  404: 'Dictation is not offered just now.',
  429: 'The speech service is busy. Wait a moment, then record again.',
};

/**
 * A reply below 300 whose body has another shape is refused as well, with the general sentence, as
 * its status has none of its own.
 */
function readServiceAnswer({ body, status }: SpeechReply): z.output<typeof answer>['data'] {
  const read = status < 300 ? answer.safeParse(body).data?.data : undefined;
  if (!read) throw new Refusal(sentences[status] ?? 'The speech service is not working just now. Record again later.');
  return read;
}

/** Why a reply of the maker's own model sends the take on to the other one; nothing where that would not help. */
const whyOther = ({ status }: SpeechReply) =>
  status === 404 ? 'model' : status === 429 ? 'busy' : status >= 500 ? 'service' : undefined;

/** Makes text of what somebody has said into the prompt. Fails with a sentence. */
export async function transcribeDictation(
  { access, metrics, signal, who }: DictationParts,
  recording: Uint8Array,
): Promise<Dictated> {
  // Remembers the account before the encoding starts, so that a change during the encoding is
  // noticed too.
  const fence = signinFence(who, signal);
  // Adds to what the name has already, so that a second upload counts into the same `upload_ms`.
  // The time is also kept when the work fails.
  const clock = async <Result>(name: string, work: () => Promise<Result>) => {
    const began = performance.now();
    return work().finally(() => {
      metrics[name] = Math.round(performance.now() - began) + ((metrics[name] as number | undefined) ?? 0);
    });
  };

  const bytes = await clock('encode_ms', () => encode(recording, signal));
  if (!bytes.length) throw new Refusal("This recording couldn't be read. Record again.");
  // The encoding runs outside the fence, so the account is checked here before access is asked
  // for.
  fence.current();
  const seconds: Seconds = bytes.length / bytesPerSecond;
  metrics.audio_seconds = Math.round(seconds * 10) / 10;
  const allowed = await fence.fenced(access);
  if (!allowed) throw new Refusal(sentences[401]);
  // A take of 60 s is 180,000 bytes, which gives 30,000 + 60 * 500 = 60,000 ms.
  const timeoutMs = 30_000 + seconds * 500;
  // Called anew for each upload and each post, so that no two of them share a key.
  const sending = () => ({ key: randomUUID(), signal, timeoutMs });

  /** Long takes go ahead of the request, and others when the service asks for it. */
  async function send(asFile?: true): Promise<Audio> {
    const options = { ...sending(), ...(asFile && { asFile }) };
    const sent = await clock('upload_ms', () => fence.fenced(() => soundFor(allowed!, bytes, options))).catch(
      (cause: unknown) => {
        // A stop must stay a stop, and a `Refusal`, such as the fence's, has its sentence already.
        if (signal.aborted || cause instanceof Refusal) throw cause;
        throw new Refusal(uploadFailureWords(cause, 'audio'), { cause });
      },
    );
    if ('status' in sent) throw new Refusal(uploadFailureWords(`the service answered ${sent.status}.`, 'audio'));
    metrics.transport = sent.type === 'asset_id' ? 'asset' : 'inline';
    // With inline audio nothing was uploaded, so the time measured around `soundFor` would
    // mislead.
    if (sent.type === 'base64') delete metrics.upload_ms;
    return sent;
  }
  let audio = await send();

  async function ask(model: string, more: object = {}): Promise<SpeechReply> {
    // Reads `audio` when it is called, so the second post sends the file that has replaced the
    // inline audio.
    const post = () =>
      fence.fenced(() => postSpeech(allowed!, transcriptionRoute, { model, audio, ...more }, sending()));
    const reply = await post();
    // Too large as a file has no further remedy, so that reply goes back as it is. There is one
    // retry at most.
    if (reply.status !== 413 || audio.type === 'asset_id') return reply;
    audio = await send(true);
    return post();
  }

  metrics.model = ownModel;
  // No answer at all becomes undefined and leads to the second model; a stop, or a failure that
  // `whyNoAnswer` has no reason for, ends the dictation.
  const first = await clock('model_ms', () => ask(ownModel)).catch((failure: unknown) => {
    if (signal.aborted || !whyNoAnswer(failure)) throw failure;
    return undefined;
  });
  let fallback = first ? whyOther(first) : 'offline';
  if (first && !fallback) {
    // Statuses such as 401 or 402 have no fallback and are refused here, without asking the second
    // model.
    const { text } = readServiceAnswer(first);
    // It knows fewer languages, and says nothing of the others.
    if (text.trim()) return { text: text.trim(), fallback: null };
    fallback = 'language';
  }
  Object.assign(metrics, { model: otherModel, fallback });
  const reply = await clock('fallback_ms', () => ask(otherModel, { diarize: false, word_timestamps: false })).catch(
    (cause: unknown) => {
      if (signal.aborted || !whyNoAnswer(cause)) throw cause;
      throw new Refusal("The speech service can't be reached. Check your connection, then record again.", { cause });
    },
  );
  const { text, language } = readServiceAnswer(reply);
  // `fallback` is set on each path that gets here. The text may be empty, as nothing comes after
  // the second model.
  return { text: text.trim(), fallback: fallback!, ...(language && { scribeHeard: language }) };
}

/** Nothing of what holds no sound. */
const encode = (recording: Uint8Array, signal: AbortSignal): Promise<Buffer> =>
  runFfmpeg([...pipeInput(), ...encoding, 'pipe:1'], { input: recording, signal }).then(
    ({ output }) => output,
    () => {
      // ffmpeg also fails when it is stopped, and that must not pass for a recording without
      // sound.
      signal.throwIfAborted();
      return Buffer.alloc(0);
    },
  );
