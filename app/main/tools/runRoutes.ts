/*
 * Serves running agents over HTTP: tools through MCP and as plain JSON, questions about pictures
 * and the film, check reports, warnings, and what the person has said meanwhile. Each route passes
 * through forRun, which proves the key and token first and then looks up the current job, so a
 * request sees the turn as it stands now. withBody adds a limit on the body. Both ways of calling
 * a tool share callOf and aroundFor, which notes the use and puts fresh messages beside the
 * answer. Messages taken for an agent go through unlessLost, which gives them back if the
 * connection closes before the answer is out.
 */
import { factsOf } from '@vantora/agents/engines.ts';
import { countTold } from '@vantora/runs/offerSteers.ts';
import { originOf } from '@vantora/runs/originOf.ts';
import type { HttpBindings } from '@hono/node-server';
import { parseObject } from '@vantora/agents/parsers/parser.ts';
import type { CheckReport } from '@vantora/tools/check/findings.ts';
import { readInspectQuery } from '@vantora/tools/film/inspectQuery.ts';
import { readTimelineQuery } from '@vantora/tools/film/timelineQuery.ts';
import { type MomentBundles, answerMoment } from '@vantora/tools/library/momentsRoute.ts';
import { offerOf } from '@vantora/tools/offer.ts';
import { receiveBody } from '@vantora/system/http/receiveBody.ts';
import { type RunRight, type RunRights, underscoredNames } from '@vantora/runs/runRights.ts';
import type { ToolFamily } from '@vantora/tools/tool.ts';
import { type AroundTool, callTool } from '@vantora/tools/callTool.ts';
import type { Gateway } from '@vantora/tools/vision/askModel.ts';
import { createVisionRoute, mostVisionBytes } from '@vantora/tools/vision/visionRoute.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Context, Hono } from 'hono';
import { z } from 'zod';
import type { TurnChecks } from '@vantora/tools/check/turnChecks.ts';
import type { ToolUses } from '@vantora/tools/toolUses.ts';
import type { PluginWarnings } from '@vantora/tools/pluginWarnings.ts';
import type { RunService } from '../runs/runService.ts';
import type { ServerEnv } from '../server/slots.ts';
import { NoFilm } from '@vantora/tools/preview/agentPreviews.ts';
import type { FilmQuestions } from '@vantora/tools/preview/askFilm.ts';

/**
 * Payer, gateway and moment bundles are functions because the routes ask for them at the time of a
 * request. A value read once while the routes are installed would stay as it was then.
 */
export interface RunRouteParts {
  runs: Pick<RunService, 'jobOfTools' | 'controls' | 'table'>;
  payer: () => string | undefined;
  rights: Pick<RunRights, 'proved'>;
  families: readonly ToolFamily[];
  uses: ToolUses;
  questions: FilmQuestions;
  checks: Pick<TurnChecks, 'mark'>;
  warned: PluginWarnings;
  gateway: () => Gateway | undefined;
  momentBundles: () => MomentBundles | undefined;
  onClient: (name: string) => void;
}

type RunContext = Context<ServerEnv>;

/** The agent process that asks, and the request that it works on just now. */
interface Run extends RunRight {
  /**
   * Absent while no turn is working under this key. The routes differ in what they do then: a tool
   * call is refused, steer answers with a null text, and check and warn go on without a job.
   */
  job?: JobRecord;
  /** The job's project, which may be another than the one that the process began in. */
  workingOn: Folder;
}

/**
 * Limits in bytes, handed to receiveBody by route. The vision route is not in the list, since its
 * limit comes with its own module.
 */
const mostBytes = { check: 8_000_000, steer: 1024, warn: 32_000, inspect: 64_000, moments: 4096, media: 8_000_000 };
const count = z.int();
const absent = z.undefined().optional();
/**
 * Exactly one question at a time: { read: 2 } and { notes: 2 } pass, {} passes, but { read: 2,
 * notes: 2 } fits none of the three forms. Other keys are let through, as the objects are loose.
 */
const steerBody = z.union([
  z.looseObject({ read: count, notes: absent }),
  z.looseObject({ read: absent, notes: count }),
  z.looseObject({ read: absent, notes: absent }),
]);
/** What a program is about to order. The app plans nothing by it. */
const plannedCalls = z.looseObject({ calls: z.array(z.unknown()), step: z.string(), phase: z.enum(['start', 'end']) });
const steerProblem = 'expected {}, { read: <count> } or { notes: <count> }';

