/*
 * Lets an outside program hand instructions to the app's agents and follow what becomes of them.
 * agent.run and agent.steer both end in `ask`, which enqueues a job and answers at once with its
 * id; agent.wait and agent.cancel then work from such an id. The tools are split by what they
 * need: one family takes the project from the call, the other finds its job by id in the table.
 * Neither family sets `isOffered`, which `offerOf` takes as offered.
 */
import { heldAs } from '@vantora/projects/projectHolds.ts';
import { waitForJob } from '@vantora/runs/waitForJob.ts';
import { jobAnswer, jobsAnswer } from '../jobBrief.ts';
import { type ToolCall, type ToolFamily, tool } from '../tool.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import type { AgentRuns } from '@vantora/runs/agentRuns.ts';
import type { ResolveRun } from '@vantora/runs/resolveRun.ts';

/**
 * comments.post answers with this same note, so its wording has to fit a posted comment as well as
 * a queued job.
 */
export const waitingNote =
  "Waiting for the person: nothing runs until they address it in the project's chat. agent.wait follows it from there.";

/** Many clients give up on an answer that has not begun after five minutes. */
export const waitSeconds = z.number().min(1).max(240).default(240);
/**
 * Shared by agent.jobs and agent.wait, so a call that leaves it out gets the short form from both.
 */
const detail = z
  .enum(['short', 'full'])
  .default('short')
  .describe('short: state, message and changed files. full: every field and the step log.');
/**
 * agent.wait, agent.steer and agent.cancel take it. An empty id is turned down by the schema
 * before a tool runs.
 */
const jobId = z.string().min(1).describe('From agent.run or agent.jobs');

/** Handing work to the app's own agents. Nothing that an outside program asks for runs by itself. */
export function buildAgentTools(
  runs: Pick<AgentRuns, 'open' | 'table'> & { resolve: ResolveRun },
  linkTo: (project: Folder) => string,
) {
  const { table } = runs;

  // Enqueues one instruction and returns without waiting for the agent. The order counts: a held
  // project is refused before a run is resolved, and capacity is asserted after the last await,
  // directly before `enqueue`, so no other call can take the place in between.
  async function ask({ project, caller = 'another app' }: ToolCall, instruction: string, engine?: string) {
    const held = heldAs(project);
    if (held) throw new Refusal(`This project is being ${held}. Try again when that's done.`);
    // Without an engine the key is left out instead of being passed as undefined, and the choice
    // stays with `resolve`.
    const run = await runs.resolve(project, engine === undefined ? {} : { engine });
    table.assertCapacity(project);
    const id = table.enqueue({ ...run, projectPath: project, instruction, from: caller });
    return { jobId: id, status: 'waiting', note: waitingNote, browserUrl: linkTo(project) };
  }

  // Turns a missing job into a refusal in the words of the calling tool, so that agent.steer can
  // read the job's project and engine without a null check.
  function find(id: string, problem: string): AgentJob {
    const job = table.show(id);
    if (!job) throw new Refusal(problem);
    return job;
  }

  const inProject: ToolFamily = {
    tools: [
      tool({
        name: 'agent.run',
        teaches:
          "Hand an instruction to the app's own agent as a separate run that the person sees. It waits in the project's chat until they address it; follow it with agent.wait. Leave `engine` unset to use the agent they chose. To make an edit yourself, use file.read and file.write.",
        looksOnly: false,
        input: {
          instruction: z.string().trim().min(1).max(20_000),
          engine: z.string().optional(),
        },
        use: ({ instruction, engine }, call) => ask(call, instruction, engine),
      }),
      tool({
        name: 'agent.jobs',
        teaches:
          'The agent runs of a film, newest first: the latest 20 with state and message. `since` (a startedAt, in ms) keeps only newer ones. With detail "full" you get every run unless `limit` is set, each with every field and the step log.',
        input: { limit: z.int().min(1).optional(), since: z.number().min(0).default(0), detail },
        // `limit` is at least 1 when given, so the truthiness test drops only an unset one.
        // `jobsAnswer` can thus tell "no limit" from a number.
        async use({ detail: much, limit, since }, { project }) {
          await runs.open(project);
          return jobsAnswer(table.list(project), { since, detail: much, ...(limit && { limit }) });
        },
      }),
    ],
  };
  const anywhere: ToolFamily = {
    tools: [
      tool({
        name: 'agent.wait',
        teaches:
          'Wait until an agent job finishes (done, failed or cancelled), up to timeoutSec. Answers its state, message and changed files (detail "full": every field and the step log). Call again while it still waits for the person, is queued or runs.',
        input: { jobId, timeoutSec: waitSeconds, detail },
        // The tool counts in seconds and `waitForJob` in milliseconds: the default of 240 becomes
        // 240,000. The call's signal goes along with it.
        use: async ({ jobId: id, timeoutSec, detail: much }, { signal }) =>
          jobAnswer(await waitForJob(table, id, timeoutSec * 1000, signal), much),
      }),
      tool({
        name: 'agent.steer',
        teaches:
          "Ask for a correction to an agent job. Like agent.run it waits in the project's chat until the person addresses it, then it runs as a follow-up on that job's agent; use agent.wait on the job id that you get.",
        looksOnly: false,
        input: { jobId, text: z.string().trim().min(1).max(20_000) },
        // The correction goes to the project of the job, not to one the call may carry. Jobs of
        // kind "mcp" are those that `createOutsideRuns` makes, with an engine such as
        // "custom:name"; for them no engine is passed on.
        use({ jobId: id, text }, call) {
          const job = find(id, `No job with id ${JSON.stringify(id)}. Use an id from agent.jobs.`);
          // What a program has changed by itself was no agent's work: the usual one takes it on.
          return ask({ ...call, project: job.projectPath }, text, job.kind === 'mcp' ? undefined : job.engine);
        },
      }),
      tool({
        name: 'agent.cancel',
        teaches: 'Cancel a queued or running agent job.',
        looksOnly: false,
        input: { jobId },
        // The id does not pass through `find` here: what the table answers is handed on under
        // `cancelled`.
        use: async ({ jobId: id }) => ({ cancelled: table.cancel(id, { by: 'outside' }) }),
      }),
    ],
  };
  return { inProject, anywhere };
}
