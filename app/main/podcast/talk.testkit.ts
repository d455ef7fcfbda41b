import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { cameraCopy, records, soundCopy } from '@vantora/podcast/projectPaths.ts';
import { cp, mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sampleCameras } from '../../../dev/films/sampleCameras.ts';
import { talkSession } from '../../../dev/films/talkSession.ts';
import { startInHome, type AppInHome } from '../projects/app.testkit.ts';
import { sessionsOf } from './sessionService.ts';

/** The app with a project whose recording is lined up: the sample talk, as if it had come in just now. */
export async function startWithTalk(): Promise<{ app: AppInHome; project: string }> {
  const talk = await talkSession(); // made by the computer's own FFmpeg: the app gets an old one in these tests
  const app = await startInHome({});
  const { path: project } = await app.call<{ path: string }>('projects.create', 'Talk');
  const folder = app.at('Session');
  await cp(talk, folder, { recursive: true });
  const cameras = sampleCameras(folder);
  await sessionsOf(app.host).ledger.recordSession(project, folder);
  const { clips, audio } = cameras.analysis.session;
  const copies = [
    ...clips.map(({ rel }) => ({ rel, path: cameraCopy(cameras, rel), as: ['-c', 'copy'] })),
    ...audio.map(({ rel }) => ({ rel, path: soundCopy(cameras, rel), as: ['-c:a', 'aac'] })),
  ];
  for (const { rel, path, as } of copies) {
    await mkdir(dirname(join(project, path)), { recursive: true });
    await runFfmpeg(['-i', join(folder, rel), ...as, join(project, path)]);
  }
  await mkdir(join(project, 'analysis'));
  await writeFile(join(project, records.cameras), JSON.stringify(cameras));
  return { app, project };
}
