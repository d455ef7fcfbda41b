/*
 * Makes a two-second test film with ffmpeg under Videos, then records it as a complete export. The
 * fingerprint is taken from the project at the time of the call, so edit the project beforehand.
 */
import { recordMeta } from '@vantora/exports/exportMeta.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { AppInHome } from '../projects/app.testkit.ts';
import { studioOf } from '../studio/studioService.ts';

/** As if the project had been exported the way it is now. */
export async function exportNow({ at, host }: AppInHome, project: string, name: string) {
  const file = at(`Videos/${name}.mp4`);
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=2', '-pix_fmt', 'yuv420p', file]);
  const fingerprint = await studioOf(host).signatureOf(project);
  await recordMeta(project, name, { status: 'complete', exportedTo: file, folder: project, fingerprint });
}
