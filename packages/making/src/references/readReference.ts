/*
 * Has a service describe a video that a new film follows, and remembers the answer for each state
 * of a file or each address. A call looks in the memory first, then picks who pays, submits an
 * order under a key made of content and payer, and follows the job until it ends. Long films go as
 * samples, so the times that come back are moved to those of the film. Failures become answers:
 * `missed` is forgotten so that the next call asks again, while null and `too_big` are held.
 */
import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { ReferenceReading } from '@vantora/studio-contracts/making/references.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { z } from 'zod';
import { followJob } from '../followJob.ts';
import { payerBefore } from '../payerBefore.ts';
import { submitByKey } from '../submitByKey.ts';
import { uploadAsset } from '../uploads/uploadAsset.ts';
import { mostReadBytes, readCopyOf, type Sampled, sampleSeconds } from './readCopy.ts';
import { refuseWithoutVideo } from './refuseWithoutVideo.ts';

const time = z.number().min(0);
const input = z.object({
  label: z.string().max(200),
  replaces: z.string().max(500),
  kind: z.enum(['person', 'logo', 'product', 'words', 'other']).catch('other'),
  from_s: time,
  times: z.array(z.tuple([time, time])).max(200),
});
/**
 * Serves twice: as the schema sent with the order and as the check of what comes back, so a change
 * here alters both.
 */
const reading = z.object({
  kind: z.enum(['aroll', 'motion']),
  title: z.string().max(300),
  inputs: z.array(input).max(40),
});

/** `missed`: nobody has read it; the next try may. Null: it went wrong. */
type Answer = ReferenceReading | 'too_big' | 'missed' | null;

type ReferenceSource = { file: string } | { url: string };

interface ReferenceReaderParts {
  payer: () => Payer | undefined;
  serviceAddress: () => Promise<string | undefined>;
  /** Where orders are written down: what is read belongs to no project yet. */
  records: Folder;
  signal: AbortSignal;
  pollMs?: number;
  pausesMs?: readonly number[];
}

const route = paidRoutes.reading.path;
const model = 'gemini-3.8-flash';
const longestMs = 90_000;
const types: Record<string, string> = { '.mp4': 'video/mp4', '.mov': 'video/quicktime', '.webm': 'video/webm' };
const prompt =
  'Somebody wants a video made the way this one is made. Say whether it is built on camera footage ("aroll") or of motion graphics ("motion"), give it a short title, and list what they could put something of their own in the place of: a presenter (kind "person"), a logo, a product, a line of text ("words"). For each give a short label, what it stands for, the second where it first shows, and the spans in which it shows.';

function samplesNote({ from, seconds }: Sampled): string {
  // Joins lie between samples, so there is one fewer than samples: 12 samples of 15 s have joins
  // at 15 s, 30 s and so on up to 165 s.
  const joins = from.slice(1).map((_, at) => `${(at + 1) * sampleSeconds} s`);
  return ` This video is ${from.length} samples of ${sampleSeconds} s each, taken evenly across a ${Math.round(seconds)} s film and joined in order. The jumps at ${joins.join(', ')} are joins between samples, not cuts: never count one as a shot or a cut, and never start or end a slot at one because of it. Give every time as it is in this video.`;
}

/** In the film, for a time in its samples. What ends with a sample does not reach into the next. */
const timeInFilm = ({ from }: Sampled, at: Seconds, isEnd = false): Seconds => {
  // A time on a join belongs to two samples. With samples from 0, 30 and 60 s, a span that ends at
  // 30 s ends in the second sample, at 45 s of the film; one that starts at 30 s starts in the
  // third, at 60 s. An end at 0 would give sample -1, hence the lower bound.
  const sample = isEnd ? Math.max(0, Math.ceil(at / sampleSeconds) - 1) : Math.floor(at / sampleSeconds);
  // A time at or past the end of the samples counts from the last one: a start at 180 s of 12
  // samples would otherwise look for a thirteenth.
  const known = Math.min(from.length - 1, sample);
  return from[known]! + at - known * sampleSeconds;
};

function nobodyPays(): 'missed' {
  console.warn("[reference analysis] no answer: no Zentrik API key saved, and the plan doesn't pay");
  return 'missed';
}

class TooLarge extends Error {}

