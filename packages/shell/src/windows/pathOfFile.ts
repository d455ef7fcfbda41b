import type { Session } from '@vantora/browser/client.ts';

import { filesName } from '../page/pageScripts.ts';

/** The page keeps the file for a moment; only the browser knows where it lies. Empty for one made in memory. */
export async function pathOfFile(session: Session, file: number): Promise<string> {
  const { result } = await session.send('Runtime.evaluate', { expression: `${filesName}.get(${Number(file)})` });
  if (!result.objectId) return '';
  try {
    return (await session.send('DOM.getFileInfo', { objectId: result.objectId })).path;
  } catch {
    return ''; // no file at all
  } finally {
    session.send('Runtime.releaseObject', { objectId: result.objectId }).catch(() => {});
  }
}
