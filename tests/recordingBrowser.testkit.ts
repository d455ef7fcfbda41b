import type { Browser } from '@vantora/browser/startBrowser.ts';
import { type EarlyStart, startRecordingBrowser } from '@vantora/cli/render/filmSession.ts';
import { afterAll, beforeAll } from 'vitest';

/** One browser for all films of a file: its start costs more than a few pictures of a small film. A film leaves no page in it. */
export function useRecordingBrowser(): EarlyStart {
  let browser: Browser;
  beforeAll(async () => {
    browser = await startRecordingBrowser({ signal: new AbortController().signal });
  });
  afterAll(() => browser?.close());

  async function close() {
    const { client } = browser;
    const { targetInfos } = await client.send('Target.getTargets');
    const left = targetInfos.filter(({ type, url }) => type === 'page' && url !== 'about:blank');
    await Promise.allSettled(left.map(({ targetId }) => client.send('Target.closeTarget', { targetId })));
  }
  return { browser: () => Promise.resolve({ ...browser, close }), film: () => Promise.resolve(undefined) };
}
