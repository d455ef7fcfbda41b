import type { Session } from '@vantora/browser/client.ts';

import { type DrawnItem, drawMenu } from '../menus/drawMenu.ts';
import { watcherWorld } from '../page/pageScripts.ts';

interface WatchedPage {
  session: Session;
  targetId: string;
}

/** Runs a script in the world that the page cannot reach. */
async function runInWorld<Answer>({ session, targetId }: WatchedPage, script: string): Promise<Answer> {
  const { executionContextId } = await session.send('Page.createIsolatedWorld', {
    frameId: targetId,
    worldName: watcherWorld,
  });
  const { result } = await session.send('Runtime.evaluate', {
    expression: script,
    contextId: executionContextId,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value as Answer;
}

export const tellMenuKeys = (page: WatchedPage, keys: string[]) =>
  runInWorld<void>(page, `void globalThis.setMenuKeys?.(${JSON.stringify(keys)})`);

/** At the pointer's last place unless told where. Answers -1 when the person left the menu. */
export async function drawInWindow(
  page: WatchedPage,
  items: DrawnItem[],
  at?: { x: number; y: number },
): Promise<number> {
  const place = at ? JSON.stringify(at) : 'globalThis.pointerPlace ?? { x: 0, y: 0 }';
  return (
    (await runInWorld<number | undefined>(
      page,
      `{ const __name = (value) => value; (${drawMenu.toString()})(globalThis, ${JSON.stringify(items)}, ${place}); }`,
    )) ?? -1
  );
}
