/*
 * Turns a recording into a short mono MP3, orders a voice clone from it and asks after the job
 * until it is decided. The order goes through `submitByKey`, so a call with the same `callKey`
 * picks up an earlier order instead of paying again. The record of that order is cleared only once
 * the service says that the clone failed or is gone. An abort during a pause between two questions
 * gives a PENDING result, not an error.
 */
import type { Payer } from '@vantora/account/paying/payer.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Folder, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import { readJob } from '../followJob.ts';
import type { Refused } from '../reply.ts';
import { submitByKey } from '../submitByKey.ts';

/** All that the service uses of a recording. */
const longest: Seconds = 180;
/**
 * At 128 kbit/s the 180 seconds come to about 2.9 MB, so an MP3 of the expected length stays far
 * below this.
 */
const mostBytes = 16_000_000;
const pollMs = 2000;

export interface ClonedVoice {
  voice_id: string;
  name?: string;
  status: 'ACTIVE' | 'PENDING' | 'FAILED';
  answer?: string;
}

/** Somebody's voice, as the service takes it. Nothing where the file has no sound that could be sent. */
async function sampleOf(file: string, stretches: readonly Span[], signal: AbortSignal) {
  // `atrim` keeps the original times, so `asetpts` starts each part at zero for the join. A
  // stretch from 1 to 3 becomes `[0:a]atrim=1.000:3.000,asetpts=N/SR/TB[s0]`.
  const parts = stretches.map(
    ({ end, start }, at) => `[0:a]atrim=${start.toFixed(3)}:${end.toFixed(3)},asetpts=N/SR/TB[s${at}]`,
  );
  // Two parts end in `[s0][s1]concat=n=2:v=0:a=1[all]`; they are heard in the order of
  // `stretches`, whatever their times.
  const joined = `${parts.join(';')};${parts.map((_, at) => `[s${at}]`).join('')}concat=n=${parts.length}:v=0:a=1[all]`;
  // Without stretches the joined filter would have no inputs, so the first audio track is taken
  // from its start instead.
  const what = stretches.length ? ['-filter_complex', joined, '-map', '[all]'] : ['-map', '0:a:0'];
  const { output } = await runFfmpeg(
    [
      ...fileInput(file),
      ...what,
      ...['-t', String(longest), '-ac', '1', '-ar', '44100', '-b:a', '128k', '-f', 'mp3', 'pipe:1'],
    ],
    { signal },
  );
  return output.length > 0 && output.length <= mostBytes ? output : undefined;
}

const found = z.object({ status: z.string(), name: z.string().optional(), failure_reason: z.string().optional() });

/** Makes a voice like the one in a recording; `stretches`: where that voice alone speaks. */
export async function cloneVoice(
  project: Folder,
  what: { file: string; stretches?: readonly Span[]; name: string; language?: string | undefined; callKey: string },
  payer: Payer,
  signal: AbortSignal,
): Promise<ClonedVoice | Refused> {
  const sample = await sampleOf(what.file, what.stretches ?? [], signal).catch(() => undefined);
  // The catch above swallows an abort as well; without this line it would be told as an unreadable
  // recording.
  signal.throwIfAborted();
  if (!sample) return { answer: "The recording's sound could not be read. Choose a file in which one person speaks." };
  const route = paidRoutes.clone.path;
  const order = await submitByKey(project, what.callKey, {
    ...{ payer, route, signal },
    // Called only when something is to be sent; an order that is found again needs no body.
    body: async () => ({
      mode: 'instant',
      name: what.name,
      audio: [{ type: 'base64', media_type: 'audio/mpeg', data: Buffer.from(sample).toString('base64') }],
      ...(what.language && { language: what.language }),
    }),
  });
  if ('answer' in order) return order;
  if ('saved' in order) throw new Error('A voice is no file.');
  const voice_id = order.id;
  // Has no time limit of its own: answers that decide nothing lead to another question after two
  // seconds.
  for (;;) {
    const answer = await readJob(payer, { route, id: voice_id, by: order.by }, signal);
    if (answer === 'elsewhere')
      return { voice_id, status: 'FAILED', answer: 'This voice was ordered from a different account or API key.' };
    // An answer that is a plain word or doesn't fit the schema leaves this undefined. That counts
    // as undecided, except for `gone` and `elsewhere`.
    const state = typeof answer === 'object' ? found.safeParse(answer.data).data : undefined;
    if (state?.status === 'ACTIVE') return { voice_id, name: state.name ?? what.name, status: 'ACTIVE' };
    if (state?.status === 'FAILED' || answer === 'gone') {
      // Otherwise the same `callKey` would lead back to this dead order each time.
      await order.record.clear();
      const why = state?.failure_reason ? ` (${state.failure_reason})` : '';
      const failed = `Zentrik couldn't make this clone${why}.`;
      const gone = 'Zentrik no longer has this clone. Ask for it again, and it is made anew.';
      return { voice_id, status: 'FAILED', answer: state ? failed : gone };
    }
    try {
      await wait(pollMs, undefined, { signal });
    } catch {
      // The record stays, so a later call with the same `callKey` goes on waiting for this clone.
      return {
        voice_id,
        status: 'PENDING',
        answer: `Zentrik is still making this clone (voice_id ${voice_id}); it is among the person's voices once it can speak. Don't make it again.`,
      };
    }
  }
}
