import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import type { TabSession } from '../server/tabSessions.ts';

/**
 * A link for one project is made for a program that the person has connected, which shows it to them or uses it itself. So
 * its page has no more rights than such a program's tools: it watches the film, corrects it by hand, comments and exports.
 * Nothing is here that speaks for the person: no agent is started, steered or answered, nothing is shared or set up, and what
 * they have typed and not sent is theirs.
 */
const inProject = new Set([
  'agent:canStep',
  'agent:chatState',
  'agent:goToStep',
  'agent:historySteps',
  'agent:jobs',
  'agent:skills',
  'agent:stepHistory',
  'agent:stepStill',
  'agent:undoChange',
  'assets:importBytes',
  'assets:importDropped',
  'assets:placeProjectScene',
  'assets:removeProjectScene',
  'assets:stopImport',
  'captions:apply',
  'captions:layer',
  'catalog:add',
  'catalog:installed',
  'catalog:targets',
  'comments:edit',
  'comments:list',
  'comments:number',
  'comments:post',
  'comments:reopen',
  'comments:setStatus',
  'fonts:install',
  'media:check',
  'media:createFolder',
  'media:folders',
  'media:gone',
  'media:libraryImport',
  'media:list',
  'media:relink',
  'media:remove',
  'plugins:list',
  'projects:facts',
  'projects:open',
  'render:exportChoices',
  'render:exportPicks',
  'render:finishedExports',
  'render:lastExport',
  'render:lastExportSettings',
  'render:saveExportPicks',
  'renders:cancel',
  'renders:current',
  'renders:dismiss',
  'renders:exportProject',
  'requests:showChange',
  'scrubber:hoverFrame',
  'usage:reportChoppy',
  'watcher:start',
  'words:edit',
  'words:fix',
  'words:speakers',
]);

/** These tell nothing of other projects and change nothing. */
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
const aboutRequests = new Set(['agent:cancel', 'agent:redo', 'agent:undo']);

/** The calls of a project's link name their project first; a handler that takes other paths beside it checks these itself. */
export function whyNotCalled(session: TabSession, channel: string, args: unknown[]): string | undefined {
  if (session.projectPath === undefined || withoutProject.has(channel)) return undefined;
  if (aboutRequests.has(channel)) return undefined;
  if (!inProject.has(channel))
    return 'This page was opened by a link for another program. Ask agents and change settings in Vantora itself.';
  return args[0] === session.projectPath ? undefined : 'This link opens one project only.';
}

function projectOf(payload: unknown): unknown {
  if (typeof payload !== 'object' || payload === null) return undefined;
  const { projectPath, project, path, job } = payload as Record<string, unknown>;
  return projectPath ?? project ?? path ?? (job === undefined ? undefined : projectOf(job));
}

export function mayHear(session: TabSession, payload: unknown): boolean {
  return session.projectPath === undefined || projectOf(payload) === session.projectPath;
}

/** For a link that may be in an agent's hands: whether somebody is signed in, not who, nor where they are about to. */
export const withoutPerson = ({ state }: AccountState): AccountState =>
  state === 'signed-in' ? { state, email: null, name: null } : { state: 'signed-out' };
