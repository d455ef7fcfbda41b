import { spawn } from 'node:child_process';
import { cp, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium, type Page } from 'playwright-core';

const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...quiet } = process.env;

/** What is waited for comes at once, but for a machine that is busy with other things. Milliseconds. */
const LONGEST_WAIT = 90_000;

interface AppOptions {
  /** More variables for the app. */
  env?: NodeJS.ProcessEnv;
  /** Before the app starts, which reads the projects at once. */
  prepare?: (projects: string) => Promise<unknown>;
  /** A file that the browser's microphone plays, again and again. */
  microphone?: string;
}

/** The real app without windows, with copies of films as its projects (sample films by their name, others by their folder), driven in a browser tab. */
export async function openAppInTab(films: Record<string, string>, { env, microphone, prepare }: AppOptions = {}) {
  const home = await mkdtemp(join(tmpdir(), 'vantora-e2e-'));
  const [projects, exports, person] = [join(home, 'projects'), join(home, 'exports'), join(home, 'person')];
  await Promise.all([mkdir(projects), mkdir(person)]);
  for (const [name, film] of Object.entries(films)) {
    await cp(film.includes('/') ? film : join('dev/films', film), join(projects, name), { recursive: true });
  }
  await prepare?.(projects);
  const agentLog = join(home, 'agents.log');
  const fakeMicrophone = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
  const launching = chromium.launch({
    // Without the windows, tabs and menus of the whole browser, which nobody sees.
    executablePath: '/usr/bin/chromium-headless-shell',
    args: [
      '--no-sandbox',
      ...(microphone ? [...fakeMicrophone, `--use-file-for-fake-audio-capture=${microphone}`] : []),
    ],
  });

  async function start() {
    const app = spawn(process.execPath, ['scripts/start.mjs'], {
      env: {
        ...quiet,
        // Nothing of whoever runs the tests is read or changed, and nothing is left from one run for the next.
        HOME: person,
        // Found on the Path under the names of the coding agents, before any real one.
        PATH: `${resolve('dev/agent/bin')}:${quiet.PATH}`,
        VNA_STANDIN_HOME: join(home, 'agent'),
        VNA_STANDIN_LOG: agentLog,
        VANTORA_DESKTOP_DATA: join(home, 'data'),
        VANTORA_PROJECTS_ROOT: projects,
        XDG_DOWNLOAD_DIR: exports,
        ...env,
      },
    });
    const ended = new Promise((settle) => app.once('exit', settle));
    let said = '';
    const link = await new Promise<string>((settle, fail) => {
      const hear = (words: Buffer) => {
        said += words.toString();
        const [address] = /http:\S+code=\S+/.exec(said) ?? [];
        if (address) settle(address);
      };
      app.stdout.on('data', hear);
      app.stderr.on('data', hear);
      void ended.then(() => fail(new Error(`The app did not start:\n${said}`)));
    });
    const browser = await launching;
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    page.context().setDefaultTimeout(LONGEST_WAIT);
    await page.goto(link);
    return {
      page,
      async stop() {
        await page.close();
        app.kill('SIGTERM');
        await ended;
      },
    };
  }

  let running = await start();
  return {
    projects,
    exports,
    /** Where the stand-in agent notes what it is asked. */
    agentLog,
    page: (): Page => running.page,
    async restart() {
      await running.stop();
      running = await start();
    },
    async close() {
      await running.stop();
      await (await launching).close();
      // What the app has started ends a moment after it.
      await rm(home, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

export type AppInTab = Awaited<ReturnType<typeof openAppInTab>>;