/** Has a video read that a new film shall follow. */
export function createReferenceReader(parts: ReferenceReaderParts) {
  const { pausesMs, payer, pollMs = 3000, records, serviceAddress, signal } = parts;
  /** By file as it is now, or by address. */
  const answers = new Map<string, Promise<Answer>>();

  async function ask(source: ReferenceSource): Promise<Answer> {
    const paying = payer();
    if (!paying) return nobodyPays();
    if ('file' in source) await refuseWithoutVideo(source.file, signal);
    // The hash follows the content, so a file that was renamed or copied still finds its earlier
    // order. An address stands for itself.
    const what = 'file' in source ? await hashFile(source.file, (await stat(source.file)).size) : source.url;
    const keyFor = (by: PaidBy) => `reading ${what} ${by.payer === 'plan' ? by.owner : by.keyHash}`;
    // A payer who already has an order for this source is kept; choosing anew could give another
    // key and pay for the same reading twice.
    const before = await payerBefore(records, paying, keyFor);
    const chosen = before ? { by: before } : await paying.choose({ route, body: {}, headers: {} });
    if ('need' in chosen) return nobodyPays();
    const { by } = chosen;
    // Only the plan for a smaller copy is needed here, since the prompt must speak of samples. The
    // copy itself is made in `upload`.
    const copy = 'file' in source ? await readCopyOf(source.file, signal) : undefined;
    const sampled = copy?.sampled;
    const order = await submitByKey(records, keyFor(by), {
      ...{ payer: paying, route, by, pausesMs, signal },
      // Given as a function, so copying and uploading happen only if the order really has to be
      // sent.
      body: async () => ({
        model,
        video: 'url' in source ? { type: 'url', url: source.url } : await upload(source.file, copy, by, paying),
        prompt: prompt + (sampled ? samplesNote(sampled) : ''),
        response_schema: z.toJSONSchema(reading),
      }),
    });
    if ('answer' in order) console.warn('[reference analysis] no answer:', order.answer);
    if ('answer' in order || 'saved' in order) return 'missed';
    // With the usual 3000 ms between looks this makes 30 waits, 90 s in all.
    const waits = Array.from({ length: Math.floor(longestMs / pollMs) }, () => pollMs);
    const job = await followJob(paying, { route, id: order.id, by: order.by }, { pausesMs: waits, signal });
    if (typeof job !== 'object') return null;
    if (job.data.status !== 'completed') {
      // The next try is a new one: this one would only fail again.
      await order.record.clear();
      return null;
    }
    // Output that is missing or does not fit the schema throws here and becomes null in the
    // reader's catch.
    const read = reading.parse((job.data.output as { json?: unknown } | undefined)?.json);
    return sampled ? inFilm(read, sampled) : read;
  }

  async function upload(file: string, copy: Awaited<ReturnType<typeof readCopyOf>>, by: PaidBy, paying: Payer) {
    const type = types[extname(file).toLowerCase()];
    // Judged by the extension of the person's file, even if an MP4 copy would be sent, and before
    // any time goes into making one.
    if (!type) throw new Error('not a video type the analysis reads');
    const made = await copy?.make();
    try {
      const sent = made?.file ?? file;
      // Measured on what is really sent, because even the smaller copy may be over the limit.
      if ((await stat(sent)).size > mostReadBytes) throw new TooLarge();
      const how = { by, name: basename(file), type: made ? 'video/mp4' : type, serviceAddress, signal, pausesMs };
      return { type: 'asset_id', asset_id: await uploadAsset(sent, how, paying) };
    } finally {
      // The copy goes whether the upload worked or not; a file sent as it is has nothing to
      // remove.
      await made?.done();
    }
  }

  /** `again`: after a try of which nobody can say why it failed. */
  return async (source: ReferenceSource, again = false): Promise<Answer> => {
    // Outside the catch below: a file that cannot be found rejects the call instead of answering
    // null.
    const facts = 'file' in source ? await stat(source.file) : undefined;
    // Size and time of change are part of the key, so an edited file is asked about anew under the
    // same path.
    const key = JSON.stringify([source, facts?.size, facts?.mtimeMs]);
    const held = answers.get(key);
    if (held && !(again && (await held) === null)) return held;
    // While the held answer was awaited, another caller may have begun a new try. Looking again
    // lets both share it instead of paying for two.
    const newer = answers.get(key);
    if (newer && newer !== held) return newer;
    const answer = ask(source).catch((failure: unknown): Answer => {
      if (failure instanceof TooLarge) return 'too_big';
      if (!signal.aborted) noteError(failure, 'referenceAnalysis');
      return null;
    });
    // Stored before it is awaited, and with no pause since the last look, so calls that come
    // meanwhile find this promise.
    answers.set(key, answer);
    // Nobody has read it yet.
    if ((await answer) === 'missed') answers.delete(key);
    return answer;
  };
}

/**
 * Starts and ends are moved by different rules, so a span that ends on a join does not stretch
 * into the next sample. Label, kind and the rest pass unchanged.
 */
const inFilm = (read: ReferenceReading, sampled: Sampled): ReferenceReading => ({
  ...read,
  inputs: read.inputs.map(({ from_s: first, times, ...one }) => ({
    ...one,
    from_s: timeInFilm(sampled, first),
    times: times.map(([from, to]) => [timeInFilm(sampled, from), timeInFilm(sampled, to, true)]),
  })),
});
