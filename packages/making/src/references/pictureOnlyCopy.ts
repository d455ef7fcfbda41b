import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const longestMs = 120_000;

/**
 * A video as a guide for movement leaves this computer as its picture alone: without sound, places, dates, captions and
 * whatever else a camera or an editor has written into it. `name`: as the person knows it.
 */
export async function pictureOnly(file: string, name: string, most: Seconds): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'vna-checked-'));
  const limit = timeLimit(longestMs);
  try {
    const seconds = (await probe(file, limit).catch(() => undefined))?.video?.seconds;
    if (seconds && seconds > most + 0.05)
      throw new Refusal(`${name} is ${seconds.toFixed(1)} s long; a guide is at most ${most} s. Cut it shorter.`);
    const copy = join(folder, 'guide.picture.mp4');
    await runFfmpeg(
      [
        ...fileInput(file),
        ...['-map', '0:V:0', '-map_metadata', '-1', '-map_chapters', '-1'],
        ...['-vf', 'sidedata=mode=delete,scale=trunc(iw/2)*2:trunc(ih/2)*2', '-pix_fmt', 'yuv420p'],
        ...['-c:v', 'libx264', '-a53cc', '0', '-preset', 'veryfast', '-crf', '23', '-flags:v', '+bitexact'],
        // The encoder's own notes, and captions that lie between the pictures.
        ...['-bsf:v', 'filter_units=remove_types=6', '-fflags', '+bitexact', copy],
      ],
      { signal: limit },
    );
    return await readFile(copy);
  } catch (failure) {
    if (failure instanceof Refusal) throw failure;
    throw new Refusal(
      limit.aborted
        ? `${name} took over two minutes to prepare as a guide: cut it shorter.`
        : `${name} couldn't be read as a video.`,
      { cause: failure },
    );
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
