import type { Session } from '@vantora/browser/client.ts';

const longestLine = 4000;

/** Nobody has a window's console before them: what its page throws, or writes there as an error, goes to the log. */
export function logPageErrors(session: Session, mainFrame: string, log: (line: string) => void): void {
  let ownWorld: number | undefined;
  session.on('Runtime.executionContextCreated', ({ context: { id, auxData } }) => {
    const { frameId, isDefault } = (auxData ?? {}) as { frameId?: string; isDefault?: boolean };
    if (frameId === mainFrame && isDefault) ownWorld = id;
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) =>
    log(`[page] ${exception?.description ?? text}`),
  );
  session.on('Runtime.consoleAPICalled', ({ type, args, executionContextId }) => {
    // What a film writes to its console is not the app's.
    if (type !== 'error' || executionContextId !== ownWorld) return;
    const words = args.map(({ description, value }) => description ?? String(value)).join(' ');
    log(`[page] ${words.slice(0, longestLine)}`);
  });
}
