/*
 * Tries real agent programs against a scripted model, through the app itself, and prints a tick or
 * a cross for the rows it runs. The model opens first, because its address goes into the programs'
 * settings; programs, projects and access are in place before the app starts with them. The rows
 * then run one after another, sharing one app, one home folder and the list of words that the
 * model has heard. The exit code is 1 if a row went wrong.
 */
import { engineLabel } from '@vantora/agents/engines.ts';
import { NOT_NOW } from '@vantora/runs/runApproval.ts';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { createWorkbench } from '../../bench/workbench.ts';
import { cacheFolder, installProgram } from './installPrograms.ts';
import { realPrograms } from './programs.data.ts';
import { type Row, longList, shortList } from './rows.ts';
import { openModel } from './server.ts';

const {
  positionals: asked,
  values: { whole },
} = parseArgs({ allowPositionals: true, options: { whole: { type: 'boolean' } } });
/**
 * With no names given, all programs are tried. A name that realPrograms lacks is passed over
 * silently.
 */
const names = Object.keys(realPrograms).filter((name) => !asked.length || asked.includes(name));
const rows = whole ? [...longList, ...shortList] : shortList;
await mkdir(cacheFolder, { recursive: true });
/**
 * Becomes HOME for the app, so that the programs find the settings written below and not those of
 * whoever runs this.
 */
const home = await mkdtemp(join(cacheFolder, 'home-'));
/** What the model has been asked for, newest last. */
const heard: string[] = [];
const model = await openModel({ heard: ({ words }) => void heard.push(words) });
const bench = createWorkbench(cacheFolder);
let failed = false;

try {
  const bins: string[] = [];
  let env: Record<string, string> = {};
  for (const name of names) {
    const program = realPrograms[name]!;
    console.log(`Getting ${engineLabel(name)}: ${program.packages.join(' ')}`);
    bins.push(await installProgram(name, program));
    // All programs share one environment; where two set the same variable, the later one wins.
    env = { ...env, ...program.env?.(model.address) };
    for (const [path, content] of Object.entries(program.files?.(model.address) ?? {})) {
      await mkdir(dirname(join(home, path)), { recursive: true });
      await writeFile(join(home, path), typeof content === 'string' ? content : JSON.stringify(content));
    }
  }
  // Finds the row by identity, so it needs the very object from rows. A copy, such as the one run
  // makes for an earlier turn, would give -1; that is why run is handed the project.
  const projectOf = (name: string, row: Row) => `${name}-${rows.indexOf(row)}`;
  const projects = await bench.films(
    names.flatMap((name) => rows.map((row) => projectOf(name, row))),
    'frames',
  );
  await writeJson(join(await bench.place(), 'data/agents.json'), { access: 'full' });
  // The installed programs come first, ahead of others of the same name on this computer.
  const PATH = [...bins, dirname(process.execPath), '/usr/local/bin', '/usr/bin', '/bin'].join(':');
  const { page } = await bench.openApp({ env: { ...env, HOME: home, PATH, SHELL: '/bin/sh' } });
  // Arguments travel as JSON inside the expression, so they must be plain data, and undefined
  // arrives as null.
  const call = <Answer>(method: string, ...args: unknown[]) =>
    page.evaluate<Answer>(`desktop.agent.${method}(...${JSON.stringify(args)})`);

  // Starts a job and looks at it every 50 ms until it is no longer live. A look does at most one
  // thing, and an open question goes before everything else.
  async function run(name: string, project: string, row: Row): Promise<AgentJob> {
    const { answer = NOT_NOW, earlier, meanwhile, until, words } = row;
    // Runs the earlier words to their end in the same project. Clearing earlier stops the
    // recursion after one step; the row's other fields hold for that turn too.
    if (earlier) await run(name, project, { ...row, earlier: undefined, words: earlier });
    // Emptied after the earlier turn, or its words could set off the stop or steer too soon.
    heard.length = 0;
    const id = await call<string>('run', project, words, name, null, {});
    let isWaiting = meanwhile !== undefined;
    for (;;) {
      const job = (await call<AgentJob[]>('jobs', project)).find((one) => one.id === id);
      const [asked] = job?.question?.items ?? [];
      if (job && asked) await call('answer', id, job.question!.id, { [asked.id]: [answer] });
      else if (job && !isLive(job)) return job;
      else if (job && until?.test(job.activity)) await call('cancel', id);
      else if (isWaiting && heard.some((said) => said.includes(words))) {
        // The model has now heard this turn's words, so the job is under way. Cleared first, so
        // that it is stopped or steered only once.
        isWaiting = false;
        if (meanwhile === 'stop') await call('cancel', id);
        else await call('steer', id, meanwhile!.steer);
      }
      await wait(50);
    }
  }

  const { rows: engines } = await call<{ rows: EngineRow[] }>('engines');
  for (const name of names) {
    const { needsAccount } = realPrograms[name]!;
    const { state, version } = engines.find(({ id }) => id === name)!;
    console.log(`\n${engineLabel(name)} ${version}: ${state}`);
    for (const row of rows) {
      // Without only, the result is undefined and not false, so the row runs for all engines.
      if (row.only?.includes(name) === false) continue;
      const project = join(projects, projectOf(name, row));
      if (needsAccount && !row.withoutAccount) {
        console.log(`  –  ${row.what}: only with an account`);
        continue;
      }
      await row.prepare?.(project, home);
      // Set anew for each row that runs, since the app is shared and would otherwise keep the
      // access of the row before.
      await call('setAccess', row.access ?? 'full');
      const began = performance.now();
      const job = await run(name, project, row);
      const seconds = ((performance.now() - began) / 1000).toFixed(1);
      const wrong = await row.wrong(job, project);
      failed ||= Boolean(wrong);
      console.log(`  ${wrong ? '✗' : '✓'}  ${row.what}, ${seconds} s${wrong ? `\n     ${String(wrong)}` : ''}`);
    }
  }
} finally {
  // The app goes first, because its programs use both the model and the home folder.
  await bench.close();
  model.close();
  await rm(home, { recursive: true, force: true, maxRetries: 10 });
}
process.exit(failed ? 1 : 0);
