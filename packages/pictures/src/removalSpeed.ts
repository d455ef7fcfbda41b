import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { mkdir } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { dirname } from 'node:path';

/** Each frame is so much work, in steps of which an ordinary computer with twelve threads does one in 61 ms. */
const stepsPerFrame = 35.5;
const usualMs = 61;
/** Fewer frames say little about the computer. */
const fewestFrames = 300;
/** A little over 1920 × 1080: such frames take longer to draw. */
const largePixels = 1920 * 1080 * 1.1;

type Speeds = Partial<Record<'hd' | 'uhd', unknown>>;
const classOf = ({ height, width }: Size) => (width * height > largePixels ? 'uhd' : 'hd');
/** More are not put to work. */
const threadsHere = () => Math.min(8, availableParallelism());

/** How fast this computer removes backgrounds, as far as it has shown. `file`: where that is kept. */
export function createRemovalSpeed(file: string) {
  const read = async () => ((await readJsonOr(file, {}).catch(() => undefined)) ?? {}) as Speeds;

  return {
    async secondsFor(
      frames: number,
      size: Size,
      threads = threadsHere(),
    ): Promise<{ low: Seconds; high: Seconds; measured: boolean }> {
      const known = (await read())[classOf(size)];
      const measured = typeof known === 'number' && known > 0;
      const machine = Math.min(2.5, Math.max(0.75, 12 / threads));
      const base = usualMs * machine * (classOf(size) === 'uhd' ? 1.5 : 1);
      const [low, high] = measured ? [known, known] : [0.8 * base, 1.4 * base];
      const seconds = (ms: number) => (ms * stepsPerFrame * frames) / 1000;
      return { low: seconds(low), high: seconds(high), measured };
    },

    async record(frames: number, size: Size, elapsedMs: number): Promise<void> {
      if (frames < fewestFrames) return;
      try {
        await mkdir(dirname(file), { recursive: true });
        await writeJson(file, { ...(await read()), [classOf(size)]: elapsedMs / frames / stepsPerFrame });
      } catch (failure) {
        noteError(failure, 'backgroundSpeed');
      }
    },
  };
}
