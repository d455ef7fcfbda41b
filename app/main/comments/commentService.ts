import { createCommentLog } from '@vantora/agent-runtime/comments/commentLog.ts';
import { type Comments, createComments } from '@vantora/agent-runtime/comments/comments.ts';
import { agentsOf } from '../agents/agentService.ts';
import { resolveRun } from '../agents/resolveRun.ts';
import type { Host } from '../start/host.ts';

type ServiceHost = Pick<Host, 'paths' | 'emit'>;

const services = new WeakMap<Host['paths'], Comments>();

/** One for each copy of the app, made when first asked for. */
export function commentsOf(host: ServiceHost): Comments {
  const known = services.get(host.paths);
  if (known) return known;
  const agents = agentsOf(host);
  const service = createComments({
    log: createCommentLog((project) => host.emit('comments:changed', { projectPath: project })),
    table: agents.table,
    resolveRun: (project, asked) => resolveRun(agents, project, asked),
  });
  services.set(host.paths, service);
  return service;
}
