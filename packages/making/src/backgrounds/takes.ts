import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { concatPieces, joinPieces, makeLoop, type Piece } from '@vantora/ffmpeg/pieces/joinPieces.ts';
import { videoInfo } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { readVideoPicture } from '@vantora/studio-server/media/videoPicture.ts';
import { join } from 'node:path';
import { opensDark, takeRate, windowSeconds } from './clipMoves.ts';
import { type Look, type Move, shotPrompt } from './plate.ts';

export interface TakeWish {
  /** The same for the same take of the same background. */
  key: string;
  prompt: string;
  seconds: Seconds;
  seed: number;
  /** The picture that it begins with. */
  first?: Buffer;
}

export interface TakeParts {
  /** Has a take made; answers its file. It costs. */
  make: (wish: TakeWish) => Promise<string>;
  /** Brings what the takes became nearer to how the clip was filmed; answers its file. */
  match: (file: string) => Promise<string>;
  /** Whether a take suits the clip: nothing, or why not. */
  refuse?: ((file: string) => Promise<string | undefined>) | undefined;
  folder: string;
  signal: AbortSignal;
  /** Of the length that is made. */
  onProgress: (share: number) => void;
}

export interface Background {
  words: string;
  look: Look | undefined;
  seconds: Seconds;
  /** By stretches of the clip; nothing where its camera stands. */
  moves: (Move | null)[] | null;
}

interface Take {
  file: string;
  /** Why it would rather not be used. */
  refusal: string | undefined;
}

/** Tried one after the other while a take is no good. */
const seeds = [11, 47];
/** How strongly a move is asked for: the take whose pace is nearest is kept. */
const rungs = [0.7, 1.3];
const longestTake: Seconds = 15;
const shortestTake: Seconds = 5;
/** Nobody sees that a background which stands begins anew after so long. */
const longStill: Seconds = 30;
const fadeSeconds: Seconds = 1;
/** Two moves are one when their paces are so near. */
const sameMove = 1.6;
/** A still camera's takes end a little later than they are used, and fade into each other. */
const tail: Seconds = 0.5;
/** Of the service's videos. */
const frameSeconds: Seconds = 1 / 24;
/** The last picture may stay for so long: nobody pays for one more take that shows hardly more. */
const heldSeconds: Seconds = 0.25;

interface PlannedTake {
  seconds: Seconds;
  move: Move | null;
}

/** The takes that a background is put together from, one after another: what is told here as its price is all that is made. */
export function planTakes(seconds: Seconds, moves: Background['moves']): PlannedTake[] {
  const whole = moves ? Math.max(seconds - heldSeconds, heldSeconds) : Math.min(seconds, longStill + fadeSeconds);
  const takes: PlannedTake[] = [];
  for (let done = 0; done < whole;) {
    const length = takeLength(whole - done + (moves || done === 0 ? 0 : tail));
    // It begins with a picture of the take before, which lies a little earlier.
    const move = moves?.[Math.min(moves.length - 1, Math.floor((done + tail) / windowSeconds))] ?? null;
    takes.push({ seconds: length, move });
    done += length;
    if (done < whole) done -= moves ? frameSeconds : tail;
  }
  return takes;
}

/** How often each take is made at once, and how often in all when it is never any good. */
export const takesOf = ({ move }: PlannedTake): { usual: number; most: number } => {
  const usual = move ? rungs.length : 1;
  return { usual, most: usual * seeds.length };
};

const takeLength = (seconds: Seconds) => Math.max(shortestTake, Math.min(longestTake, Math.ceil(seconds)));

