import type { HiddenPages } from '@vantora/shell/types.ts';
import { isPlainPicture } from '@vantora/studio-server/captures/plainPictures.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';

const size = { width: 640, height: 360 };
const turnMs = 30_000;
const settleMs = 5000;

/** Answers what the page says of itself, once it has said anything and been painted with it. */
const whenTold = `new Promise((settle) => {
  const givesUpAt = Date.now() + ${turnMs / 2};
  const look = () => {
    const { still } = document.documentElement.dataset;
    if (!still && Date.now() < givesUpAt) setTimeout(look, 50);
    else requestAnimationFrame(() => requestAnimationFrame(() => settle(still || 'nothing')));
  };
  look();
})`;

/** A picture of the page that shows a catalogue item at rest. Half an item is no picture of it: every load must have worked. */
export async function captureStill(hidden: Pick<HiddenPages, 'session'>, url: string, signal: AbortSignal) {
  const session = await hidden.session();
  const failed: string[] = [];
  let loading: string[] = [];
  try {
    const page = await session.open({
      url,
      ...size,
      timeoutMs: turnMs,
      signal,
      onLoading(requests) {
        // The item's page ends in a process of its own, unheard from here; that it is ready says it has come.
        const awaited = requests.filter(({ kind }) => kind !== 'Media' && kind !== 'Document');
        loading = awaited.map((request) => request.url.split('?')[0]!);
      },
      onAnswer({ url: address, status, kind }) {
        // A player breaks off a video's request at every seek, and no page answers for its icon.
        const isExpected = (status === 0 && kind === 'Media') || address.endsWith('/favicon.ico');
        if ((status === 0 || status >= 400) && !isExpected)
          failed.push(`${status || 'no answer'} ${address.split('?')[0]}`);
      },
    });
    const said = await page.ask(z.string(), whenTold);
    if (said !== 'ready') throw new Error(`the still page said ${said}`);
    for (let ms = 0; loading.length && !failed.length && ms < settleMs; ms += 50) await wait(50, undefined, { signal });
    failed.push(...loading.map((address) => `still loading ${address}`));
    if (failed.length) throw new Error(`${failed.length} load(s) failed, first ${failed[0]}`);
    const picture = await page.capture({ type: 'png' });
    if (await isPlainPicture(picture)) throw new Error('the frame is blank');
    return picture;
  } catch (failure) {
    signal.throwIfAborted();
    throw failure;
  } finally {
    await session.close();
  }
}
