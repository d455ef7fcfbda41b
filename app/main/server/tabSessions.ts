import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { z } from 'zod';
import { readCookies, sameSecret } from './readKey.ts';

const linkLifeMs = 2 * 60_000;
const sessionLifeMs = 7 * 24 * 3600_000;

/** A page in an ordinary browser tab. Without a project it may do all that needs no window. */
export interface TabSession {
  id: string;
  projectPath?: string;
}

/** As it is kept on disk: the secrets themselves are with the browser alone. */
export interface KeptSession extends TabSession {
  opened: number;
  /** The hash of the cookie by which the browser may read: pictures and films bring no header. */
  cookieHash: string;
  /** The hash of the key for calls and writes: other servers on this computer see the cookies, and not this. */
  keyHash: string;
}

/** A damaged file only costs the open tabs a new link. */
export function parseKeptSessions(value: unknown): KeptSession[] {
  return z.array(keptSession).safeParse(value).data ?? [];
}

const keptSession = z.object({
  id: z.string(),
  projectPath: z.string().optional(),
  opened: z.number(),
  cookieHash: z.string(),
  keyHash: z.string(),
});

interface Link {
  scope: { projectPath?: string };
  expires: number;
  /** Set by the first browser that opens the link; only that one may take the session's key. */
  opened?: { session: KeptSession; key: string };
}

export interface TabSessionsParts {
  now?: () => number;
  /** From the launch before: tabs that are still open go on working. */
  before?: KeptSession[];
  keep?: (sessions: KeptSession[]) => void;
}

const secret = () => randomBytes(32).toString('base64url');
const hash = (text: string) => createHash('sha256').update(text).digest('hex');

/** Links are for one browser and two minutes; what they open lasts for days, also when the app starts anew. */
export function createTabSessions({ now = Date.now, before = [], keep = () => undefined }: TabSessionsParts = {}) {
  const links = new Map<string, Link>();
  const isYoung = ({ opened }: KeptSession) => opened > now() - sessionLifeMs;
  const sessions = new Map(before.filter(isYoung).map((session) => [session.id, session]));

  function findLink(code: string): Link | undefined {
    for (const [known, link] of links) if (link.expires <= now()) links.delete(known);
    return links.get(code);
  }

  function byCookie(request: Request, port: number): KeptSession[] {
    const prefix = `vna-tab-${port}-`;
    return readCookies(request.headers.get('cookie')).flatMap(([name, value]) => {
      const session = name.startsWith(prefix) ? sessions.get(name.slice(prefix.length)) : undefined;
      return session && isYoung(session) && sameSecret(hash(value), session.cookieHash) ? [session] : [];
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
      const [cookie, key] = [secret(), secret()];
      const session = { ...link.scope, id: randomUUID(), opened: now(), cookieHash: hash(cookie), keyHash: hash(key) };
      link.opened = { session, key };
      sessions.set(session.id, session);
      keep([...sessions.values()].filter(isYoung));
      return `vna-tab-${port}-${session.id}=${cookie}; Path=/; HttpOnly; SameSite=Strict`;
    },

    /** The key of the session, once, for the browser that opened the link. */
    takeKey(code: string, request: Request, port: number): string | undefined {
      const opened = findLink(code)?.opened;
      if (!opened || !byCookie(request, port).includes(opened.session)) return undefined;
      links.delete(code);
      return opened.key;
    },

    /** Whose data the request may read: one browser may hold several sessions. */
    mayRead: (request: Request, port: number): TabSession[] => byCookie(request, port),

    /** Who calls, by the key in the request's header. */
    callerOf(request: Request): TabSession | undefined {
      const key = /^Bearer (\S+)$/.exec(request.headers.get('authorization') ?? '')?.[1];
      if (key === undefined) return undefined;
      const given = hash(key);
      return [...sessions.values()].find((session) => isYoung(session) && sameSecret(given, session.keyHash));
    },
  };
}

export type TabSessions = ReturnType<typeof createTabSessions>;
