import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { Socket } from 'node:net';
import { setTimeout } from 'node:timers/promises';
import type { HttpBindings } from '@hono/node-server';
import { tabBridgePaths } from '@vantora/shared/tabBridge.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { Hono } from 'hono';
import { getPath } from 'hono/utils/url';
import type { TabSession, TabSessions } from './tabSessions.ts';
import { readAsker, readHost, type Asker, type AskerParts } from './asker.ts';
import { listenOnKeptPort } from './portKeeper.ts';
import type { ReadKey } from './readKey.ts';
import { routeErrorAnswer } from './routeErrors.ts';
import { slotNames, type InstallRoutes, type ServerEnv, type SlotName } from './slots.ts';

export interface StudioServerParts {
  portFile: string;
  windowOrigin: string;
  readKey: ReadKey;
  tabs: TabSessions;
  admitsWindow: (incoming: IncomingMessage) => boolean;
  keep: (file: string, text: string) => Promise<void>;
  /** Which folder a project's id stands for. */
  folderOf: (projectId: string) => Promise<string | undefined>;
  /** Brings the concerns whose routes a path may belong to, if they are still to come. */
  arrive?: (path: string) => Promise<void>;
}

/** Answers for `http://HOST.page.localhost`, or nothing when the host is not its own. */
export type PageHost = (request: Request, host: string) => Promise<Response | undefined>;

/** A proof that only some routes know: a frame's token, an agent's key. */
export type Admission = (request: Request) => boolean | Promise<boolean>;

/** For what a page sends while it closes to arrive. */
const closingPageMs = 150;

const refuse = (sentence: string) => new Response(sentence, { status: 403, headers: { 'cache-control': 'no-store' } });
const oldLink =
  'This link has been used or is too old. Start Vantora once more: the app that runs gives you a new one.';

const noLink =
  'Vantora opens in a browser by a link of its own. Start Vantora once more: the app that runs gives you one.';
const isPageLoad = (request: Request) =>
  request.method === 'GET' && (request.headers.get('accept') ?? '').includes('text/html');

