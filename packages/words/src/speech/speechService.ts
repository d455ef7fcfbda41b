/*
 * Asks the service to write down one clip and turns the outcome into an answer or a
 * `TranscriptFailure`. `send` makes one try: it hands over the sound, posts the order and sorts
 * the reply into data or a cause, with a word on whether the trouble passes. The loop around it
 * waits and sends again while it does. Faults are limited by the number of pauses, busy replies by
 * the time waited altogether. An abort is thrown, never returned as a failure.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { TranscriptCause, TranscriptFailure } from '@vantora/studio-contracts/words/transcriptList.ts';
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import { looseWord, type LooseWord } from '../wordsFrom.ts';
import { postSpeech, soundFor, type SpeechAccess, whyNoAnswer } from './postSpeech.ts';

export interface SentSpeech {
  /** Ogg Opus. */
  bytes: Buffer;
  seconds: Seconds;
  /** None: the service hears which one it is. */
  language?: string;
}

export const transcriptionRoute = '/v3/audio/transcriptions';
/**
 * Four pauses allow five tries: after waits of 1, 2, 4 and 8 seconds, the fifth fault finds no
 * pause left and ends the loop.
 */
const pausesMs = [1000, 2000, 4000, 8000];
/** A busy service says when it has time again; nobody waits longer than this altogether. */
const busyPatienceMs = 5 * 60_000;
/**
 * Half a second for each second of sound on top of 90 seconds: a clip of 600 seconds gets 390. The
 * upload and the transcription each have this limit for themselves.
 */
const timeLimitMs = (seconds: Seconds) => 90_000 + seconds * 500;

/**
 * A missing model or list of segments is filled in, and the language may be null, but an answer
 * without `data` does not pass.
 */
const answer = z.object({
  data: z.object({
    model: z.string().default('scribe-v2'),
    language: z.string().nullish(),
    segments: z
      .array(
        z.object({
          text: z.string().default(''),
          start: z.number().optional(),
          end: z.number().optional(),
          words: z.array(looseWord).optional(),
        }),
      )
      .default([]),
  }),
});
const refusal = z.object({ error: z.object({ code: z.string() }) });

export interface ServiceAnswer {
  model: string;
  language: string | undefined;
  segments: { text: string; start?: number; end?: number; words?: LooseWord[] }[];
}

const sentences: Partial<Record<TranscriptCause, string>> = {
  key: "Zentrik can't transcribe this without a sign-in or an API key. Your current words are safe.",
  limit: 'The credit for transcriptions is used up. Add some, then try again.',
  offline: "The speech service can't be reached. Check your connection, then try again.",
  timeout: 'Transcription took too long. Try again.',
  too_long: 'This recording is too long for the speech service. Cut it into shorter files.',
  bad_audio: 'The speech service could not read the sound of this file. Choose another copy of it.',
  vendor: 'The speech service is not working just now. Try again in a few minutes.',
};

/** `retry`: the fault lies elsewhere and passes, so the recording is tried again by itself some day. */
export function speechFailure(cause: TranscriptCause): TranscriptFailure {
  const retry = ['key', 'limit', 'offline', 'vendor'].includes(cause);
  // Takes only causes that have a sentence above: for others, such as `encode`, the `!` would let
  // an undefined reason through.
  return { code: cause === 'key' ? 'no-engine' : 'failed', reason: sentences[cause]!, retry, cause };
}

/**
 * Has one part written down. A request that got lost is sent again under the same key, which the service charges once.
 */
export async function askSpeechService(
  access: SpeechAccess,
  { bytes, seconds, language }: SentSpeech,
  signal: AbortSignal,
): Promise<ServiceAnswer | TranscriptFailure> {
  const order = {
    model: 'scribe-v2',
    ...(language && { language }),
    diarize: true,
    word_timestamps: true,
  };
  // The upload and the transcription are two requests, so each has its own key. Both are made
  // outside the loop, because new ones for each try would make a repeated request look like
  // another order.
  const [key, fileKey] = [randomUUID(), randomUUID()];
  let busyMs = 0;
  for (let tries = 0; ;) {
    const reply = await send();
    signal.throwIfAborted();
    if ('data' in reply) return reply.data;
    // `tries` grows only where the service named no time of its own, so busy replies use up none
    // of the four pauses.
    const pause = reply.busyMs ?? pausesMs[tries++];
    busyMs += reply.busyMs ?? 0;
    // `busyMs` already counts the wait that would come next. If the service asks for 120 seconds
    // each time, two waits make 240; the third would make 360, over the 300 allowed, and is not
    // begun.
    if (!reply.passes || pause === undefined || busyMs > busyPatienceMs) return speechFailure(reply.cause);
    await wait(pause, undefined, { signal });
  }

  async function send(): Promise<
    { data: ServiceAnswer } | { cause: TranscriptCause; passes?: boolean; busyMs?: number }
  > {
    try {
      const sending = { key, signal, timeoutMs: timeLimitMs(seconds) };
      const audio = await soundFor(access, bytes, { ...sending, key: fileKey });
      // `soundFor` gives back a reply with a status where the upload was not taken; it goes
      // through the same checks as a reply to the transcription.
      const reply =
        'status' in audio ? audio : await postSpeech(access, transcriptionRoute, { ...order, audio }, sending);
      const { body, retryAfterMs, status } = reply;
      if (status === 429) return { cause: 'vendor', passes: true, busyMs: retryAfterMs };
      if (status >= 500) return { cause: 'vendor', passes: true };
      if (status === 401 || status === 403) return { cause: 'key' };
      if (status === 402) return { cause: 'limit' };
      if (status >= 300) {
        const code = refusal.safeParse(body).data?.error.code;
        // Without `passes` the loop stops at once, as the same request would be refused again.
        // Codes other than these two count as `vendor`.
        return { cause: code === 'too_long' || code === 'bad_audio' ? code : 'vendor' };
      }
      const read = answer.safeParse(body);
      // A good status with a body of another shape, or one that is no JSON, also ends here without
      // a second try.
      if (!read.success) return { cause: 'vendor' };
      const { language: heard, ...data } = read.data.data;
      return { data: { ...data, language: heard ?? undefined } };
    } catch (failure) {
      signal.throwIfAborted();
      const cause = whyNoAnswer(failure);
      // A failure that is neither `offline` nor `timeout` is a fault of the program and must not
      // be shown as trouble with the service.
      if (!cause) throw failure;
      // Whoever hangs once hangs again, and other recordings wait.
      return { cause, passes: cause === 'offline' };
    }
  }
}
