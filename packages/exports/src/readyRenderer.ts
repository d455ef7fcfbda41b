import type { ReadyLine } from '@vantora/studio-contracts/exports/toolLines.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isAlive } from '@vantora/system/process/isAlive.ts';
import { type Child, startChild } from '@vantora/system/process/startChild.ts';
import { tmpdir } from 'node:os';
import type { RenderParts } from './renderJob.ts';

/** It needs some 200 MB, which nobody misses for so long. */
const REST_MS = 180_000;

/** What the app tells its tool. The rest of the environment may grow while the app runs, and changes no film. */
const settingsOf = (env: NodeJS.ProcessEnv) =>
  JSON.stringify(Object.entries(env).filter(([name]) => name.startsWith('VANTORA_')));

/**
 * Keeps one `vantora render` that has begun before it was asked for: its browser runs, and a film is loaded. The next export
 * takes it over. What was made ready of another film, or of another state of it, does not count.
 */
export function createReadyRenderer({ tool, signatureOf }: Pick<RenderParts, 'tool' | 'signatureOf'>) {
  let ready: { child: Child; settings: string } | undefined;
  let rest: NodeJS.Timeout | undefined;
  /** How often each project has changed: one that has changed back since may have been loaded in between. */
  const changes = new Map<Folder, number>();
  const stateOf = (project: Folder, fingerprint: string) => `${fingerprint} ${changes.get(project) ?? 0}`;

  function start(): Child {
    const { program, args, env } = tool(['render', '--waits']);
    const child = startChild(program, args, {
      cwd: tmpdir(), // a project's folder may be moved meanwhile
      env: { ...env, NO_COLOR: '1', VANTORA_DESKTOP_PROJECT: '' },
    });
    ready = { child, settings: settingsOf(env) };
    return child;
  }

  /** Nothing when it has ended, or one that is started now would work in another way. */
  function current(): Child | undefined {
    const pid = ready?.child.pid();
    if (ready && pid !== undefined && isAlive(pid) && ready.settings === settingsOf(tool([]).env)) return ready.child;
    void end();
    return undefined;
  }

  async function end(): Promise<void> {
    clearTimeout(rest);
    const child = ready?.child;
    ready = undefined;
    await child?.end();
  }

  const line = (words: ReadyLine) => `${JSON.stringify(words)}\n`;

  return {
    /** The project's film is likely to be exported soon. */
    async prepare(project: Folder): Promise<void> {
      const state = stateOf(project, await signatureOf(project));
      const child = current() ?? start();
      child.stdin.write(line({ film: project, state }));
      clearTimeout(rest);
      rest = setTimeout(() => void end(), REST_MS).unref();
    },
    changed: (project: Folder) => void changes.set(project, (changes.get(project) ?? 0) + 1),
    /** Lets it render, and hands it over. Nothing where none is ready. */
    take([, ...args]: string[], project: Folder, fingerprint: string): Child | undefined {
      const child = current();
      child?.stdin.end(line({ args, state: stateOf(project, fingerprint) }));
      clearTimeout(rest);
      ready = undefined;
      return child;
    },
    end,
  };
}