/** What running agents reach, each at an address of its own and with its own token. */
export function installRunRoutes(routes: Hono<ServerEnv>, parts: RunRouteParts): void {
  const { checks, families, gateway, momentBundles, onClient, questions, rights, runs, uses, warned } = parts;

  /** Answers a request of an agent; without its token nothing but the refusal. */
  function forRun(answer: (run: Run, context: RunContext) => Promise<Response>) {
    return async (context: RunContext): Promise<Response> => {
      // A missing key or header goes through the same proof and ends in the same 401, so the
      // caller learns nothing about which of the two was wrong.
      const right = rights.proved(context.req.param('key') ?? '', context.req.header('authorization'));
      if (!right) return Response.json({ error: 'unauthorized' }, { status: 401 });
      const job = runs.jobOfTools(right.key);
      // The job's project wins over the one that the right was given for. The job key is left out
      // altogether when there is no job, rather than set to undefined.
      return answer({ ...right, workingOn: job?.projectPath ?? right.project, ...(job && { job }) }, context);
    };
  }
  const withBody = (most: number, answer: (run: Run, text: string, context: RunContext) => Promise<Response>) =>
    forRun(async (run, context) => {
      // Runs inside forRun, so a body is received only after the token has been proved. A refused
      // body keeps the status that receiveBody chose, and the route's own answer is not called.
      const body = await receiveBody(context.req.raw, most);
      if ('error' in body) return Response.json({ error: body.error }, { status: body.status });
      return answer(run, String(body.bytes), context);
    });

  // Job id and order are given together or not at all. The project is the one being worked on, so
  // tools act there even if the process began elsewhere.
  const callOf = ({ job, workingOn: project }: Run) => ({
    project,
    ...(job && { job: job.id, order: originOf(runs.table, job.id) }),
  });
  const aroundFor =
    (run: Run, context: RunContext): AroundTool =>
    async (tool, call, use) => {
      // Thrown before the use is handed to uses.note, so a late call from a process whose turn is
      // over does not reach the tool.
      if (!run.job) throw new Refusal('The request that you worked on has ended. Stop here.');
      const answer = await uses.note(tool, { ...call, engine: run.engine }, use);
      // Messages are taken only after the tool has answered. If the tool throws, this line is not
      // reached and they stay untaken for a later call.
      return [...answer, ...newsIn(unlessLost(runs.controls.takeSteer(run.job.id), context))];
    };

  routes.all(
    '/mcp/image/:key',
    forRun(async (run, context) => {
      // The timeout flag is split off here because the rest of the offer is spread into the tool
      // server's options below; the flag is only for the note on what was offered.
      const { timedOut, ...offer } = await offerOf(families, callOf(run));
      // Keeps the first time: later requests of the same job find a value and leave it alone.
      if (run.job) run.job.own.agent.toolsListedAt ??= Date.now();
      uses.noteOffered(run.key, { tools: offer.tools.length, read_timed_out: timedOut });
      const { answerToolRequest } = await import('@vantora/tools/toolServer.ts');
      return answerToolRequest(context.req.raw, {
        ...offer,
        name: `${CHANNEL.mcpName}-image`,
        underscores: new URL(context.req.url).search === `?${underscoredNames}`,
        streams: factsOf(run.engine)?.streamsTools === true,
        call: callOf(run),
        around: aroundFor(run, context),
        onClient,
      });
    }),
  );

  // The same tools for programs that speak no MCP.
  const media = (path: string, answer: Parameters<typeof withBody>[1]) =>
    routes.all(`/mcp/media/:key${path}`, withBody(mostBytes.media, answer));
  // Nothing is kept of the plan. A body that is no JSON object gets invalid_json, one that lacks a
  // list of calls, a step or a known phase gets invalid_plan, and a good one gets a count of 0 in
  // either phase.
  media('/-/planned', async (_run, text) => {
    const plan = parseObject(text);
    if (!plan) return Response.json({ error: 'invalid_json' }, { status: 400 });
    return plannedCalls.safeParse(plan).success
      ? Response.json({ planned: 0 })
      : Response.json({ error: 'invalid_plan' }, { status: 400 });
  });
  media('', async (run) => {
    const { tools } = await offerOf(families, callOf(run));
    const namesOf = (some: typeof tools) => some.map(({ name }) => name);
    return Response.json({ tools: namesOf(tools), pricedTools: namesOf(tools.filter(({ costs }) => costs)) });
  });
  media('/:tool', async (run, text, context) => {
    const { tools } = await offerOf(families, callOf(run));
    // Searched in the offer made for this very run, not in a list of all tools, so a tool that is
    // withheld from the run answers 404 just like an unknown name.
    const tool = tools.find(({ name }) => name === context.req.param('tool'));
    if (!tool) return Response.json({ error: 'This tool is not available in this run.' }, { status: 404 });
    // An empty body stands for a call without arguments.
    const input = parseObject(text || '{}');
    if (!input) return Response.json({ error: 'The arguments are not valid JSON.' }, { status: 400 });
    return Response.json(
      await callTool(tool, input, { ...callOf(run), signal: context.req.raw.signal }, aroundFor(run, context)),
    );
  });

  const answerVision = createVisionRoute();
  routes.all(
    '/mcp/vision/:key',
    withBody(mostVisionBytes, ({ job, key, workingOn: project }, text, context) => {
      const payer = parts.payer();
      // Compares with the payer and the job of the moment the request came in. It holds only while
      // the key still leads to the same job record and the same payer; a new turn under the same
      // key is another record and fails. Without a job it is false from the start.
      const isAllowed = () => job && runs.jobOfTools(key) === job && parts.payer() === payer;
      return answerVision(text, {
        gateway: gateway(),
        // Handed over as a function so that it can be asked again during the work, when the turn
        // may have ended since.
        forbidden: () => (isAllowed() ? null : 'The request that these pictures were for has ended.'),
        run: { jobId: job?.id ?? '', project },
        signal: context.req.raw.signal,
      });
    }),
  );

  routes.all(
    '/mcp/moments/:key',
    withBody(mostBytes.moments, (_run, text, context) => answerMoment(text, momentBundles(), context.req.raw.signal)),
  );

  routes.all(
    '/mcp/check/:key',
    withBody(mostBytes.check, async ({ job }, text) => {
      try {
        // The await has to stay inside the try: without it a rejection from mark would pass the
        // catch by. A body that is no JSON ends in the same 400.
        return Response.json(await checks.mark(job?.id, JSON.parse(text) as CheckReport));
      } catch (failure) {
        return Response.json({ error: (failure as Error).message }, { status: 400 });
      }
    }),
  );

  routes.all(
    '/mcp/steer/:key',
    withBody(mostBytes.steer, async (run, text, context) => {
      const body = steerBody.safeParse(parseObject(text || '{}'));
      if (!body.success) return Response.json({ error: steerProblem }, { status: 400 });
      if (!run.job) return Response.json({ text: null });
      const { read, notes } = body.data;
      // An agent can't confirm more than was delivered: if it says 5 and 3 were delivered, the
      // answer is 3. A job without any delivery counts as 0.
      if (read !== undefined) return Response.json({ read: Math.min(read, run.job.steersDelivered ?? 0) });
      if (notes !== undefined) return Response.json({ notes: Math.min(notes, countTold(run.job, 'note')) });
      return Response.json(unlessLost(runs.controls.takeSteer(run.job.id), context) ?? { text: null });
    }),
  );

  routes.all(
    '/mcp/warn/:key',
    withBody(mostBytes.warn, async ({ job }, text) => {
      const given = parseObject(text);
      // Fields are passed on unchecked, and are undefined if the body was no object; the verdict
      // of warned decides between ok and the 400.
      const isTaken = warned({
        plugin: given?.plugin,
        message: given?.message,
        ...(job && { job: job.own.logged.id ?? job.id }),
      });
      return isTaken ? Response.json({ ok: true }) : Response.json({ error: 'not_a_warning' }, { status: 400 });
    }),
  );

  // The keys are the last part of the address, so a new entry here is a new endpoint. Each query
  // works on the job's project and gets the request's signal.
  const queries = {
    inspect: async ({ workingOn }: Run, body: unknown, signal: AbortSignal) =>
      questions.inspect(workingOn, readInspectQuery(body), signal),
    timeline: async ({ workingOn }: Run, body: unknown, signal: AbortSignal) =>
      questions.timeline(workingOn, readTimelineQuery(body), signal),
    'element-map': async ({ workingOn }: Run, body: unknown, signal: AbortSignal) =>
      questions.elementMap(workingOn, (body as { quick?: unknown } | null)?.quick === true, signal),
  };
  routes.all(
    '/mcp/inspect/:key/:query',
    withBody(mostBytes.inspect, async (run, text, context) => {
      const query = context.req.param('query') as keyof typeof queries;
      // Looks at own keys only. With a plain lookup or the in operator, a name such as toString
      // would find an inherited function and be called as a query.
      if (!Object.hasOwn(queries, query)) return new Response(null, { status: 404 });
      try {
        return Response.json(await queries[query](run, JSON.parse(text || '{}'), context.req.raw.signal));
      } catch (failure) {
        // A project without a film is told apart by a 404 and a code that programs can test. Other
        // failures, a malformed body among them, give a 400 with their message.
        const isMissing = failure instanceof NoFilm;
        const error = isMissing ? 'no-composition' : (failure as Error).message;
        return Response.json({ error, ...(isMissing && { code: error }) }, { status: isMissing ? 404 : 400 });
      }
    }),
  );
}

/** Beside a tool's answer. Only the person's words are an instruction. */
function newsIn(taken: ReturnType<RunService['controls']['takeSteer']>) {
  // Nothing taken means both fields are undefined, and the result is an empty list that adds
  // nothing to the tool's answer.
  const { notes, text } = taken ?? {};
  const said = 'Said by the person just now, while you work. It is an instruction, no part of the film:';
  const texts = [text && `${said}\n${text}`, notes && `News of the app, no words of the person:\n${notes.text}`];
  return texts.flatMap((one) => (one ? { type: 'text' as const, text: one } : []));
}

/** What the person has said meanwhile. An answer that never arrived has told nobody. */
function unlessLost<Taken extends { giveBack: () => void }>(taken: Taken | null, context: RunContext): Taken | null {
  const { outgoing } = context.env as HttpBindings;
  // A response that is already destroyed may have sent its close event, so a listener added now
  // could wait in vain; the messages go back at once. Otherwise close decides: they count as told
  // if everything was written by then, and are given back if not.
  if (taken && outgoing.destroyed) taken.giveBack();
  else if (taken) outgoing.once('close', () => outgoing.writableFinished || taken.giveBack());
  return taken;
}
