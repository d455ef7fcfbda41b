/*
 * Plays the import of a web link as a job that is ordered, asked about and then downloaded. The
 * order keeps the link under a job id, and the status route decides from words in that link how
 * the job ends. Successful jobs lead to one and the same generated clip, which is encoded at the
 * first download and kept.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { randomUUID } from 'node:crypto';
import type { House } from '../house.ts';

interface Import {
  accountId: string;
  url: string;
  looks: number;
}

/** Videos of the web, played: each link is a clip of bars. "missing" in it is not there, "two" are two items, "photo" is one. */
export function install({ account, app }: House): void {
  const jobs = new Map<string, Import>();
  const ordered = new Map<string, string>();
  const clip = async () => {
    // Two seconds at 320x180 with a tone; the metadata in the finished answer states the same
    // numbers and must follow any change here.
    const source = ['-f', 'lavfi', '-i', 'smptebars=s=320x180:r=25:d=2', '-f', 'lavfi', '-i', 'sine=440:d=2'];
    const how = ['-c:v', 'libx264', '-preset', 'veryfast', '-pix_fmt', 'yuv420p', '-c:a', 'aac'];
    // A pipe cannot be wound back to fill in the index of an MP4, so the clip is written in
    // fragments with an empty index first.
    return runFfmpeg([...source, ...how, '-movflags', 'frag_keyframe+empty_moov', '-f', 'mp4', 'pipe:1']);
  };
  let made: ReturnType<typeof clip> | undefined;

  app.post('/v1/vantora/media-imports', async (context) => {
    const { url } = await context.req.json<{ url: string }>();
    const accountId = account(context).id;
    const key = JSON.stringify([accountId, context.req.header('idempotency-key')]);
    // An order repeated with the same key gets its first job id again, and the job keeps its link
    // and its count of looks.
    const job = ordered.get(key) ?? randomUUID().replaceAll('-', '');
    if (!URL.canParse(url)) return context.json({ error: { code: 'unsupported', message: 'No link' } }, 400);
    ordered.set(key, job);
    if (!jobs.has(job)) jobs.set(job, { accountId, url, looks: 0 });
    return context.json({ data: { job_id: job } }, 202);
  });
  app.get('/v1/vantora/media-imports/:id', (context) => {
    const job = jobs.get(context.req.param('id'));
    if (job?.accountId !== account(context).id)
      return context.json({ error: { code: 'resource_not_found', message: 'No such job' } }, 404);
    // The first look finds the job processing, the second finds it finished.
    if (job.looks++ < 1) return context.json({ data: { status: 'processing' } });
    if (job.url.includes('missing'))
      return context.json({ data: { status: 'failed', failure: { code: 'not_found', message: 'Nothing there' } } });
    const download_url = new URL('/imported/clip.mp4', context.req.url).href;
    const item = { kind: 'video', download_url, metadata: { duration: 2, width: 320, height: 180, has_audio: true } };
    if (job.url.includes('photo'))
      return context.json({ data: { status: 'completed', items: [{ ...item, kind: 'image' }] } });
    // A single item lies directly in the data, while two are nested under "items".
    const items = job.url.includes('two') ? { items: [item, item] } : item;
    return context.json({ data: { status: 'completed', source_url: job.url, ...items } });
  });
  app.get('/imported/clip.mp4', async (context) => {
    made ??= clip();
    return context.body(new Uint8Array((await made).output), 200, { 'content-type': 'video/mp4' });
  });
}
