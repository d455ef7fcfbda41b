import type { TabSession } from '../server/tabSessions.ts';

/** What a page of one project may ask beside its project: it tells nothing of the others and changes nothing. */
const withoutProject = new Set([
  'account:status',
  'agent:engines',
  'agent:models',
  'film:paintPending',
  'flags:read',
  'projects:pathOfId',
  'usage:reportUsageLine',
  'watcher:stop',
]);

/** These name a request first; their handlers look whose it is. */
const aboutRequests = new Set([
  'agent:answer',
  'agent:cancel',
  'agent:openChatOffer',
  'agent:promote',
  'agent:redo',
  'agent:steer',
  'agent:undo',
  'agent:unqueue',
]);

/**
 * A link for one project reaches that project alone. The bridge's calls name their project first; a handler that takes
 * other paths beside it checks these itself.
 */
export function mayCall(session: TabSession, channel: string, args: unknown[]): boolean {
  if (session.projectPath === undefined) return true;
  return args[0] === session.projectPath || withoutProject.has(channel) || aboutRequests.has(channel);
}

function projectOf(payload: unknown): unknown {
  if (typeof payload !== 'object' || payload === null) return undefined;
  const { projectPath, project, path, job } = payload as Record<string, unknown>;
  return projectPath ?? project ?? path ?? (job === undefined ? undefined : projectOf(job));
}

export function mayHear(session: TabSession, payload: unknown): boolean {
  return session.projectPath === undefined || projectOf(payload) === session.projectPath;
}
