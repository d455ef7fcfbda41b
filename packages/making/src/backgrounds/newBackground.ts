/*
 * Prices and makes a picture or a video to stand behind a person in a clip. `makeBackground`
 * derives a key from the clip's content and the wish, lets the agent, if there is one, describe a
 * frame of the clip, and then orders either one picture or the takes that `makeTakes` asks for.
 * Each finished order is moved into the work's folder; for videos, callbacks match a background to
 * the clip and judge it. The orders of one call share a set of keys, which `forget` later uses to
 * clear their records. `backgroundPriceOf` plans takes from the same span and camera moves, so
 * that the price told fits what is ordered.
 */
import { paidCallRecord } from '@vantora/account/paying/paidCallRecord.ts';
import type { FastAgent } from '@vantora/agents/processes/fastAgents.ts';
import { parseObject } from '@vantora/agents/parsers/parser.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { defaultImageModel } from '@vantora/studio-contracts/making/prices.data.ts';
import { imagePrice, videoPrice } from '@vantora/studio-contracts/making/prices.ts';
import { defaultVideoModel, videoModels } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, Seconds, Size, Span } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { readVideoPicture } from '@vantora/studio-server/media/videoPicture.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash } from 'node:crypto';
import { copyFile, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { creationKinds } from '../creationKinds.ts';
import { bringOrder, type MakingRoute } from '../orders.ts';
import { clipMoves } from './clipMoves.ts';
import { matchLook } from './lookMatch.ts';
import type { RemovalParts } from './removeByService.ts';
import { type Look, lookOf, lookQuestion, platePrompt, takeQuestion } from './plate.ts';
import { makeTakes, planTakes, takesOf, type TakeWish } from './takes.ts';

export interface BackgroundWish extends Size {
  /** What shall be behind them. */
  prompt: string;
  kind: 'video' | 'image';
}

export interface BackgroundWork {
  /** Of the person before whom it shall lie. */
  file: string;
  /** What the film plays of it. */
  span: Span;
  wish: BackgroundWish;
  /** An empty one. */
  folder: string;
  signal: AbortSignal;
  /** Of the work. */
  onProgress: (share: number) => void;
}

/**
 * Without `agent` no look is asked for and `refuse` is not handed on, so a prompt then carries
 * only the wish.
 */
export interface BackgroundParts extends RemovalParts {
  /** Looks at pictures; without it only black takes are told apart. */
  agent?: Pick<FastAgent, 'turn'> | undefined;
}

const waitMs = 15 * 60_000;
const late =
  'The background took longer than 15 minutes, so it was stopped. Ask for the same once more to go on with it; it is not paid twice.';
const judgeMs = 60_000;
/** Of the shapes that the service makes. */
const shapes = { video: ['16:9', '9:16', '1:1', '4:3', '3:4', '21:9'], image: ['16:9', '9:16', '1:1'] };

/**
 * Compares proportions by logarithm, so twice as wide is as far off as half as wide. A wish of
 * 1080 × 1350 (0.8) gets 3:4 as a video (0.06 off, against 0.22 for 1:1), but 1:1 as a picture,
 * where 3:4 is not offered.
 */
function nearestShape({ height, width }: Size, kind: BackgroundWish['kind']): string {
  const distance = (shape: string) => {
    const [wide, high] = shape.split(':').map(Number) as [number, number];
    return Math.abs(Math.log((wide / high) * (height / width)));
  };
  return shapes[kind].toSorted((one, other) => distance(one) - distance(other))[0]!;
}

/** In credits of the plan. `most`: when every take has to be made again, for it never comes to more. */
export interface BackgroundPrice {
  credits: number;
  most: number;
}

export async function backgroundPriceOf(
  { file, span, wish }: Pick<BackgroundWork, 'file' | 'span'> & { wish: Pick<BackgroundWish, 'kind'> },
  signal: AbortSignal,
): Promise<BackgroundPrice> {
  if (wish.kind === 'image') {
    const credits = imagePrice({ model: defaultImageModel })?.amount ?? 0;
    // A picture is ordered once and not judged, so both figures are the same.
    return { credits, most: credits };
  }
  const seconds = span.end - span.start;
  const price = { credits: 0, most: 0 };
  for (const take of planTakes(seconds, await clipMoves(file, { start: span.start, seconds }, signal))) {
    // Takes are priced by their own length: 20 seconds before a still camera count as one of 15
    // and one of 6, not as 20.
    const each = videoPrice({ duration: take.seconds })?.amount ?? 0;
    const { most, usual } = takesOf(take);
    price.credits += usual * each;
    price.most += most * each;
  }
  return price;
}

/**
 * A picture or video for behind somebody, as long as their clip. Whoever asks for the same again after a crash or a stop gets
 * what was ordered before; `forget` is for when it has its place, and the next wish is a new one.
 */
export async function makeBackground(project: Folder, work: BackgroundWork, parts: BackgroundParts) {
  const { file, folder, onProgress, signal, span, wish } = work;
  const { agent, payer, pausesMs, pollMs = 5000, serviceAddress } = parts;
  // Both refusals come before the clip is hashed and before anything is ordered.
  const paying = payer();
  if (!paying) throw new Refusal('This needs a Zentrik account. Sign in, then try again.');
  const words = wish.prompt.trim();
  if (!words) throw new Refusal('Say what shall be behind them.');
  const content = await hashFile(file, (await stat(file)).size);
  // Once the clip shows its cut-out, its span is put together from two, and a hair off.
  const stretch = [span.start.toFixed(2), span.end.toFixed(2)];
  // The shape stands here instead of the exact size, so 1920 × 1080 and 1280 × 720 are the same
  // order. The clip counts by its content, so a renamed file still finds what was ordered.
  const of = [content, stretch, wish.kind, words, nearestShape(wish, wish.kind)];
  const base = `new background ${createHash('sha256').update(JSON.stringify(of)).digest('hex')}`;
  const keys = new Set<string>();

  // The clock starts when the first pause is asked for, and each order gets a generator of its
  // own: the 15 minutes hold for one order, not for all takes together.
  function* pauses(): Generator<number, undefined> {
    for (const end = Date.now() + waitMs; Date.now() < end;) yield pollMs;
  }
  async function order(name: string, from: MakingRoute, body: object): Promise<string> {
    const key = `${base} ${name}`;
    // Noted before the order is placed, so that `forget` covers each order of this call, takes
    // made again included.
    keys.add(key);
    const brought = await bringOrder(
      project,
      { key, from, late, fetchedAnew: true, name: () => name.replaceAll(' ', '-'), body: async () => body },
      paying!,
      {
        ...{ serviceAddress, signal, pausesMs, between: pauses() },
        // A rename fails between two disks; the file is then copied instead.
        async importFile(made, called) {
          const kept = join(folder, called);
          await rename(made, kept).catch(async () => copyFile(made, kept));
          return kept;
        },
      },
    );
    if (brought.state === 'done') return brought.files[0]!.path;
    throw new Refusal(brought.message!);
  }

  // The middle of the played stretch stands for the whole clip, both for the look and later when
  // takes are judged.
  const original = agent && (await frameOf(file, (span.start + span.end) / 2, signal));
  const look = original && (await askForLook(agent, original, signal));
  const forget = async () => {
    for (const key of keys) await (await paidCallRecord(project, key)).clear();
  };
  if (wish.kind === 'image') {
    onProgress(0.1);
    const made = await order('picture', creationKinds.image, {
      ...{ model: defaultImageModel, num_images: 1, aspect_ratio: nearestShape(wish, 'image') },
      prompt: platePrompt(look, words),
    });
    onProgress(1);
    return { file: made, refusal: undefined, forget };
  }

  const seconds = span.end - span.start;
  // A take that goes on from another starts from a picture and sends no aspect ratio; one without
  // a first picture has to name its shape.
  const take = async ({ first, key, prompt, seconds: duration, seed }: TakeWish) =>
    order(key, creationKinds.video, {
      ...{ model: defaultVideoModel, prompt, duration, seed, prompt_enhancement: 'disabled' },
      resolution: videoModels[defaultVideoModel].defaultResolution,
      ...(first
        ? {
            mode: 'image_to_video',
            image: { type: 'base64', media_type: 'image/jpeg', data: first.toString('base64') },
          }
        : { mode: 'text_to_video', aspect_ratio: nearestShape(wish, 'video') }),
    });
  // Span and moves must be worked out as in `backgroundPriceOf`, or the takes ordered could differ
  // from those that were priced.
  const made = await makeTakes(
    { words, look, seconds, moves: await clipMoves(file, { start: span.start, seconds }, signal) },
    {
      ...{ make: take, match: asFilmed, folder, signal, onProgress },
      refuse: original && (async (background) => refuse(agent, { original, background, words }, signal)),
    },
  );
  return { ...made, forget };

  /** It is paid for: one that could not be brought nearer to the clip is used as it came. */
  async function asFilmed(background: string): Promise<string> {
    const output = join(folder, 'matched.mp4');
    try {
      await matchLook(background, { source: file, span, output, signal });
      return output;
    } catch (failure) {
      // A stop also ends up in this catch; without this line it would pass for a failed match, and
      // the work would go on.
      signal.throwIfAborted();
      noteError(failure, 'backgroundLook');
      return background;
    }
  }
}

const frameOf = async (file: string, at: Seconds, signal: AbortSignal) =>
  readVideoPicture(file, (await probe(file, signal)).video!, at, {
    ...{ type: 'jpeg', signal },
    within: { width: 1024, height: 1024 },
  });

const imageOf = (jpeg: Uint8Array) => ({
  type: 'image',
  source: { type: 'base64', media_type: 'image/jpeg', data: Buffer.from(jpeg).toString('base64') },
});

/**
 * Gives `undefined` when the agent fails or takes longer than a minute, so its callers go on
 * without an answer. Only a stop of the whole work throws.
 */
async function ask(agent: Pick<FastAgent, 'turn'>, pictures: Buffer[], text: string, signal: AbortSignal) {
  const content = [...pictures.map(imageOf), { type: 'text', text }];
  const reply = await agent.turn(content, AbortSignal.any([signal, timeLimit(judgeMs)])).catch(() => undefined);
  // The catch above swallows the time limit and the stop alike; this tells them apart.
  signal.throwIfAborted();
  // Cuts away whatever surrounds the JSON: `Sure: {"accept": true}.` becomes `{"accept": true}`. A
  // reply without braces leaves an empty text.
  return reply ? parseObject(reply.slice(reply.indexOf('{'), reply.lastIndexOf('}') + 1)) : undefined;
}

/**
 * An answer that lacks a field or does not fit counts as no look at all, not as a partial one.
 */
const askForLook = async (
  agent: Pick<FastAgent, 'turn'>,
  frame: Buffer,
  signal: AbortSignal,
): Promise<Look | undefined> => lookOf.safeParse(await ask(agent, [frame], lookQuestion, signal)).data;

/** Whoever has nothing to say refuses nothing: the take is paid for. */
async function refuse(
  agent: Pick<FastAgent, 'turn'>,
  { background, original, words }: { original: Buffer; background: string; words: string },
  signal: AbortSignal,
): Promise<string | undefined> {
  // The background is judged by its frame at one second, next to the clip's own frame; the order
  // of the two pictures is the one that `takeQuestion` speaks of.
  const reply = await ask(agent, [original, await frameOf(background, 1, signal)], takeQuestion(words), signal);
  // Only a literal `false` refuses. A missing answer, a missing field or the text "false" lets the
  // take pass.
  if (reply?.accept !== false) return undefined;
  return typeof reply.reason === 'string' ? reply.reason.slice(0, 200) : 'no reason given';
}
