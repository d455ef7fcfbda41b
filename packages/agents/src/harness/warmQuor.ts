/*
 * Runs the launcher in a throwaway project and notes in a marker file which build has spoken. A
 * matching marker ends warmQuor at once; otherwise it writes a project and a record, and speaks
 * tells whether output came. Only then is the marker written, so a silent run is tried again at
 * the next call.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { recordVariable } from './runRecord.ts';

const longestMs = 60_000;

export interface WarmUp {
  /** The app's. */
  build: string;
  /**
   * Holds the marker, `warm.json`.
   */
  home: Folder;
  launcher: string;
  vantora: readonly string[];
  env: NodeJS.ProcessEnv;
}

/**
 * Starts the app's own agent once for each build, with a model that nobody answers for, so that its first run starts
 * fast.
 */
export async function warmQuor({ build, home, launcher, vantora, env }: WarmUp): Promise<void> {
  const marker = join(home, 'warm.json');
  // A marker that can't be read counts as none, which costs no more than another start.
  const known = (await readJsonOr(marker, null).catch(() => null)) as { build?: unknown } | null;
  if (known?.build === build) return;
  const project = await mkdtemp(join(tmpdir(), 'vna-warm-'));
  // Set just before each stage, so that a failure carries the name of the one it broke.
  let step = 'project';
  try {
    await writeFile(join(project, FILM_PAGE), '<div data-vna-id="vna-root"></div>\n');
    // The agent's home lies inside the temporary project, so what it keeps there is removed with
    // it.
    const record = {
      ...{ profile: 'vantora-desktop', projectRoot: project, vantora, model: 'claude-sonnet-5-5', skills: [] },
      llm: { url: 'http://127.0.0.1:9/llm', token: 'warm', maxBodyBytes: 1024 },
      quorHome: join(project, 'home'),
      access: { writableDirs: [], readOnlyDirs: [], mode: 'auto' },
    };
    step = 'start';
    if (!(await speaks(launcher, project, { ...env, [recordVariable]: JSON.stringify(record) }))) return;
    step = 'marker';
    await writeJson(marker, { build });
  } catch (failure) {
    throw markFailure(failure, { stage: step });
  } finally {
    await rm(project, { recursive: true, force: true, maxRetries: 3 });
  }
}

/** Starts the agent and waits for its first words: by then the system has read all of its files once. */
async function speaks(launcher: string, cwd: Folder, env: NodeJS.ProcessEnv): Promise<boolean> {
  const child = startChild(process.execPath, [launcher, 'run', '--'], {
    cwd,
    env,
    stderr: 'ignore',
    background: true,
    signal: timeLimit(longestMs),
  });
  child.stdin.end('Say done.');
  const spoke = new Promise<true>((settle) => child.stdout.once('data', () => settle(true)));
  // Output gives true, an end without output gives false, whichever comes first. The time limit
  // above keeps a silent child from holding this up for good.
  const answer = await Promise.race([spoke, child.ended.then(() => false)]);
  // Awaited before returning, because the caller then deletes the folder in which the child runs.
  await child.end(0);
  return answer;
}
