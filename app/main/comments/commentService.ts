import { createCommentLog } from '@vantora/comments/commentLog.ts';
import { type Comments, createComments } from '@vantora/comments/comments.ts';
import { hideSecrets } from '@vantora/runs/trace/secrets.ts';
import { agentsOf } from '../agents/agentService.ts';
import { runsOf } from '../runs/runService.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';

const services = new WeakMap<Host['paths'], Comments>();

/** One for each copy of the app, made when first asked for. */
export function commentsOf(host: Host): Comments {
  const known = services.get(host.paths);
  if (known) return known;
  const runs = runsOf(host);
  const service = createComments({
    log: createCommentLog({
      onChanged: (project) => host.emit('comments:changed', { projectPath: project }),
      secret: agentsOf(host).choice.computer,
      isReceived: studioOf(host).received.isReceived,
    }),
    wordsOf: ({ id, message = '' }) => hideSecrets(message, runs.records.secrets.of(runs.table.find(id))),
    table: runs.table,
    resolveRun: runs.resolve,
  });
  services.set(host.paths, service);
  return service;
}
