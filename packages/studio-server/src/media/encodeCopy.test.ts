/*
 * Lets a first copy of a 65 s film fail, shortens its list of finished pieces and has a second
 * call complete it. Both calls share one `pieces` folder, whose list decides where the second
 * begins.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { askFfprobe, probe } from '@vantora/ffmpeg/probe.ts';
import { mkdtemp, readFile, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { encodeCopy } from './encodeCopy.ts';

test('a long copy goes on where an earlier try ended, and no picture is lost or doubled', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pieces-'));
  try {
    const file = join(folder, 'long.mp4');
    await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc=s=64x36:r=30000/1001:d=65', '-c:v', 'mpeg4', file]);
    const media = await probe(file);
    const pieces = join(folder, 'pieces');
    const signal = new AbortController().signal;
    const box = { width: 64, height: 36 };
    const make = (target: string) =>
      encodeCopy({ file, media, variant: 'h264', box, pieces, signal, background: false }, target);
    // As a stranger's project may bring it along.
    await symlink(folder, pieces);
    // Pieces are encoded before the target is opened, so a missing folder fails only the joining
    // and leaves them behind.
    await expect(make(join(folder, 'nowhere/copy.mp4'))).rejects.toThrow();
    const list = join(pieces, 'run-0.csv');
    const [first, second] = (await readFile(list, 'utf8')).split('\n');
    // Two pieces of about 20 s stay listed, so the next run starts near 40 s; the third line must
    // be passed over, since its name is not that of a piece.
    await writeFile(list, `${first}\n${second}\n../long.mp4,0,5\n`);

    const copy = join(folder, 'copy.mp4');
    await make(copy);
    const times = async (of: string) => {
      const { packets } = (await askFfprobe(of, ['-select_streams', 'v', '-show_entries', 'packet=pts_time'])) as {
        packets: { pts_time: string }[];
      };
      // Pictures are about 0.033 s apart, so hundredths hide small rounding differences yet still
      // show a lost or doubled one.
      return packets.map(({ pts_time: time }) => Number(time).toFixed(2)).toSorted((a, b) => Number(a) - Number(b));
    };
    expect(await times(copy)).toEqual(await times(file));
    expect(await readdir(folder)).toEqual(['copy.mp4', 'long.mp4']);
  } finally {
    await rm(folder, { recursive: true });
  }
});