/** The app's one server, on the loopback address only. Without a proof nobody gets anything from it. */
export function createStudioServer(parts: StudioServerParts) {
  const { folderOf, readKey, tabs } = parts;
  const slots = new Map<SlotName, (() => Hono<ServerEnv>)[]>(slotNames.map((name) => [name, []]));
  const pageHosts: PageHost[] = [];
  const admissions: Admission[] = [];
  let bound: { server: Server; asked: AskerParts } | undefined;
  let open: () => void = () => undefined;
  const opened = new Promise<void>((settle) => (open = settle));
  /** Made with the first request after a slot was filled. */
  let routes: Hono<ServerEnv> | undefined;

  /** Requests that change something and have no answer yet. */
  const changes = new Set<Promise<unknown>>();

  async function isAdmitted(request: Request) {
    for (const admits of admissions) if (await admits(request)) return true;
    return false;
  }

  /** A session that a link opened for one project sees nothing of the others. */
  async function mayUseProject(sessions: TabSession[], path: string) {
    const isOfProjects = /^\/(?:api|posters)\//.test(path);
    if (!isOfProjects || sessions.some((session) => session.projectPath === undefined)) return true;
    const id = /^\/(?:api\/projects|posters)\/([^/%]+)(?:\/|$)/.exec(path)?.[1];
    const folder = id === undefined ? undefined : await folderOf(id);
    return folder !== undefined && sessions.some((session) => session.projectPath === folder);
  }

  async function hasRight(asker: Asker, request: Request): Promise<boolean> {
    if (asker.kind === 'app' || asker.kind === 'window') return true;
    if (asker.kind === 'outside') return false;
    // As the routes read it: for them "/%61pi/" is "/api/".
    const path = getPath(request);
    const callers = asker.caller ? [asker.caller] : [];
    // A tab has no key yet when it asks for it.
    const reads = ['GET', 'HEAD'].includes(request.method) || path === tabBridgePaths.session;
    const sessions = reads ? [...asker.readers, ...callers] : callers;
    return sessions.length > 0 && mayUseProject(sessions, path);
  }

  function buildRoutes() {
    const routes = new Hono<ServerEnv>();
    for (const name of slotNames) for (const made of slots.get(name)!) routes.route('/', made());
    routes.notFound(() => new Response('not found', { status: 404 }));
    routes.onError((failure, context) => {
      const { answer, report } = routeErrorAnswer(failure, context);
      if (report) noteError(failure, report.operation, { name: report.name, code: report.code });
      return answer;
    });
    return routes;
  }

  async function answer(asked: AskerParts, request: Request, env: HttpBindings): Promise<Response> {
    await opened;
    await parts.arrive?.(getPath(request));
    const { fetch } = (routes ??= buildRoutes());
    const host = readHost(env.incoming.headers.host ?? null, asked);
    if (!host) return refuse('forbidden host');
    if (host.kind === 'page') {
      for (const serve of pageHosts) {
        const served = await serve(request, host.host);
        if (served) return served;
      }
      return new Response(null, { status: 404 });
    }
    const asker = readAsker(request, env.incoming, host, asked);
    const code = host.kind === 'tab' && request.method === 'GET' ? new URL(request.url).searchParams.get('code') : null;
    const cookie = code === null ? undefined : tabs.openLink(code, asked.port);
    if (cookie !== undefined) {
      const page = await fetch(request, { ...env, asker });
      const headers = new Headers(page.headers);
      headers.append('set-cookie', cookie);
      return new Response(page.body, { status: page.status, headers });
    }
    if ((await hasRight(asker, request)) || (await isAdmitted(request))) return fetch(request, { ...env, asker });
    if (code !== null) return refuse(oldLink);
    // A person who has typed or kept the bare address.
    if (asker.kind === 'outside' && !asker.isForeign && isPageLoad(request)) return refuse(noLink);
    return refuse(asker.kind === 'outside' && asker.isForeign ? 'forbidden origin' : 'forbidden');
  }

  return {
    /** `install` is called once, when somebody asks for a page. */
    slot(name: SlotName, install: InstallRoutes) {
      let made: Hono<ServerEnv> | undefined;
      const make = () => {
        if (!made) install((made = new Hono()));
        return made;
      };
      slots.get(name)!.push(make);
      routes = undefined;
    },
    addPageHost: (host: PageHost) => void pageHosts.push(host),
    admit: (admission: Admission) => void admissions.push(admission),

    /** Whoever asks already waits for `start`. */
    async listen(): Promise<Server> {
      if (bound) return bound.server;
      const asked: AskerParts = { ...parts, port: 0 };
      const loadReader = async () => {
        const { getRequestListener } = await import('@hono/node-server');
        return getRequestListener(
          (request, env) => {
            const answered = answer(asked, request, env as HttpBindings);
            if (request.method !== 'GET' && request.method !== 'HEAD') {
              changes.add(answered);
              const over = () => changes.delete(answered);
              answered.then(over, over);
            }
            return answered;
          },
          { overrideGlobalObjects: false },
        );
      };
      // Its code takes a twentieth of a second, and the browser of the windows waits for the port alone.
      let reader: ReturnType<typeof loadReader> | undefined;
      void opened.then(() => (reader ??= loadReader()));
      const server = createServer((incoming, outgoing) => {
        void (reader ??= loadReader()).then((read) => read(incoming, outgoing));
      });
      // Whoever serves sockets lifts the limit; an upgrade that nobody wants ends with it.
      server.on('upgrade', (_request, socket) => (socket as Socket).setTimeout(5000, () => socket.destroy()));
      const port = await listenOnKeptPort(server, parts.portFile, parts.keep);
      asked.port = port;
      bound = { server, asked };
      return server;
    },
    async start(): Promise<Server> {
      const server = await this.listen();
      open();
      return server;
    },

    get port() {
      if (!bound) throw new Error('The server has not started.');
      return bound.asked.port;
    },
    /** For tabs, agents and the main process's own requests; ends with a slash. */
    get baseUrl() {
      return `http://127.0.0.1:${this.port}/`;
    },
    /** What the main process adds to its own requests. */
    headers: readKey.headers,

    /** A page that closes sends its last change on the way out; that must be written before histories close. */
    async lastChanges() {
      await setTimeout(closingPageMs);
      while (changes.size > 0) await Promise.allSettled(changes);
    },

    async stop() {
      if (!bound) return;
      const { server } = bound;
      const closed = new Promise<void>((settle) => server.close(() => settle()));
      server.closeAllConnections();
      await closed;
    },
  };
}

export type StudioServer = ReturnType<typeof createStudioServer>;
