/*
 * Draws stills of a film at planned moments and writes them as files, with a sheet of them all if
 * the plan has one. `planSnapshots` settles moments, paths and outdated files before anything is
 * drawn. Failures of the film's scripts are gathered during the drawing and told after the report,
 * and make the command return 1.
 */
import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import {
  planSnapshots,
  sheetOf,
  SNAPSHOT_OPTIONS,
  snapshotReport,
} from '@vantora/studio-server/preview/planSnapshots.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { rm } from 'node:fs/promises';
import { resolve } from 'node:path';
import { takeStills } from '../render/takeStills.ts';
import { type Command, warn } from './command.ts';

export const snapshotCommand: Command = {
  usage: 'snapshot <folder> --at 2.5',
  help: 'Takes stills of a film, and prints where they lie.',
  example: 'vantora snapshot my-film --at 0.5,2,4.5 -o stills',
  options: SNAPSHOT_OPTIONS,
  async run({ names: [folder = '.'], options, signal }) {
    const project = resolve(folder);
    const plan = await planSnapshots(project, process.cwd(), options);
    const moments = plan.stills.map(({ seconds }) => seconds);
    const failures: string[] = [];
    const hearFailure = (words: string) => void failures.push(words);
    const film = { folder: project, composition: plan.page, signal, warn, hearFailure };
    const pictures = await takeStills(film, moments);
    // Pictures are matched to stills by position, so `moments` must keep the order of the plan.
    for (const [at, { file }] of plan.stills.entries())
      await writeWhole(file, plan.type === 'png' ? pictures[at]! : await asJpeg(pictures[at]!, signal));
    if (plan.sheet) await writeWhole(plan.sheet, await sheetOf(plan, pictures));
    // Old files go only after the new ones are written, so an earlier failure leaves them in
    // place.
    for (const file of plan.stale) await rm(file, { force: true });
    process.stdout.write(snapshotReport(plan, options.json === true));
    for (const words of failures) warn(`A script of the film failed, and the pictures show it so: ${words}`);
    if (failures.length > 0) warn('"vantora check" tells where.');
    return failures.length > 0 ? 1 : 0;
  },
};

/**
 * The picture goes in and out through pipes, without a file in between. For `-q:v` a lower number
 * means a better picture.
 */
async function asJpeg(png: Uint8Array, signal: AbortSignal): Promise<Uint8Array> {
  const args = [...pipeInput('-f', 'image2pipe', '-c:v', 'png'), '-q:v', '3', '-f', 'mjpeg', 'pipe:1'];
  return (await runFfmpeg(args, { input: png, signal })).output;
}
