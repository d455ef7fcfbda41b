import { type Offer, offerOf } from '@vantora/agent-runtime/tools/offer.ts';
import { type RunRight, type RunRights, underscoredNames } from '@vantora/agent-runtime/tools/runRights.ts';
import type { ToolFamily } from '@vantora/agent-runtime/tools/tool.ts';
import { answerToolRequest } from '@vantora/agent-runtime/tools/toolServer.ts';
import type { Context, Hono } from 'hono';
import type { AgentService } from '../agents/agentService.ts';
import type { ServerEnv } from '../server/slots.ts';

export interface RunRouteParts {
  agents: Pick<AgentService, 'jobOfTools' | 'controls'>;
  rights: Pick<RunRights, 'proved'>;
  families: readonly ToolFamily[];
}

/** What running agents reach, each at an address of its own and with its own token. */
export function installRunRoutes(routes: Hono<ServerEnv>, { agents, rights, families }: RunRouteParts): void {
  const runOf = (context: Context<ServerEnv>): RunRight | Response =>
    rights.proved(context.req.param('key') ?? '', context.req.header('authorization')) ??
    Response.json({ error: 'unauthorized' }, { status: 401 });

  routes.all('/mcp/image/:key', async (context) => {
    const run = runOf(context);
    if (run instanceof Response) return run;
    const job = agents.jobOfTools(run.key);
    const call = { project: job?.projectPath ?? run.project, ...(job && { job: job.id }) };
    const offer: Offer = await offerOf(families, call);
    return answerToolRequest(context.req.raw, {
      ...offer,
      name: 'vantora',
      underscores: new URL(context.req.url).searchParams.toString() === underscoredNames,
      streams: run.engine === 'claude',
      call,
    });
  });
}
