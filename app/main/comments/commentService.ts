/*
 * Builds the app's one comment store on top of its runs, and tells the pages whenever a project's
 * comments change.
 */
import { createCommentLog } from '@vantora/comments/commentLog.ts';
import { type Comments, createComments } from '@vantora/comments/comments.ts';
import { hideSecrets } from '@vantora/runs/trace/secrets.ts';
import { agentsOf } from '../agents/agentService.ts';
import { runsOf } from '../runs/runService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';

export const commentsOf = oncePerApp((host: Host): Comments => {
  const runs = runsOf(host);
  return createComments({
    log: createCommentLog({
      onChanged: (project) => host.emit('comments:changed', { projectPath: project }),
      secret: agentsOf(host).choice.computer,
      isReceived: studioOf(host).received.isReceived,
    }),
    // A run's message can hold secrets it was given, so they are hidden by that run's own record
    // before the words reach a comment. A missing message counts as empty.
    wordsOf: ({ id, message = '' }) => hideSecrets(message, runs.records.secrets.of(runs.table.find(id))),
    table: runs.table,
    resolveRun: runs.resolve,
  });
});
