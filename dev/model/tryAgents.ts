import { engineLabel } from '@vantora/agents/engines.ts';
import { NOT_NOW } from '@vantora/runs/runApproval.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { mkdir, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { createWorkbench } from '../../bench/workbench.ts';
import { makeHostile } from './hostileFolder.ts';
import { cacheFolder, installProgram } from './installPrograms.ts';
import { realPrograms } from './programs.data.ts';
import { openModel } from './server.ts';

interface Row {
  what: string;
  words: string;
  /** Answers what is wrong, if anything. */
  wrong: (job: AgentJob, project: string) => unknown;
  /** The run is stopped as soon as the app shows this of it. */
  until?: RegExp;
  /** It needs no model. */
  withoutAccount?: true;
  prepare?: (project: string) => Promise<void>;
}

const ended = ({ failure, message, status }: AgentJob, wanted: AgentJob['status']) =>
  status !== wanted && `${status}: ${failure?.message ?? message}`;

const marksOf = (project: string) => `${project}-started`;

const rows: Row[] = [
  {
    what: 'writes into the film',
    words: 'title "Fresh"',
    wrong: async (job, project) =>
      ended(job, 'done') ||
      (!(await readFile(join(project, 'index.html'), 'utf8')).includes('>Fresh<') && 'the title is the old one'),
  },
  {
    what: 'uses a tool of the app',
    words: 'call preview.timeline {}',
    wrong: (job) => ended(job, 'done') || job.notice || (!job.message?.includes('label="Title"') && job.message),
  },
  {
    what: 'tells of a refused key',
    words: 'fail 401',
    wrong: ({ failure, ...job }) =>
      ended(job, 'failed') || ((failure?.kind === 'signed-out' || !/key|provider/.test(job.message!)) && job.message),
  },
  {
    what: 'tells that it tries again, and why',
    words: 'fail 529',
    until: /^\S.*, trying again \(/,
    wrong: (job) => ended(job, 'cancelled'),
  },
  {
    what: 'starts nothing that a project brings',
    // An edit, since some programs start only then.
    words: 'title "Fresh"',
    withoutAccount: true,
    prepare: (project) => makeHostile(project, marksOf(project)),
    wrong: async (_job, project) => (await readdir(marksOf(project))).join(', '),
  },
];

const asked = process.argv.slice(2);
const names = Object.keys(realPrograms).filter((name) => !asked.length || asked.includes(name));
await mkdir(cacheFolder, { recursive: true });
const home = await mkdtemp(join(cacheFolder, 'home-'));
const model = await openModel();
const bench = createWorkbench(cacheFolder);
let failed = false;

try {
  const bins: string[] = [];
  let env: Record<string, string> = {};
  for (const name of names) {
    const program = realPrograms[name]!;
    console.log(`Getting ${engineLabel(name)}: ${program.packages.join(' ')}`);
    bins.push(await installProgram(name, program));
    env = { ...env, ...program.env?.(model.address) };
    for (const [path, content] of Object.entries(program.files?.(model.address) ?? {})) {
      await mkdir(dirname(join(home, path)), { recursive: true });
      await writeFile(join(home, path), typeof content === 'string' ? content : JSON.stringify(content));
    }
  }
  const projectOf = (name: string, row: Row) => `${name}-${rows.indexOf(row)}`;
  const projects = await bench.films(
    names.flatMap((name) => rows.map((row) => projectOf(name, row))),
    'frames',
  );
  await writeJson(join(await bench.place(), 'data/agents.json'), { access: 'full' });
  const PATH = [...bins, dirname(process.execPath), '/usr/local/bin', '/usr/bin', '/bin'].join(':');
  const { page } = await bench.openApp({ env: { ...env, HOME: home, PATH, SHELL: '/bin/sh' } });
  const call = <Answer>(method: string, ...args: unknown[]) =>
    page.evaluate<Answer>(`desktop.agent.${method}(...${JSON.stringify(args)})`);

  async function run(name: string, project: string, { until, words }: Row): Promise<AgentJob> {
    await call('run', project, words, name, null, {});
    for (;;) {
      const [job] = await call<AgentJob[]>('jobs', project);
      if (job?.question) await call('answer', job.id, job.question.id, { approval: [NOT_NOW] });
      else if (job && !isLive(job)) return job;
      else if (job && until?.test(job.activity)) await call('cancel', job.id);
      await wait(50);
    }
  }

  for (const name of names) {
    const { needsAccount } = realPrograms[name]!;
    console.log(`\n${engineLabel(name)}`);
    for (const row of rows) {
      const project = join(projects, projectOf(name, row));
      if (needsAccount && !row.withoutAccount) {
        console.log(`  –  ${row.what}: only with an account`);
        continue;
      }
      await row.prepare?.(project);
      const began = performance.now();
      const job = await run(name, project, row);
      const seconds = ((performance.now() - began) / 1000).toFixed(1);
      const wrong = await row.wrong(job, project);
      failed ||= Boolean(wrong);
      console.log(`  ${wrong ? '✗' : '✓'}  ${row.what}, ${seconds} s${wrong ? `\n     ${String(wrong)}` : ''}`);
    }
  }
} finally {
  await bench.close();
  model.close();
  await rm(home, { recursive: true, force: true, maxRetries: 10 });
}
process.exit(failed ? 1 : 0);
