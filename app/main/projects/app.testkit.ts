import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';
import { createRecordingShell } from '@vantora/shell/recordingShell.ts';
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { installShell } from '../surfaces/installShell.ts';
import type { InstallStep } from '../host.ts';
import { installSteps } from '../start/installSteps.ts';
import { startApp } from '../start/startApp.ts';

const repository = join(import.meta.dirname, '../../..');

/**
 * The whole main process in a home folder of its own, with an empty page and dialogs that the test answers. `more` stand
 * in for the concerns of the same name.
 */
export async function startInHome(files: Record<string, string>, more: InstallStep[] = []) {
  const home = await realpath(await mkdtemp(join(tmpdir(), 'main-home-')));
  const at = (path: string) => join(home, path);
  const page = { '.pages/index.html': '<!doctype html><title>Vantora</title>' };
  for (const [path, text] of Object.entries({ ...page, ...files })) {
    await mkdir(dirname(at(path)), { recursive: true });
    await writeFile(at(path), text);
  }
  Object.assign(process.env, {
    HOME: home,
    VANTORA_DESKTOP_DATA: at('.data'),
    VANTORA_PROJECTS_ROOT: '',
    PATH: `${join(repository, 'dev/agent/bin')}${delimiter}${process.env.PATH}`,
  });
  // Whatever the copy of the app can, newer ones can too, and they take ten times as long to start.
  useOwnFfmpeg();
  let shell!: ReturnType<typeof createRecordingShell>;
  const { host } = await startApp({
    paths: { data: at('.data'), pages: at('.pages'), resources: join(repository, 'app/resources') },
    env: process.env,
    createShell: (options) => (shell = createRecordingShell(options)),
    firstSteps: [{ name: 'shell', install: installShell }],
    // All are there at once: tests reach into them without a page that would call them.
    steps: () =>
      Promise.all(
        [...installSteps.filter(({ name }) => more.every((other) => other.name !== name)), ...more].map(async (step) =>
          'load' in step ? { name: step.name, install: await step.load() } : step,
        ),
      ),
    launch: { args: [], folder: home },
    say: () => {},
    exit: () => {},
  });
  await host.mainWindow.opened;
  const run = <Answer>(script: string) => host.mainWindow.current!.run<Answer>(script);
  let calls = 0;

  /** As the page's own code would; a refusal is answered as its sentence. On a busy computer it outlasts one script's limit. */
  async function call<Answer>(method: string, ...args: unknown[]): Promise<Answer> {
    const asked = `desktop.${method}(...${JSON.stringify(args)}).catch((failure) => failure.message)`;
    const script = `Promise.race([
      (window.call${++calls} ??= ${asked}.then((answer) => ({ answer }))),
      new Promise((later) => setTimeout(later, 2000, null)),
    ])`;
    for (;;) {
      const ended = await run<{ answer: Answer } | null>(script);
      if (ended) return ended.answer;
    }
  }

  return {
    host,
    at,
    recording: shell.recording,
    run,
    call,
    async close() {
      await host.quit.now();
      await rm(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

export type AppInHome = Awaited<ReturnType<typeof startInHome>>;
