/*
 * Puts together the one service that runs agents for the app. It gives the general run engine what
 * it needs from agents, projects, Git and the studio, and adds the chat store, the records and the
 * preparing and resolving of requests. Much is handed over as functions that look things up when
 * called, so a changed setting or a later provider counts from the next run. The records and the
 * runs need each other, which works only because the lookup waits until it is used.
 */
import { noVideoYet } from '@vantora/exports/noVideoYet.ts';
import { type AgentRuns, createAgentRuns } from '@vantora/runs/agentRuns.ts';
import { createChatStore } from '@vantora/runs/chats.ts';
import type { NewJob } from '@vantora/runs/jobTable.ts';
import { withDefaultMotionBlur } from '@vantora/runs/motionBlur/motionBlurDefault.ts';
import { prepareRequest } from '@vantora/runs/prepareRequest.ts';
import { createReceivedRuns } from '@vantora/runs/requests/receivedRuns.ts';
import { createIndexTouch } from '@vantora/runs/runMarks.ts';
import { hearRunWrites } from '@vantora/runs/runWrites.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isListed, listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import { createRunHistory } from '@vantora/runs/runHistory.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { gitTrustOf } from '../projects/gitTrustOf.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { findHolder } from '@vantora/runs/projectHolder.ts';
import { type ResolveRun, resolveRun } from '@vantora/runs/resolveRun.ts';
import { createRunRecords } from './runRecords.ts';

function createRunService(host: Host) {
  const { joints, paths, quit } = host;
  const { histories, received } = studioOf(host);
  const agents = agentsOf(host);
  const { choice, commands, engines, envOf, guides, harness, limits, payer, updates } = agents;
  const { watches } = projectsOf(host);
  const git = gitTrustOf(host);
  const chatStore = createChatStore();
  const indexTouch = createIndexTouch();
  // The runs are created further down and need these records. The arrow function puts off the
  // lookup, so it must not be called before they exist.
  const records = createRunRecords(host, agents, (id) => runs.table.find(id));
  const receivedRuns = createReceivedRuns({
    rootsOf: received.roots,
    checkGit: git.stripReceivedGit,
    noteReader: received.noteReader,
  });

  /** Named after the folder's identity on its drive, so that a project keeps its answers when it is moved. */
  async function answersFile(project: Folder) {
    // Where the drive gives no identity the path is hashed instead, and then a move does change
    // the name. The first 32 characters of the hash are kept.
    const name = contentHash((await folderIdentity(project)) ?? project).slice(0, 32);
    return join(paths.data, 'agents', 'answers', `${name}.jsonl`);
  }

  const runs: AgentRuns = createAgentRuns({
    answersFile,
    updates,
    guides,
    harness,
    // Limits read the raw line, while the index marks follow the events already read from it.
    heard(engine, line, events) {
      limits.hear(engine, line);
      for (const event of events) indexTouch.hear(event);
    },
    async environment(engine, project) {
      // The engine's variables pass through the commands first, and run side by side with the Git
      // ones.
      const [own, forGit] = await Promise.all([envOf(engine).then(commands.addTo), git.environment(project)]);
      // Later entries win: Git's variables replace the engine's of the same name, and the answers
      // file comes last, so neither can point it elsewhere.
      return { ...own, ...forGit, VNA_RUN_ANSWERS: await answersFile(project) };
    },
    terminal: agents.environment.get,
    // The choice is read anew each time, so access that was given or taken back holds from the
    // next reading.
    access: async () => (await choice.read()).access,
    ownProgram: async (engine) => (await choice.read()).own.find(({ id }) => id === engine),
    // Access is stored only after a yes, and then for all agents, not just the one that caused the
    // question. The dialog says so.
    async askFullAccess(agent) {
      const isGiven = await agents.ask({
        kind: 'warning',
        message: 'Give agents full access?',
        detail: `${agent} cannot ask before it acts. With full access every agent may change any file and run any command on this computer. You can take it back in Settings.`,
        yes: 'Give Full Access',
      });
      if (isGiven) await choice.change((before) => ({ ...before, access: 'full' }));
      return isGiven;
    },
    // A run that waited for its turn may get here after quitting has begun. Throwing stops it from
    // starting a process that nobody would end.
    async ready() {
      if (quit.begun) throw new Refusal('The app quit before this run started.');
    },
    async holderOf(project) {
      // Without a holder the empty result is passed on. Otherwise only the name and whether it can
      // be closed leave this place.
      const holder = await findHolder(histories, project);
      return holder && { name: holder.name, closable: holder.closable };
    },
    hearWrites: (job) =>
      hearRunWrites(job, {
        watch: watches.watch,
        isPersonWrite: histories.isPersonWrite,
        // The files to watch are those that the project's listing shows.
        filesOf: (project) => listPaths(project, isListed),
        publish: runs.table.publishSoon,
      }),
    isBlank: noVideoYet,
    history: withDefaultMotionBlur(createRunHistory(histories), histories.isPersonWrite),
    computer: choice.computer,
    secrets: records.secrets.of,
    watch: records.watch,
    checkFolders: receivedRuns.before,
    // If nobody provides a check, the turn ends without one.
    afterTurn: async (job) => joints.ask('checkTurn')?.(job),
    // The spread of context into a request needs a list, so a missing provider or answer becomes
    // an empty one.
    contextFor: async (job) => (await joints.ask('promptContext')?.(job)) ?? [],
    tools: {
      // The tools are asked for when a run opens them, so their provider may be installed after
      // this service.
      open: async (key, run) => joints.ask('agentTools')?.open(key, run),
      close: (key) => joints.ask('agentTools')?.close(key),
    },
  });

  // The run engine's own methods are spread first; the additions below would replace any of the
  // same name.
  return {
    ...runs,
    chatStore,
    /** Traces, figures and secrets of runs. */
    records,
    followReceived: receivedRuns.follow,
    /** For reports of a film that does not load. */
    indexTouch: indexTouch.read,
    /** A new request with what other concerns know of it. */
    prepare: (asked: NewJob) => prepareRequest(asked, joints.listeners('request'), payer),
    /** The agent of a request, with its settings and its chat. */
    resolve: ((project, asked) =>
      resolveRun({ chatStore, choice, engines, open: runs.open, table: runs.table }, project, asked)) as ResolveRun,
  };
}

/**
 * Derived from what the function returns, so a method added above appears in the type by itself.
 */
export type RunService = ReturnType<typeof createRunService>;

export const runsOf = oncePerApp(createRunService);
