import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';

/**
 * Looks that are tried one after another wait for one fit of the cameras. It stops with whoever has begun it; others that
 * wait for it and give up only stop waiting.
 */
export function createSharedFits<Fitted>() {
  const running = new Map<string, { key: string; fitted: Promise<Fitted> }>();

  return async function join(
    project: Folder,
    about: readonly (string | boolean)[],
    signal: AbortSignal,
    begin: (signal: AbortSignal) => Promise<Fitted>,
  ): Promise<Fitted> {
    const key = about.join('\0');
    const before = running.get(pathKey(project));
    if (before?.key === key) return Promise.race([before.fitted, aborted(signal)]);
    const own = { key, fitted: begin(signal) };
    running.set(pathKey(project), own); // one for other cameras is of no use any more
    const leave = () => {
      if (running.get(pathKey(project)) === own) running.delete(pathKey(project));
    };
    signal.addEventListener('abort', leave, { once: true });
    return own.fitted.finally(leave);
  };
}

const aborted = (signal: AbortSignal) =>
  new Promise<never>((_settle, fail) => {
    if (signal.aborted) fail(signal.reason as Error);
    signal.addEventListener('abort', () => fail(signal.reason as Error), { once: true });
  });
