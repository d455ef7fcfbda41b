import { randomBytes, randomUUID } from 'node:crypto';
import { readCookies, sameSecret } from '../server/readKey.ts';

const linkLifeMs = 2 * 60_000;

/** A page in an ordinary browser tab. Without a project it may do all that needs no window. */
export interface TabSession {
  id: string;
  projectPath?: string;
}

interface Link {
  scope: { projectPath?: string };
  expires: number;
  /** Set by the first browser that opens the link; only that one may take the session's key. */
  opened?: Held;
}

interface Held extends TabSession {
  /** Lets the browser read: pictures and films bring no header. */
  cookie: string;
  /** Lets the page call and write. Cookies are seen by every other server on this computer, this is not. */
  key: string;
}

const secret = () => randomBytes(32).toString('base64url');

/** Links are for one browser and two minutes; sessions last as long as the app runs. */
export function createTabSessions({ now = Date.now }: { now?: () => number } = {}) {
  const links = new Map<string, Link>();
  const sessions = new Map<string, Held>();

  function findLink(code: string): Link | undefined {
    for (const [known, link] of links) if (link.expires <= now()) links.delete(known);
    return links.get(code);
  }

  function byCookie(request: Request, port: number): Held[] {
    return readCookies(request.headers.get('cookie')).flatMap(([name, value]) => {
      const session = sessions.get(name.startsWith(`vna-tab-${port}-`) ? name.slice(`vna-tab-${port}-`.length) : '');
      return session && sameSecret(value, session.cookie) ? [session] : [];
    });
  }

  return {
    /** The code for a link; with a project it reaches that project alone. */
    mintLinkCode(scope: { projectPath?: string } = {}): string {
      const code = secret();
      links.set(code, { scope, expires: now() + linkLifeMs });
      return code;
    },

    /** The first load of a link: the cookie that the answer must set, or nothing for a code that is used or too old. */
    openLink(code: string, port: number): string | undefined {
      const link = findLink(code);
      if (!link || link.opened) return undefined;
      const session = { ...link.scope, id: randomUUID(), cookie: secret(), key: secret() };
      link.opened = session;
      sessions.set(session.id, session);
      return `vna-tab-${port}-${session.id}=${session.cookie}; Path=/; HttpOnly; SameSite=Strict`;
    },

    /** The key of the session, once, for the browser that opened the link. */
    takeKey(code: string, request: Request, port: number): string | undefined {
      const link = findLink(code);
      if (!link?.opened || !byCookie(request, port).includes(link.opened)) return undefined;
      links.delete(code);
      return link.opened.key;
    },

    /** Whose data the request may read: one browser may hold several sessions. */
    mayRead: (request: Request, port: number): TabSession[] => byCookie(request, port),

    /** Who calls, by the key in the request's header. */
    callerOf(request: Request): TabSession | undefined {
      const key = /^Bearer (\S+)$/.exec(request.headers.get('authorization') ?? '')?.[1];
      return key === undefined ? undefined : [...sessions.values()].find((session) => sameSecret(key, session.key));
    },
  };
}

export type TabSessions = ReturnType<typeof createTabSessions>;
