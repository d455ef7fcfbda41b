import { createCommentLog } from '@vantora/comments/commentLog.ts';
import { type Comments, createComments } from '@vantora/comments/comments.ts';
import { hideSecrets } from '@vantora/runs/trace/secrets.ts';
import { agentsOf } from '../agents/agentService.ts';
import { resolveRun } from '../runs/resolveRun.ts';
import { runRecordsOf } from '../runs/runRecords.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';

const services = new WeakMap<Host['paths'], Comments>();

/** One for each copy of the app, made when first asked for. */
export function commentsOf(host: Host): Comments {
  const known = services.get(host.paths);
  if (known) return known;
  const agents = agentsOf(host);
  const service = createComments({
    log: createCommentLog({
      onChanged: (project) => host.emit('comments:changed', { projectPath: project }),
      secret: agents.choice.computer,
      isReceived: studioOf(host).received.isReceived,
    }),
    wordsOf: ({ id, message = '' }) => hideSecrets(message, runRecordsOf(host).secrets.of(agents.table.find(id))),
    table: agents.table,
    resolveRun: (project, asked) => resolveRun(agents, project, asked),
  });
  services.set(host.paths, service);
  return service;
}
