import type { Session } from '@vantora/browser/client.ts';

import type { WindowGuard } from '../types.ts';

interface GuardParts {
  origin: string;
  mainFrame: string;
  guard: WindowGuard;
  /** A frame of another site: a target of its own. */
  onFrame: (frame: Session) => void;
  log: (line: string) => void;
}

/** Holds every load of a document, in all frames, until the guard has answered. */
export async function guardNavigation(
  session: Session,
  parts: GuardParts,
  childSession: (id: string) => Session,
): Promise<void> {
  const { origin, mainFrame, guard, onFrame, log } = parts;
  session.on('Fetch.requestPaused', ({ requestId, frameId, request: { url } }) => {
    const isMain = frameId === mainFrame;
    let may = false;
    try {
      may = guard.navigate?.(isMain ? { url } : { url, frameId }) ?? (!isMain || originOf(url) === origin);
    } catch (failure) {
      log(`[window] navigation: ${String(failure)}`);
    }
    const answer = may
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    answer.catch(() => {}); // the frame is gone
  });
  // A frame in a process of its own tells its navigations only to its own session.
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const child = childSession(sessionId);
    if (targetInfo.type !== 'iframe') return;
    guardNavigation(child, parts, childSession).catch(() => {}); // it has gone again
    onFrame(child);
  });
  await Promise.all([
    session.send('Fetch.enable', {
      patterns: [{ urlPattern: '*', resourceType: 'Document', requestStage: 'Request' }],
    }),
    session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }),
  ]);
}

function originOf(url: string) {
  return URL.canParse(url) ? new URL(url).origin : undefined;
}
