import { spawn } from 'node:child_process';
import { cp, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';

const { DISPLAY: _display, WAYLAND_DISPLAY: _wayland, ...env } = process.env;

/** The real app without windows, with copies of films as its projects (sample films by their name, others by their folder), driven in a browser tab. */
export async function openAppInTab(films: Record<string, string>) {
  const home = await mkdtemp(join(tmpdir(), 'vantora-e2e-'));
  const [projects, exports] = [join(home, 'projects'), join(home, 'exports')];
  await mkdir(projects);
  for (const [name, film] of Object.entries(films)) {
    await cp(film.includes('/') ? film : join('dev/films', film), join(projects, name), { recursive: true });
  }
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });

  async function start() {
    const app = spawn(process.execPath, ['scripts/start.mjs'], {
      env: {
        ...env,
        VANTORA_DESKTOP_DATA: join(home, 'data'),
        VANTORA_PROJECTS_ROOT: projects,
        XDG_DOWNLOAD_DIR: exports,
      },
    });
    let said = '';
    const link = await new Promise<string>((resolve, reject) => {
      const hear = (words: Buffer) => {
        said += words.toString();
        const [address] = /http:\S+code=\S+/.exec(said) ?? [];
        if (address) resolve(address);
      };
      app.stdout.on('data', hear);
      app.stderr.on('data', hear);
      app.once('exit', () => reject(new Error(`The app did not start:\n${said}`)));
    });
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    await page.goto(link);
    return {
      page,
      async stop() {
        await page.close();
        const ended = new Promise((resolve) => app.once('exit', resolve));
        app.kill('SIGTERM');
        await ended;
      },
    };
  }

  let running = await start();
  return {
    projects,
    exports,
    page: (): Page => running.page,
    async restart() {
      await running.stop();
      running = await start();
    },
    async close() {
      await running.stop();
      await browser.close();
      await rm(home, { recursive: true, force: true });
    },
  };
}

export type AppInTab = Awaited<ReturnType<typeof openAppInTab>>;
