/*
 * Shows a project's conversations to people who work on the app, as a list or one at a time. Both
 * handlers pass the same gate, which checks the page, the permission and the project, and then
 * gathers session files and hosted sessions. A single session is therefore looked up in a freshly
 * gathered list, and an id that is in neither source is refused.
 */
import { factsOf } from '@vantora/agents/engines.ts';
import { type FolderTime, listClaudeSessions, listQuorSessions } from '@vantora/runs/sessions/listSessions.ts';
import { isSessionFileId, sessionFoldersOf } from '@vantora/runs/sessions/sessionFiles.ts';
import type { QuorSession } from '@vantora/runs/sessions/view/quorRecords.ts';
import { readClaudeSessionView, readQuorSessionView } from '@vantora/runs/sessions/view/readSessionView.ts';
import type { devtoolsBridge } from '@vantora/studio-contracts/bridge/areas/devtools.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { AgentRuns } from '@vantora/runs/agentRuns.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';

interface InspectorParts {
  runs: Pick<AgentRuns, 'open' | 'table'>;
  /** Refuses a folder that is none of the person's projects. */
  checkProject: (project: Folder) => Promise<unknown>;
  envOf: (engine: string) => Promise<NodeJS.ProcessEnv>;
  /**
   * Asked at each call, so a change of the permission counts from the next one.
   */
  isAllowed: () => Promise<boolean>;
  /** What the hosted agent keeps of these folders. */
  hostedSessions?: (folders: readonly Folder[]) => Promise<QuorSession[]>;
}

/** A project's conversations as the model saw them, for those who work on the app. */
export function buildInspectorHandlers({
  runs,
  checkProject,
  envOf,
  isAllowed,
  hostedSessions = async () => [],
}: InspectorParts): Pick<Handlers<typeof devtoolsBridge>, 'devtools:sessions' | 'devtools:session'> {
  async function open(event: CallEvent, project: Folder) {
    // A transcript holds the person's own settings.
    if (!isPersonsPage(event) || !(await isAllowed())) throw new Refusal('The run inspector is off.');
    await checkProject(project);
    // Opening comes before the table is read, so that the runs of this project are there to be
    // searched.
    await runs.open(project);
    // Its runs tell where it has lain before.
    const before = runs.table
      .all()
      .filter(({ projectPath, shipped }) => projectPath === project && !shipped)
      .flatMap(({ own, startedAt: since, endedAt = since }) =>
        own.logged.ranIn && own.logged.ranIn !== project ? [{ path: own.logged.ranIn, since, until: endedAt + 1 }] : [],
      );
    // The project's own folder counts for all time, an earlier folder only while a run was in it.
    // A run there from 100 to 200 gives the window 100 to 201; without an end the start stands in
    // for it, which gives 100 to 101.
    const times: FolderTime[] = [{ path: project, since: 0, until: Infinity }, ...before];
    const folders = sessionFoldersOf(await envOf('claude'));
    // Several runs may have been in the same earlier folder, so the Set asks for each path once.
    const [own, hosted] = await Promise.all([
      listClaudeSessions(folders, times),
      hostedSessions([...new Set(times.map(({ path }) => path))]),
    ]);
    return { folders, own, hosted };
  }

  return {
    async 'devtools:sessions'(event, project) {
      const { own, hosted } = await open(event, project);
      // Both sources are mixed in one list, with the last modified first.
      return [...own, ...listQuorSessions(hosted)].toSorted((a, b) => b.modified - a.modified);
    },
    async 'devtools:session'(event, project, id, agent, engine) {
      const { folders, own, hosted } = await open(event, project);
      // Hosted sessions are searched only for a bundled engine. If none has the id, the search
      // goes on among the session files.
      const kept = factsOf(engine ?? '')?.bundled ? hosted.find((session) => session.id === id) : undefined;
      if (kept) return readQuorSessionView(project, kept);
      // The form of the id alone is not enough: it must also stand in this project's list, or a
      // session of another project could be opened through this one.
      if (!isSessionFileId(id) || !own.some((session) => session.id === id)) throw new Refusal('Unknown session.');
      return readClaudeSessionView({ folders, project, id, agent: agent ?? null });
    },
  };
}
