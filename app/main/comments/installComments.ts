/*
 * Answers the pages' calls about comments and ties comments to runs. Each call first opens the
 * project, which checks the folder and loads its jobs, and then goes to the shared comment store.
 * Calls that start a run also settle the agent and have a paid send confirmed before anything is
 * stored or sent. Beyond the calls, it adds notes to other requests that name threads, serves the
 * pictures and lets comments follow their jobs.
 */
import { readRequestDetails } from '@vantora/runs/readRequest.ts';
import type { commentsBridge } from '@vantora/studio-contracts/bridge/areas/comments.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';
import { agentsOf } from '../agents/agentService.ts';
import { checkAttachments } from '../runs/checkAttachments.ts';
import { runsOf } from '../runs/runService.ts';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { commentsOf } from './commentService.ts';
import { installPictureRoutes } from './pictureRoutes.ts';
import { prepareComments } from './prepareComments.ts';

const text = z.string();
const posted = z.object({
  id: z.uuid().optional(),
  anchor: z.unknown(),
  body: text,
  images: z.array(text).optional(),
  elementText: text.nullish(),
  tools: z.array(text).optional(),
  staged: z.boolean().optional(),
  replyTo: text.optional(),
  external: z.boolean().optional(),
  engine: text.optional(),
  model: text.optional(),
  effort: text.optional(),
});
/** A person takes Resolve back too; only a run puts a comment in progress. */
const status = z.enum(['open', 'resolved', 'addressed', 'declined']);

/** What the person notes on their films, kept beside each of them. */
export function installComments(host: Host): void {
  const agents = agentsOf(host);
  const runs = runsOf(host);
  const projects = projectsOf(host);
  const comments = commentsOf(host);

  /** Which comments were sent already, the project's jobs tell. */
  async function open(folder: Folder): Promise<Folder> {
    // The check comes first, so runs are opened only for a folder that has passed it, and under
    // the path it gave back.
    const project = await projects.open.check(folder);
    await runs.open(project);
    return project;
  }

  /** The agent that a comment goes to, once it may. Where none is ready, sending says so in its own way. */
  async function confirmedEngine(event: CallEvent, project: Folder, engine: string | undefined) {
    // A failure to resolve is dropped here: nothing is confirmed then, and the engine goes on as
    // it was given, perhaps undefined.
    const run = await runs.resolve(project, { engine }).catch(() => undefined);
    if (run) await agents.confirmPaidSend(event, project, run.engine);
    return run?.engine ?? engine;
  }

  host.handlers.add({
    'comments:list': async (_event, project) => comments.list(await open(project)),
    'comments:number': async (_event, project) => comments.number(await open(project)),
    async 'comments:post'(event, project, comment) {
      const [opened, given] = [await open(project), posted.parse(comment) as typeof comment & { external?: boolean }];
      // A staged comment waits, and so does an external one that opens a thread. An external reply
      // is sent: with replyTo set and staged unset this is true, and the agent is confirmed first.
      const isSent = !given.staged && !(given.external && given.replyTo === undefined);
      return comments.post(
        opened,
        isSent ? { ...given, engine: await confirmedEngine(event, opened, given.engine) } : given,
      );
    },
    async 'comments:send'(event, project, sent) {
      const told = z
        .object({
          threadIds: z.array(text).max(200),
          instruction: text,
          notes: z.record(text, text).optional(),
          engine: text.optional(),
          drawn: z.boolean().optional(),
          batch: text.optional(),
        })
        .parse(sent);
      const {
        abilities,
        attachments,
        behind,
        brandKit,
        effort,
        model,
        sent: rows,
        takesPlaceOf,
      } = readRequestDetails(sent);
      await checkAttachments(agents, project, attachments, event);
      const projectPath = await open(project);
      // Here a failure to resolve ends the call, unlike in confirmedEngine, because preparing and
      // confirming both need a definite engine.
      const { engine } = await runs.resolve(projectPath, { engine: told.engine });
      const prepared = await prepareComments(runs, { attachments, behind, brandKit, engine, projectPath });
      // Asked only after the preparation, and before the send: if the person declines and this
      // rejects, no comment goes out.
      await agents.confirmPaidSend(event, projectPath, engine);
      // Spread over the parsed fields below, so the resolved engine replaces the one that was
      // asked for. The brand kit is left out, having gone into the preparation.
      const details = { abilities, attachments, behind, effort, engine, model, sent: rows, takesPlaceOf };
      return comments.send(projectPath, { ...told, ...details }, prepared);
    },
    'comments:edit': async (_event, project, id, body, tools) =>
      comments.edit(await open(project), id, String(body), tools),
    'comments:setStatus': async (_event, project, id, next) =>
      comments.setStatus(await open(project), id, status.parse(next)),
    async 'comments:reopen'(event, project, id, options) {
      const opened = await open(project);
      // Only a literal true keeps the reopened comment staged. Anything else takes the path that
      // confirms an agent.
      if (options?.staged === true) return comments.reopen(opened, id, { staged: true });
      return comments.reopen(opened, id, { engine: await confirmedEngine(event, opened, undefined) });
    },
  } satisfies Handlers<typeof commentsBridge>);
  // Adds what the named threads say to a request of another kind. Comment requests are passed
  // over, as they come from the comments themselves. The note goes last: inner notes ["a"] become
  // ["a", note], and inner's other fields stay.
  host.joints.hear('request', async ({ inner, kind, projectPath, threadIds = [] }) => {
    if (kind === 'comment' || threadIds.length === 0) return undefined;
    const note = await comments.noteFor(projectPath, threadIds).catch((failure: unknown) => {
      noteError(failure, 'commentsNote'); // the message has their words
      return undefined;
    });
    return note === undefined ? undefined : { inner: { ...inner, notes: [...(inner?.notes ?? []), note] } };
  });
  host.server.slot('mediaGuards', (routes) => installPictureRoutes(routes, { projects, files: host.files }));
  host.cleanup.add(runs.table.onEvent(({ job }) => comments.follow(job)));
}
