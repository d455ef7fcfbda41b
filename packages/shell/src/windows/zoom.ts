import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import type { Client, Session } from '@vantora/browser/client.ts';
import { evaluate, within } from '@vantora/browser/page.ts';

/**
 * The browser's own zoom, which the protocol does not offer, but an extension may set. This one holds nothing; the
 * shell speaks in its place. It is loaded when somebody zooms for the first time.
 */
const manifest = {
  manifest_version: 3,
  name: 'Zoom',
  version: '1',
  background: { service_worker: 'worker.js' },
  permissions: ['debugger'],
};

const answerWithinMs = 5000;

/** Lets the shell, and nobody else, load it. */
export const zoomFlag = '--enable-unsafe-extension-debugging';

export function createZoom(client: Client, folder: string) {
  let worker: Promise<Session> | undefined;

  async function load(): Promise<Session> {
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, 'manifest.json'), JSON.stringify(manifest));
    await writeFile(join(folder, 'worker.js'), '');
    const started = new Promise<Session>((done) => {
      const off = client.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        if (targetInfo.type !== 'service_worker' || !targetInfo.url.startsWith('chrome-extension:')) return;
        off();
        done(client.session(sessionId));
      });
    });
    await client.send('Extensions.loadUnpacked', { path: folder });
    const session = await within(started, answerWithinMs, 'The zoom did not start');
    while (!(await evaluate(session, 'Boolean(globalThis.chrome?.debugger)', { timeoutMs: answerWithinMs })))
      await wait(20);
    return session;
  }

  /** For one window alone, until its page loads anew. */
  return async (targetId: string, factor: number) => {
    const session = await (worker ??= load().catch((failure: unknown) => {
      worker = undefined;
      throw failure;
    }));
    const script = `chrome.debugger.getTargets().then(async (targets) => {
      const { tabId } = targets.find(({ id }) => id === ${JSON.stringify(targetId)});
      await chrome.tabs.setZoomSettings(tabId, { scope: 'per-tab' });
      await chrome.tabs.setZoom(tabId, ${factor});
    })`;
    await evaluate(session, script, { timeoutMs: answerWithinMs });
  };
}
