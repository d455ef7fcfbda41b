/*
 * Takes an uploaded picture, video or sound over HTTP, keeps it among the references and answers
 * with its path and base name. The one POST handler checks who asks, receives the upload into
 * `kept.root`, judges the first file and hands it to `kept.keep`.
 */
import type { KeptReferences } from '@vantora/making/references/keptReferences.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { receiveUpload } from '@vantora/studio-server/files/uploads.ts';
import type { Hono } from 'hono';
import { mkdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { isPersons } from '../server/asker.ts';
import type { ServerEnv } from '../server/slots.ts';

/** Media for a film that has not begun, without a path on this computer's disk: from a browser tab, or just filmed. */
export function installReferenceRoute(routes: Hono<ServerEnv>, kept: KeptReferences): void {
  routes.post('/api/references', async (context) => {
    // Whoever fails this check gets a plain 404, before a folder is made or a byte is received.
    if (!isPersons(context.env.asker)) return context.json({ error: 'not found' }, 404);
    await mkdir(kept.root, { recursive: true });
    const { files, end } = await receiveUpload(kept.root, context.req.raw);
    try {
      const [file] = files;
      if (!file || kindOf(file.name) === 'other')
        return context.json({ error: 'That one is no picture, video or sound. Choose another file.' }, 422);
      if (file.isCut) return context.json({ error: `${file.name} is too large. Choose a shorter one.` }, 422);
      const path = await kept.keep(file.file, file.name);
      return context.json({ path, name: basename(path) });
    } finally {
      // Runs after refusals and failures as well as after success.
      await end();
    }
  });
}
