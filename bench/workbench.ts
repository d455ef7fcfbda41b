import { startChild, type Child } from '@vantora/system/process/startChild.ts';
import { once } from 'node:events';
import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { appEnvironment, appOptions } from '../scripts/appProcess.mjs';
import { chromium, type Browser, type Frame, type Page } from 'playwright-core';
import { pressToPaint, watchPaints } from './paints.ts';

const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...quiet } = process.env;
const root = join(import.meta.dirname, '..');

interface AppOptions {
  /** A private one; without it the app is used in a browser tab. */
  display?: string;
  env?: NodeJS.ProcessEnv;
  pages?: string;
}

/** The real app with copies of sample films below `folder`, and all that a row starts beside it; `close` ends everything. */
export function createWorkbench(folder = tmpdir()) {
  const stops: (() => unknown)[] = [];
  let place: Promise<string> | undefined;
  let browser: Promise<Browser> | undefined;

  const bench = {
    /** A private folder. */
    place: () =>
      (place ??= mkdtemp(join(folder, 'vantora-bench-')).then((made) => {
        stops.push(() => rm(made, { recursive: true, force: true, maxRetries: 5 }));
        return made;
      })),
    ends: (stop: () => unknown) => void stops.push(stop),

    /** Copies of a sample film as projects; without its media they cost little. Answers the projects' folder. */
    async films(names: string[], film = 'launch', withMedia = true): Promise<string> {
      const projects = join(await bench.place(), 'projects');
      await mkdir(projects, { recursive: true });
      const filter = (path: string) => withMedia || !/\/(?:assets|fonts)$/.test(path);
      for (const name of names) {
        await cp(join(root, 'dev/films', film), join(projects, name), { recursive: true, filter });
        await writeFile(join(projects, name, 'project.json'), JSON.stringify({ name }));
      }
      return projects;
    },

    /** Starts the main process alone: building is no part of it. */
    async startApp({ display, env, pages = process.env.VANTORA_PAGES }: AppOptions = {}) {
      const home = await bench.place();
      const child = startChild(process.execPath, [...appOptions, join(process.env.VANTORA_PROGRAMS!, 'main.mjs')], {
        env: {
          ...quiet,
          ...appEnvironment,
          ...(display && { DISPLAY: display }),
          VANTORA_PAGES: pages,
          VANTORA_RESOURCES: join(root, 'app/resources'),
          VANTORA_DESKTOP_DATA: join(home, 'data'),
          VANTORA_PROJECTS_ROOT: join(home, 'projects'),
          // Found on the Path under the names of the coding agents, before any real one.
          PATH: `${resolve(root, 'dev/agent/bin')}:${process.env.PATH}`,
          VNA_STANDIN_HOME: join(home, 'agent'),
          ...env,
        },
      });
      const stop = () => child.end(10_000);
      stops.push(stop);
      return { pid: child.pid()!, link: linkOf(child), stop };
    },

    /** A private display; answers its name. */
    async openScreen(): Promise<string> {
      const screen = startChild('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24'], { stderr: 'ignore' });
      stops.push(() => screen.end(500));
      const [number] = (await screen.stdout.toArray.call(screen.stdout.take(1))) as Buffer[];
      return `:${String(number).trim()}`;
    },

    browser: () =>
      (browser ??= chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] }).then((started) => {
        stops.push(() => started.close());
        return started;
      })),

    /** A page alone, without the app, as a reference. */
    async serve(page: string): Promise<{ address: string; server: Server }> {
      const answer = createServer(
        (_request, response) => void response.setHeader('content-type', 'text/html').end(page),
      );
      const server = answer.listen(0, '127.0.0.1');
      await once(server, 'listening');
      stops.push(() => server.close());
      return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, server };
    },

    async page(): Promise<Page> {
      const page = await (await bench.browser()).newPage({ viewport: { width: 1440, height: 900 } });
      page.setDefaultTimeout(90_000);
      await page.addInitScript(watchPaints);
      return page;
    },

    /** The app in a browser tab, on Home. */
    async openApp(options?: AppOptions) {
      const page = await bench.page();
      const app = await bench.startApp(options);
      await page.goto(await app.link);
      await page.getByRole('textbox').first().waitFor();
      return { page, pid: app.pid };
    },

    async close() {
      for (const stop of stops.splice(0).toReversed()) await stop();
    },
  };
  return bench;
}

export type Workbench = ReturnType<typeof createWorkbench>;

/** The address that the app prints where there is no screen. */
function linkOf(child: Child): Promise<string> {
  const link = new Promise<string>((settle, fail) => {
    let said = '';
    const hear = (words: Buffer) => {
      said += words.toString();
      const [address] = /http:\S+code=\S+/.exec(said) ?? [];
      if (address) settle(address);
    };
    child.stdout.on('data', hear);
    child.stderr?.on('data', hear);
    void child.ended.then(() => fail(new Error(`The app ended: ${said}`)));
  });
  link.catch(() => undefined); // with a display nobody asks for it
  return link;
}

/** Presses a project's tile; answers the film's own frame, and how long its first whole picture took. */
export async function openFilm(page: Page, name: string): Promise<{ frame: Frame; paintedMs: number }> {
  const tile = page.getByRole('main').getByRole('listitem').filter({ hasText: name }).getByRole('button').first();
  const paintedMs = await pressToPaint(page, page, "document.querySelector('vantora-player')?.painted", () =>
    tile.click(),
  );
  const shown = await page.locator('[data-film-box] iframe').last().elementHandle();
  return { frame: (await shown!.contentFrame())!, paintedMs };
}
