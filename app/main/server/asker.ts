import type { IncomingMessage } from 'node:http';
import type { TabSession, TabSessions } from './tabSessions.ts';
import type { ReadKey } from './readKey.ts';

/** Who sends a request, as far as it has proved it. */
export type Asker =
  /** The main process itself. */
  | { kind: 'app' }
  /** A page in one of the app's windows. */
  | { kind: 'window' }
  /** A page in a browser tab. `caller` when it brought its key and so may call and write, else it only reads. */
  | { kind: 'tab'; readers: TabSession[]; caller?: TabSession }
  /** Proved nothing to the frame; the route's own test let it in, for this request alone. */
  | { kind: 'outside'; isForeign?: true };

/** A tab with the app's own link is the person's, as a window is; a link for one project may be in an agent's hands. */
export const isPersons = (asker: Asker): boolean =>
  asker.kind === 'tab'
    ? (asker.caller ? [asker.caller] : asker.readers).some((tab) => tab.projectPath === undefined)
    : asker.kind !== 'outside';

export interface AskerParts {
  port: number;
  windowOrigin: string;
  readKey: ReadKey;
  tabs: TabSessions;
  admitsWindow: (incoming: IncomingMessage) => boolean;
}

/** `page`: the name under which project pages and local previews have an origin each. */
export type NamedHost = { kind: 'window' | 'tab'; origin: string } | { kind: 'page'; host: string; origin: string };

const pageName = /^([a-z0-9-]{1,63})\.page\.localhost(?::(\d+))?$/;

/** The three names this server answers to; by any other a foreign site could reach it through its own domain. */
export function readHost(
  host: string | null,
  { port, windowOrigin }: Pick<AskerParts, 'port' | 'windowOrigin'>,
): NamedHost | undefined {
  if (host === new URL(windowOrigin).host) return { kind: 'window', origin: windowOrigin };
  if (host === `127.0.0.1:${port}`) return { kind: 'tab', origin: `http://${host}` };
  const [, page, pagePort] = pageName.exec(host ?? '') ?? [];
  if (page === undefined || (pagePort !== undefined && Number(pagePort) !== port)) return undefined;
  return { kind: 'page', host: page, origin: `http://${host}` };
}

/**
 * Whether another page than the server's own caused the request. Cookies do not tell: other servers on this computer
 * count as the same site. The address bar and links elsewhere may open a page as a whole.
 */
function isForeign(request: Request, origin: string): boolean {
  const sent = request.headers.get('origin');
  if (sent !== null && sent !== origin) return true;
  const site = request.headers.get('sec-fetch-site');
  if (site === null || site === 'same-origin' || site === 'none') return false;
  const opensPage =
    request.headers.get('sec-fetch-mode') === 'navigate' && request.headers.get('sec-fetch-dest') === 'document';
  return !(opensPage && request.method === 'GET');
}

export function readAsker(
  request: Request,
  incoming: IncomingMessage | undefined,
  host: NamedHost,
  parts: AskerParts,
): Asker {
  const outside: Asker = { kind: 'outside' };
  if (isForeign(request, host.origin)) return { kind: 'outside', isForeign: true };
  if (parts.readKey.hasReadKey(request)) return { kind: 'app' };
  switch (host.kind) {
    case 'window':
      return incoming && parts.admitsWindow(incoming) ? { kind: 'window' } : outside;
    case 'tab': {
      const caller = parts.tabs.callerOf(request);
      const readers = parts.tabs.mayRead(request, parts.port);
      return caller || readers.length > 0 ? { kind: 'tab', readers, ...(caller && { caller }) } : outside;
    }
    case 'page':
      return outside;
  }
}
