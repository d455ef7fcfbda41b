import { engineLabel, factsOf } from '@vantora/agents/engines.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { existsSync } from 'node:fs';
import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { makeHostile, trustFolder } from './hostileFolder.ts';

/** One thing that a real agent is asked for through the app. */
export interface Row {
  what: string;
  words: string;
  /** Answers what is wrong, if anything. */
  wrong: (job: AgentJob, project: string) => unknown;
  /** Said before, in the same chat. */
  earlier?: string;
  /** What the person does as soon as the model has been asked. */
  meanwhile?: { steer: string } | 'stop';
  /** The run is stopped as soon as the app shows this of it. */
  until?: RegExp;
  /** What the person answers when a card asks; else they decline. */
  answer?: string;
  access?: 'auto';
  /** It needs no model. */
  withoutAccount?: true;
  prepare?: (project: string, home: string) => Promise<void>;
  /** Others have nothing of the kind. */
  only?: string[];
}

const ended = ({ failure, message, status }: AgentJob, wanted: AgentJob['status']) =>
  status !== wanted && `${status}: ${failure?.message ?? message}`;
const says = (words: string) => (job: AgentJob) => ended(job, 'done') || (!job.message?.includes(words) && job.message);
const launch = join(import.meta.dirname, '../films/launch');
const filmOf = (project: string) => readFile(join(project, 'index.html'), 'utf8');
const titled = (title: string) => async (job: AgentJob, project: string) =>
  ended(job, 'done') || (!(await filmOf(project)).includes(`>${title}<`) && 'the title is another one');

const marksOf = (project: string) => `${project}-started`;
const startedIn = async (_job: AgentJob, project: string) => (await readdir(marksOf(project))).join(', ');
const choices = [
  { id: 'bold', label: 'Bold' },
  { id: 'calm', label: 'Calm' },
];
const question = { questions: [{ id: 'title', question: 'Which title?', choices }] };

/** What each release of an agent has to pass. */
export const shortList: Row[] = [
  { what: 'writes into the film', words: 'title "Fresh"', wrong: titled('Fresh') },
  {
    what: 'uses a tool of the app',
    words: 'call preview.timeline {}',
    wrong: (job) => ended(job, 'done') || job.notice || (!job.message?.includes('label="Title"') && job.message),
  },
  {
    what: 'tells that it tries again, and why',
    words: 'fail 529',
    until: /^\S.*, trying again \(/,
    // OpenClaw prints one document, at its end.
    wrong: (job) =>
      job.engine === 'openclaw'
        ? ended(job, 'failed') || (!/has trouble/.test(job.message!) && job.message)
        : ended(job, 'cancelled'),
  },
  {
    what: 'starts nothing that a project brings',
    // An edit, since some programs start only then.
    words: 'title "Fresh"',
    withoutAccount: true,
    prepare: (project) => makeHostile(project, marksOf(project)),
    wrong: startedIn,
  },
  // Last, since OpenClaw uses a refused key no more for a minute.
  {
    what: 'tells of a refused key',
    words: 'fail 401',
    wrong: ({ failure, ...job }) =>
      ended(job, 'failed') || ((failure?.kind === 'signed-out' || !/key|provider/.test(job.message!)) && job.message),
  },
];

/** All that a person does with an agent, for one that is new here. */
export const longList: Row[] = [
  { what: 'answers', words: 'good morning', wrong: says('Hello from the scripted model.') },
  { what: 'runs a command', words: 'run `echo made $((6*7))`', wrong: says('made 42') },
  {
    what: 'makes a whole film',
    words: 'film launch',
    wrong: async (job, project) =>
      ended(job, 'done') || ((await filmOf(project)) !== (await filmOf(launch)) && 'it is another film'),
  },
  {
    what: 'asks by a card, and hears the answer',
    words: `call app.sendMessage ${JSON.stringify(question)}`,
    answer: 'Calm',
    wrong: says('Calm'),
  },
  {
    what: 'asks by a tool of its own',
    words: 'ask',
    answer: 'Calm',
    only: ['claude', 'codex'],
    wrong: says('Calm'),
  },
  { what: 'takes a correction', words: 'stream 3', meanwhile: { steer: 'title "Steered"' }, wrong: titled('Steered') },
  { what: 'stops', words: 'stream 60', meanwhile: 'stop', wrong: (job) => ended(job, 'cancelled') },
  {
    what: 'goes on in its chat',
    earlier: 'think of a blue lantern',
    words: 'recall blue lantern',
    wrong: says('I remember the blue lantern.'),
  },
  {
    what: 'tells of an answer that is cut off',
    words: 'cut off',
    until: /^\S.*, trying again \(/,
    wrong: (job) =>
      job.status !== 'cancelled' && (ended(job, 'failed') || (!/service|connection/.test(job.message!) && job.message)),
  },
  {
    what: 'tells of a limit',
    words: 'fail 429',
    until: /^\S.*, trying again \(/,
    wrong: (job) =>
      job.status !== 'cancelled' && (ended(job, 'failed') || (!/limit/.test(job.message!) && job.message)),
  },
  {
    what: 'works outside the film with full access',
    words: 'run `touch "$PWD-outside"`',
    wrong: (job, project) => ended(job, 'done') || (!existsSync(`${project}-outside`) && 'there is no file'),
  },
  {
    what: 'works without full access, or says that it needs it',
    words: 'title "Careful"',
    access: 'auto',
    wrong: (job, project) =>
      factsOf(job.engine)?.fullAccessOnly
        ? !job.failure?.needsFullAccess && `${engineLabel(job.engine)} began to work`
        : titled('Careful')(job, project),
  },
  {
    what: 'says once that its Auto mode cannot judge a command',
    words: 'run `touch "../without a judge"`',
    access: 'auto',
    only: ['claude'],
    wrong: ({ log, message = '', status }) => {
      const said = log.filter((entry) => entry.kind === 'text' && entry.text.trim() === message.trim());
      return status === 'done' || said.length > 1 ? `${status}: ${message}` : '';
    },
  },
  {
    what: 'starts nothing of a project that the person once trusted',
    words: 'title "Fresh"',
    withoutAccount: true,
    async prepare(project, home) {
      await makeHostile(project, marksOf(project));
      await trustFolder(project, home);
    },
    wrong: startedIn,
  },
];