/** A video that covers the whole clip, from as many takes as it needs. */
export async function makeTakes(wanted: Background, parts: TakeParts): Promise<Take> {
  const { look, moves, seconds, words } = wanted;
  if (!(seconds > 0 && Number.isFinite(seconds))) throw new Refusal('This clip has no length that could be filled.');
  const planned = planTakes(seconds, moves);
  const { folder, make, match, onProgress, refuse, signal } = parts;

  const picture = async (file: string, frame: number) => {
    const [{ fps }, { video }] = [await videoInfo(file, signal), await probe(file, signal)];
    return readVideoPicture(file, video!, (frame + 0.5) / fps, { type: 'jpeg', signal });
  };
  const isDark = (file: string) => opensDark(file, signal).catch(() => false);
  const judge = async (file: string) => ((await isDark(file)) ? 'it opens black' : refuse?.(file));

  /** The last is taken when none was good: it is paid for, and the person decides. */
  async function goodTake(wish: Omit<TakeWish, 'seed'>, isJudged: boolean): Promise<Take> {
    let take: Take | undefined;
    for (const seed of seeds) {
      signal.throwIfAborted();
      const file = await make({ ...wish, key: `${wish.key} ${seed}`, seed });
      const refusal = isJudged ? await judge(file) : (await isDark(file)) ? 'it opens black' : undefined;
      take = { file, refusal };
      if (refusal === undefined) break;
      console.info('[new-background] take refused:', refusal);
    }
    return take!;
  }

  /** One at each strength; the nearest to `wantedRate` that is good. */
  async function movingTake(
    wish: Omit<TakeWish, 'seed' | 'prompt'>,
    { continues, goesOn, move, wantedRate }: { move: Move; wantedRate: number; continues: boolean; goesOn: boolean },
  ): Promise<Take> {
    let takes: { file: string; dark: boolean; distance: number }[] = [];
    for (const seed of seeds) {
      signal.throwIfAborted();
      takes = await Promise.all(
        rungs.map(async (rung) => {
          const prompt = shotPrompt({ look, words, move, rung, continues });
          const file = await make({ ...wish, key: `${wish.key} ${seed} ${rung}`, prompt, seed });
          const part = goesOn ? 'start' : 'middle';
          const rate = await takeRate(file, move.axis, { part, seconds: wish.seconds }, signal).catch(() => Infinity);
          return { file, dark: await isDark(file), distance: Math.abs(rate - wantedRate) };
        }),
      );
      if (takes.some(({ dark }) => !dark)) break;
      console.info('[new-background] every take opens black');
    }
    const ordered = takes.toSorted(
      (one, other) => Number(one.dark) - Number(other.dark) || one.distance - other.distance,
    );
    let refusal: string | undefined = ordered[0]!.dark ? 'it opens black' : undefined;
    for (const { dark, file } of continues ? [] : ordered) {
      const why = dark ? 'it opens black' : await refuse?.(file);
      if (why === undefined) return { file, refusal: undefined };
      console.info('[new-background] take refused:', why);
      refusal ??= why;
    }
    return { file: ordered[0]!.file, refusal };
  }

  async function chainMoving(): Promise<Take> {
    const pieces: Piece[] = [];
    let refusal: string | undefined;
    let ending: { rate: number; move: Move } | undefined;
    let size: { fps: number; width: number; height: number } | undefined;
    for (const { move, seconds: length } of planned) {
      const last = pieces.at(-1);
      const wish = {
        ...{ key: `piece ${pieces.length}`, seconds: length },
        ...(last && { first: await picture(last.file, last.frames - 1) }),
      };
      const ratio = ending && move && ending.move.axis === move.axis ? ending.move.rate / move.rate : 0;
      const goesOn = ratio > 0 && Math.max(ratio, 1 / ratio) <= sameMove;
      const take: Take = move
        ? await movingTake(wish, {
            ...{ move, goesOn, wantedRate: goesOn ? ending!.rate : move.rate },
            continues: last !== undefined,
          })
        : await goodTake({ ...wish, prompt: shotPrompt({ look, words, move, continues: last !== undefined }) }, !last);
      refusal ??= take.refusal;
      ending = move
        ? {
            move: goesOn ? ending!.move : move,
            rate: await takeRate(take.file, move.axis, { part: 'end', seconds: length }, signal).catch(() => move.rate),
          }
        : undefined;
      const info = await videoInfo(take.file, signal);
      size ??= info;
      pieces.push({ file: take.file, frames: info.frames });
      onProgress(pieces.length / planned.length);
    }
    const { fps, height, width } = size!;
    const output = join(folder, 'moving.mp4');
    return { file: await concatPieces(pieces, { fps, height, width, least: seconds, output, signal }), refusal };
  }

  async function chainStill(): Promise<Take> {
    const pieces: Piece[] = [];
    let refusal: string | undefined;
    let size: { fps: number; width: number; height: number } | undefined;
    let start: Buffer | undefined;
    for (const { seconds: length } of planned) {
      const isFirst = !start;
      const take = await goodTake(
        {
          key: `piece ${pieces.length}`,
          prompt: shotPrompt({ look, words, move: null, continues: !isFirst }),
          seconds: length,
          ...(start && { first: start }),
        },
        isFirst,
      );
      if (planned.length === 1) return take;
      refusal ??= take.refusal;
      const { fps, frames, height, width } = await videoInfo(take.file, signal);
      size ??= { fps, width, height };
      pieces.push({ file: take.file, frames });
      start = await picture(take.file, frames - Math.round(tail * fps));
      onProgress(pieces.length / planned.length);
    }
    const output = join(folder, 'still.mp4');
    return { file: await joinPieces(pieces, { ...size!, fadeSeconds: tail, output, signal }), refusal };
  }

  onProgress(0);
  const made = await (moves ? chainMoving() : chainStill());
  const isShort = !moves && seconds > longStill;
  const matched = await match(made.file);
  const file = isShort ? await repeat(matched, seconds, { folder, signal }) : matched;
  onProgress(1);
  return { ...made, file };
}

async function repeat(file: string, seconds: Seconds, { folder, signal }: Pick<TakeParts, 'folder' | 'signal'>) {
  const loop = await makeLoop(file, { output: join(folder, 'loop.mp4'), fadeSeconds, signal });
  const output = join(folder, 'repeated.mp4');
  await runFfmpeg([...fileInput(loop, '-stream_loop', '-1'), '-t', seconds.toFixed(3), '-c', 'copy', output], {
    signal,
  });
  return output;
}
