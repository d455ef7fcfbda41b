/*
 * Samples a cut at a few moments and sums it up as a profile: pace of speech, changes of speaker,
 * motion, a register and a palette. `measureFootage` gathers the numbers, and `registerFor` turns
 * three of them into a word. `readProfile` checks a stored record against the same schema that
 * gives the type, so a change to one reaches both.
 */
import { type GraphicRegister, graphicRegisters } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { records } from '../../projectPaths.ts';
import { readRecord } from '../../readRecord.ts';
import type { Cut } from '../readCut.ts';
import { type CutFrames, motionBetween } from './cutFrames.ts';
import { motionTimes, pairStep, turnsPerMinute, wordsPerMinute } from './pace.ts';
import { paletteOf } from './palette.ts';

const colour = z.string().regex(/^#[\da-f]{6}$/i);
const profile = z.object({
  schema: z.literal(1),
  wordsPerMinute: z.number(),
  turnsPerMinute: z.number(),
  pictureMotion: z.number(),
  register: z.enum(Object.keys(graphicRegisters) as GraphicRegister[]),
  palette: z.object({ panel: colour, text: colour, accent: colour }),
});

export type FootageProfile = z.infer<typeof profile>;

export const readProfile = (project: Folder): Promise<FootageProfile | undefined> =>
  readRecord(project, records.footage, profile);

const colourFrames = 8;
const motionPairs = 6;
/**
 * In a 16:9 film this makes 96×54 pixels, or 41,472 over eight frames; the palette thins them
 * further.
 */
const frameWidth = 96;

/** What the footage is like: how fast people talk, how much moves, and the colours of the room. */
export async function measureFootage(cut: Cut, frames: CutFrames, signal?: AbortSignal): Promise<FootageProfile> {
  const { duration, rows, shots } = cut;
  // Written as `!(duration > 0)` so that NaN is refused too.
  if (!rows.some(({ kind }) => kind === 'video') || !(duration > 0))
    throw new Error(`${records.episode} is missing, or holds no pictures or no length: make the cut first.`);
  // The middles of eight equal parts: a cut of 80 s is read at 5, 15 and so on to 75, away from
  // its very start and end.
  const times = Array.from({ length: colourFrames }, (_, at) => ((at + 0.5) * duration) / colourFrames);
  const seen = await Promise.all(
    times.map(async (at) => ({
      frame: await frames.pictureAt(at, frameWidth, signal),
      // Nobody is found where faces cannot be looked for: the room has most of the picture.
      faces: await frames.facesAt(at, signal).catch(() => []),
    })),
  );
  // Moments without a picture go together with their faces, because `paletteOf` matches the two
  // lists by index. If none are left, it throws.
  const found = seen.flatMap(({ faces, frame }) => (frame ? [{ faces, frame }] : []));
  const pictureMotion = await motionAt(motionTimes(shots, duration, motionPairs), frames, signal);
  const pace = { wordsPerMinute: wordsPerMinute(cut.words), turnsPerMinute: turnsPerMinute(cut), pictureMotion };
  return {
    schema: 1,
    ...pace,
    register: registerFor(pace),
    palette: paletteOf(
      found.map(({ frame }) => frame),
      found.map(({ faces }) => faces),
    ),
  };
}

/** The mean over pairs of pictures; 0 without any. */
export async function motionAt(times: readonly Seconds[], frames: CutFrames, signal?: AbortSignal): Promise<number> {
  const changes = await Promise.all(
    times.map(async (at) => {
      // The two pictures of a pair are read one after the other, while the pairs run side by side.
      const [one, other] = [
        await frames.pictureAt(at, frameWidth, signal),
        await frames.pictureAt(at + pairStep, frameWidth, signal),
      ];
      // A pair lacking a picture is left out; counting it as 0 would make the footage seem calmer.
      return one && other ? [motionBetween(one, other)] : [];
    }),
  );
  const all = changes.flat();
  return all.length ? all.reduce((sum, change) => sum + change, 0) / all.length : 0;
}

type Pace = Pick<FootageProfile, 'wordsPerMinute' | 'turnsPerMinute' | 'pictureMotion'>;

function registerFor({ pictureMotion, turnsPerMinute: turns, wordsPerMinute: words }: Pace): GraphicRegister {
  // Two quick signs are enough for lively, but calm needs all three slow ones. 190 words, 12 turns
  // and motion of 0.01 is lively; 130 words, 3 turns and 0.02 is steady.
  const quick = [words > 185, turns > 10, pictureMotion > 0.06].filter(Boolean).length;
  const slow = [words < 140, turns < 4, pictureMotion < 0.015].filter(Boolean).length;
  return quick >= 2 ? 'lively' : slow === 3 ? 'calm' : 'steady';
}
