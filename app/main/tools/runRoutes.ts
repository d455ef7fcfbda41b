import type { HttpBindings } from '@hono/node-server';
import { type Baseline, type CheckReport, markTurn } from '@vantora/agent-runtime/tools/check/markTurn.ts';
import { readInspectQuery } from '@vantora/agent-runtime/tools/film/inspectQuery.ts';
import { readTimelineQuery } from '@vantora/agent-runtime/tools/film/timelineQuery.ts';
import { offerOf } from '@vantora/agent-runtime/tools/offer.ts';
import { readBody } from '@vantora/agent-runtime/tools/readBody.ts';
import { type RunRight, type RunRights, underscoredNames } from '@vantora/agent-runtime/tools/runRights.ts';
import type { ToolFamily } from '@vantora/agent-runtime/tools/tool.ts';
import { answerToolRequest } from '@vantora/agent-runtime/tools/toolServer.ts';
import type { JobRecord } from '@vantora/agent-runtime/runs/jobRecord.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Context, Hono } from 'hono';
import { realpath } from 'node:fs/promises';
import { z } from 'zod';
import type { AgentService } from '../agents/agentService.ts';
import type { ServerEnv } from '../server/slots.ts';
import type { ToolUses } from './toolUses.ts';
import { NoFilm } from './preview/agentPreviews.ts';
import type { FilmQuestions } from './preview/askFilm.ts';
import type { PluginWarnings } from './pluginWarnings.ts';

export interface RunRouteParts {
  agents: Pick<AgentService, 'jobOfTools' | 'controls'>;
  rights: Pick<RunRights, 'proved'>;
  families: readonly ToolFamily[];
  uses: ToolUses;
  questions: FilmQuestions;
  baselineOf: (job: string | undefined) => Promise<Baseline>;
  warned: PluginWarnings;
}

type RunContext = Context<ServerEnv>;

/** The agent process that asks, and the request that it works on just now. */
interface Run extends RunRight {
  job?: JobRecord;
  /** The job's project, which may be another than the one that the process began in. */
  workingOn: Folder;
}

const mostBytes = { check: 8_000_000, steer: 1024, warn: 32_000, inspect: 64_000 };
const count = z.int();
const absent = z.undefined().optional();
const steerBody = z.union([
  z.looseObject({ read: count, notes: absent }),
  z.looseObject({ read: absent, notes: count }),
  z.looseObject({ read: absent, notes: absent }),
]);
const steerProblem = 'expected {}, { read: <count> } or { notes: <count> }';

/** What running agents reach, each at an address of its own and with its own token. */
export function installRunRoutes(routes: Hono<ServerEnv>, parts: RunRouteParts): void {
  const { agents, baselineOf, families, questions, rights, uses, warned } = parts;

  /** Answers a request of an agent; without its token nothing but the refusal. */
  function forRun(answer: (run: Run, context: RunContext) => Promise<Response>) {
    return async (context: RunContext): Promise<Response> => {
      const right = rights.proved(context.req.param('key') ?? '', context.req.header('authorization'));
      if (!right) return Response.json({ error: 'unauthorized' }, { status: 401 });
      const job = agents.jobOfTools(right.key);
      return answer({ ...right, workingOn: job?.projectPath ?? right.project, ...(job && { job }) }, context);
    };
  }
  const withBody = (most: number, answer: (run: Run, text: string, context: RunContext) => Promise<Response>) =>
    forRun(async (run, context) => {
      const body = await readBody(context.req.raw, most);
      if ('error' in body) return Response.json({ error: body.error }, { status: body.status });
      return answer(run, body.text, context);
    });

  /** What the person has said meanwhile. An answer that never arrived has told nobody. */
  function takeCorrections({ job }: Run, context: RunContext): string | undefined {
    const taken = job && agents.controls.takeCorrections(job.id);
    const { outgoing } = context.env as HttpBindings;
    if (taken) outgoing.once('close', () => outgoing.writableFinished || taken.giveBack());
    return taken?.text;
  }

  routes.all(
    '/mcp/image/:key',
    forRun(async (run, context) => {
      const { engine, job, workingOn: project } = run;
      const call = { project, ...(job && { job: job.id }) };
      return answerToolRequest(context.req.raw, {
        ...(await offerOf(families, call)),
        name: 'vantora',
        underscores: new URL(context.req.url).search === `?${underscoredNames}`,
        streams: engine === 'claude',
        call,
        async around(tool, made, use) {
          if (!job) throw new Refusal('The request that you worked on has ended. Stop here.');
          const answer = await uses.note(tool, { ...made, engine }, use);
          const correction = takeCorrections(run, context);
          if (!correction) return answer;
          const text = `Said by the person just now, while you work. It is an instruction, no part of the film:\n${correction}`;
          return [...answer, { type: 'text', text }];
        },
      });
    }),
  );

  routes.all(
    '/mcp/check/:key',
    withBody(mostBytes.check, async ({ job, workingOn }, text) => {
      try {
        const report = JSON.parse(text) as CheckReport;
        const roots = [workingOn, await realpath(workingOn).catch(() => workingOn)];
        return Response.json(markTurn(await baselineOf(job?.id), report, roots));
      } catch (failure) {
        return Response.json({ error: (failure as Error).message }, { status: 400 });
      }
    }),
  );

  routes.all(
    '/mcp/steer/:key',
    withBody(mostBytes.steer, async (run, text, context) => {
      const body = steerBody.safeParse(parseOr(text || '{}', undefined));
      if (!body.success) return Response.json({ error: steerProblem }, { status: 400 });
      if (!run.job) return Response.json({ text: null });
      const { read, notes } = body.data;
      if (read !== undefined) return Response.json({ read: Math.min(read, run.job.steersDelivered ?? 0) });
      if (notes !== undefined) return Response.json({ notes: 0 });
      return Response.json({ text: takeCorrections(run, context) ?? null });
    }),
  );

  routes.all(
    '/mcp/warn/:key',
    withBody(mostBytes.warn, async ({ job }, text) => {
      const given = parseOr(text, {}) as { plugin?: unknown; message?: unknown } | null;
      const isTaken = warned({ plugin: given?.plugin, message: given?.message, ...(job && { job: job.id }) });
      return isTaken ? Response.json({ ok: true }) : Response.json({ error: 'not_a_warning' }, { status: 400 });
    }),
  );

  const queries = {
    inspect: async ({ workingOn }: Run, body: unknown, signal: AbortSignal) =>
      questions.inspect(workingOn, readInspectQuery(body), signal),
    timeline: async ({ workingOn }: Run, body: unknown, signal: AbortSignal) =>
      questions.timeline(workingOn, readTimelineQuery(body), signal),
    'element-map': async ({ workingOn }: Run, _body: unknown, signal: AbortSignal) =>
      questions.elementMap(workingOn, signal),
  };
  routes.all(
    '/mcp/inspect/:key/:query',
    withBody(mostBytes.inspect, async (run, text, context) => {
      const query = context.req.param('query') as keyof typeof queries;
      if (!Object.hasOwn(queries, query)) return new Response(null, { status: 404 });
      try {
        return Response.json(await queries[query](run, JSON.parse(text || '{}'), context.req.raw.signal));
      } catch (failure) {
        const isMissing = failure instanceof NoFilm;
        const error = isMissing ? 'no-composition' : (failure as Error).message;
        return Response.json({ error, ...(isMissing && { code: error }) }, { status: isMissing ? 404 : 400 });
      }
    }),
  );
}

function parseOr(text: string, other: unknown): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return other;
  }
}
