import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { join } from 'node:path';
import type { Workbench } from './workbench.ts';

export const renderSize = { width: 1920, height: 1080 };

/** A film's page in a folder, beside the footage that it plays if it does. */
export async function renderFolder(bench: Workbench, page: string): Promise<string> {
  const folder = join(await bench.place(), `film-${page.length}`);
  await writeWhole(join(folder, 'index.html'), page);
  const footage = [
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=1920x1080:r=30:d=20',
    '-preset',
    'ultrafast',
    '-pix_fmt',
    'yuv420p',
  ];
  if (page.includes('clip.mp4')) await runFfmpeg([...footage, join(folder, 'clip.mp4')]);
  return folder;
}
