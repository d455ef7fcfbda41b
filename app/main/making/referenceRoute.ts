import type { KeptReferences } from '@vantora/making/references/keptReferences.ts';
import { receiveUpload } from '@vantora/studio-server/files/uploads.ts';
import type { Hono } from 'hono';
import { mkdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { isPersons } from '../server/asker.ts';
import type { ServerEnv } from '../server/slots.ts';

/** A reference without a path on this computer's disk: from a browser tab, or filmed by a page just now. */
export function installReferenceRoute(routes: Hono<ServerEnv>, kept: KeptReferences): void {
  routes.post('/api/references', async (context) => {
    if (!isPersons(context.env.asker)) return context.json({ error: 'not found' }, 404);
    await mkdir(kept.root, { recursive: true });
    const { files, end } = await receiveUpload(kept.root, context.req.raw);
    try {
      const [video] = files;
      if (!video || !/\.(?:mp4|mov|webm)$/i.test(video.name))
        return context.json({ error: 'That one isn’t a video. Choose an MP4, MOV or WebM.' }, 422);
      if (video.isCut) return context.json({ error: `${video.name} is too large. Choose a shorter video.` }, 422);
      const path = await kept.keep(video.file, video.name);
      return context.json({ path, name: basename(path) });
    } finally {
      await end();
    }
  });
}
