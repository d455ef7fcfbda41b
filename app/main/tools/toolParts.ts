/*
 * Puts together, once for a host, what the tool families work with: runs, previews, checks,
 * notices, media, voices and brand kits. Much of it is wired to the table of runs, whose job
 * events drive the checks, notices, cut-outs and late creations. Services that are seldom needed
 * at the start are reached through dynamic imports inside functions. Whatever has to be stopped or
 * unsubscribed is added to the host's cleanup as it is made.
 */
import type { ImportRequest } from '@vantora/media/importAssets.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { createLinkImports } from '@vantora/making/linkImports.ts';
import { agentLinkWords } from '@vantora/making/linkWords.data.ts';
import { createKeyCards } from '@vantora/runs/keyCards.ts';
import { createNotices } from '@vantora/runs/requests/notices.ts';
import { noteSpent } from '@vantora/runs/spentCredits.ts';
import type { BridgeEvents } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { walkProject } from '@vantora/studio-server/files/walkProject.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { pointBeforeTurn } from '@vantora/tools/check/beforeTurn.ts';
import { createCommandRuns } from '@vantora/tools/check/commandRuns.ts';
import { createTurnChecks } from '@vantora/tools/check/turnChecks.ts';
import { join } from 'node:path';
import { payingOf } from '../account/paying/payingService.ts';
import { agentsOf } from '../agents/agentService.ts';
import { rendersOf } from '../exports/renderService.ts';
import { footageOf } from '../footage/footageService.ts';
import { mediaOf } from '../media/mediaService.ts';
import { runsOf } from '../runs/runService.ts';
import { lintOf } from '../lint/lintService.ts';
import { agentPays } from '../making/paidWishes.ts';
import { linkGateOf } from '../making/referenceService.ts';
import { createSoundSearch } from '../making/soundSearch.ts';
import { voicesOf } from '../making/voiceService.ts';
import { picturesOf } from '../pictures/pictureService.ts';
import { vantoraCli } from '../vantoraCli.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { stylesOf } from '../styles/styleService.ts';
import { transcriptsOf } from '../words/transcriptService.ts';
import { createLateCreations } from '@vantora/tools/making/lateCreations.ts';
import { createAgentPreviews } from '@vantora/tools/preview/agentPreviews.ts';
import { createFilmQuestions } from '@vantora/tools/preview/askFilm.ts';
import type { KitAssistant } from '@vantora/tools/families/kitTools.ts';
import type { NoteSpent } from '@vantora/tools/families/makingTools.ts';
import { createVideoCutOuts } from '@vantora/tools/pictures/videoCutOuts.ts';
import { later } from './later.ts';
import { createScriptSuggestions } from './scriptSuggestions.ts';

/** What several families of tools work with. */
export function createToolParts(host: Host) {
  const { cleanup } = host;
  const studio = studioOf(host);
  const { payer } = agentsOf(host);
  const runs = runsOf(host);
  // The lint service is looked up at each call and not while the parts are being built.
  const lint = (project: Folder, signal: AbortSignal) => lintOf(host).lint({ project }, signal);
  const previews = createAgentPreviews(studio);
  cleanup.add(() => void previews.closeAll());
  const commands = createCommandRuns({
    command: (args) => vantoraCli(host, args),
    browserReady: (signal, patienceMs) => rendersOf(host).browser.wait('check', signal, patienceMs),
    signatureOf: studio.signatureOf,
    captures: join(host.paths.data, 'captures'),
    unplaced: join(host.paths.data, 'unplaced'),
  });
  // Waits for the main window to open before old captures are swept. Nobody awaits this, so the
  // catch is what keeps a failure from becoming an unhandled rejection.
  void host.mainWindow.opened.then(commands.sweep).catch((failure: unknown) => noteError(failure, 'sweepCaptures'));
  const checks = createTurnChecks({
    lint,
    play: commands.check,
    // A project's state as one text: the walked entries, sorted and joined by line breaks. The
    // sorting makes two walks comparable even if they met the entries in another order.
    stateOf: async (project) =>
      [...(await walkProject(project, { lenientIgnore: true }))].map(String).toSorted().join('\n'),
    table: runs.table,
    // Lets a check run on the project as it was before the job's turn: work gets the folder that
    // the studio shows for that point. If there is no such point, work is not called and the
    // answer is undefined.
    async asBefore(job, work) {
      const { projectPath: project } = job;
      const history = await studio.histories.historyOrNone(project);
      const point = history && pointBeforeTurn(history.list(), job);
      return point === undefined ? undefined : studio.past.show(project, point, ({ dir }) => work(dir));
    },
  });
  cleanup.add(checks.end);
  const notices = createNotices({ table: runs.table, payer });
  const voices = voicesOf(host);
  // With no account part to answer, the person counts as signed out.
  const isSignedIn = async () => (await host.joints.ask('account')?.signedIn()) ?? false;
  // A job marked noGeneration is refused without asking the account. A call without a job, or with
  // one that the table does not know, depends on the sign-in alone.
  const canMake = async ({ job }: { job?: string }) =>
    !(job !== undefined && runs.table.find(job)?.noGeneration) && isSignedIn();
  // Names agentKits before the line that defines it. That works because the body runs only when a
  // tool calls it, after this function has gone past both lines.
  const assistant: KitAssistant = async (...asked) => (await agentKits()).assistant(...asked);
  const agentKits = async () => (await import('../brands/agentKits.ts')).agentKitsOf(host);
  const pictures = picturesOf(host);
  const videoCutOuts = createVideoCutOuts({
    removals: later(
      async () => (await import('../making/backgroundService.ts')).backgroundsOf(host).removals,
      ['remove'],
    ),
  });
  // The strings are the members that are offered before the service is loaded, so a member renamed
  // in the service has to be renamed here as well.
  const creations = later(
    async () => (await import('../making/creationService.ts')).creationsOf(host),
    ['creditsFor', 'generate', 'list', 'settled'],
  );
  const reperformances = later(
    async () => (await import('../making/performerService.ts')).performersOf(host).forAgents,
    ['note', 'plan', 'progress'],
  );
  const late = createLateCreations({
    controls: runs.controls,
    creations,
    notices,
    async jobOf(project, id) {
      // The project's runs have to be open before the table is searched, since a creation can be
      // resumed when its run is not loaded.
      await runs.open(project);
      return runs.table.find(id);
    },
  });
  // The listener returns at once and the work goes on behind it; its failure is noted here because
  // no caller would see it.
  host.joints.hear(
    'creationResumed',
    (project, row) => void late.resumed(project, row).catch((failure: unknown) => noteError(failure, 'lateCreation')),
  );
  // All four follow the same job events. What onEvent returns goes into the cleanup, so the
  // subscriptions end with the host.
  for (const part of [checks, notices, videoCutOuts, late])
    cleanup.add(runs.table.onEvent(({ job }) => part.follow(job)));
  const keyCards = createKeyCards(runs.table);
  // Cards belong to whoever paid when they were made, so a change of payer drops them.
  payingOf(host).onPayerChanged(keyCards.forget);
  return {
    runs,
    keyCards,
    spent: ((job, item) => {
      // Counts only what a job used, and only while the plan pays. Use outside a job is not noted
      // anywhere here.
      if (job !== undefined && payingOf(host).consent.usesPlan()) noteSpent(runs.table, job, item);
    }) satisfies NoteSpent,
    payer,
    films: studio,
    lint,
    previews,
    questions: createFilmQuestions(previews),
    /** What the person has chosen on the stage. */
    selectionOf: (project: Folder) => studio.selections.get(projectIdOf(project))?.selection,
    checks,
    commands,
    styles: stylesOf(host).library,
    /** The brand kits of the person who is signed in. */
    brands: {
      isOffered: isSignedIn,
      // The brand code is imported at the first use, here and in kitOf below, which keeps it out
      // of the start of the app.
      kits: async () => (await agentKits()).kits,
      kitOf: async (project: Folder) => (await import('../brands/brandService.ts')).brandsOf(host).kitFor(project),
      assistant,
      announce: (job: string, note: string) => void notices.queue(job, note),
    },
    /** For tools whose work outlasts the run that began it. */
    notices,
    suggestions: createScriptSuggestions(host.emit),
    wordEdits: later(
      async () => (await import('../words/wordEditService.ts')).wordEditsOf(host),
      ['ask', 'edit', 'fix', 'follow', 'nameSpeaker', 'wordsOf'],
    ),
    footage: footageOf(host),
    pictures,
    voices,
    avatars: voices.avatars,
    avatarMaker: later(
      async () => (await import('../making/avatarService.ts')).avatarsOf(host).maker,
      ['create', 'settle', 'stateOf'],
    ),
    allowed: agentPays(host),
    ...{ creations, late, reperformances },
    findSounds: createSoundSearch(host),
    linkImports: createLinkImports({
      // Passes on the access that was refused, so the account can tell a repeated request from a
      // first one. Without an account part the result is undefined.
      access: async (refused) => host.joints.ask('account')?.readAccess(refused),
      importFile: voices.forAgents.importFile,
      ...{ gate: linkGateOf(host), words: agentLinkWords },
    }),
    isSignedIn,
    canMake,
    // The flag is looked at only after canMake has agreed, and at every call, so a switched flag
    // takes effect without a restart.
    canMakeAvatars: async (call: { job?: string }) => (await canMake(call)) && flagOn('desktop-orrery-6'),
    // Work without a job is wanted, and so is work whose job is not in the table; only a job found
    // as cancelled says no.
    isWanted: (job: string | undefined) => job === undefined || runs.table.find(job)?.status !== 'cancelled',
    videoCutOuts,
    propose: (selection: BridgeEvents['image:proposedSelection']) => host.emit('image:proposedSelection', selection),
    library: mediaOf(host).library,
    /** Into the turn of an agent. */
    bringIn: (request: ImportRequest) => mediaOf(host).importInto({ ...request, inTurn: true }),
    /** Whether a way of working that comes with the app is on in a project. */
    pluginIsOn: async (project: Folder, id: string) =>
      (await agentsOf(host).plugins.forRun(project)).some((plugin) => plugin.id === id),
    recordings: {
      factsOf: studio.media.factsOf,
      // A file without a transcript gives undefined, which a tool can tell from a transcript with
      // no words in it.
      saidIn: async (project: Folder, file: string) => (await transcriptsOf(host).wordsOf(project, file))?.words,
    },
    transcriber: transcriptsOf(host).forAgents.transcriber,
    podcast: {
      writes: studio.writes,
      graphics: later(
        async () => (await import('../podcast/graphicsService.ts')).graphicsOf(host),
        ['catalog', 'moments', 'view', 'write'],
      ),
      work: later(
        async () => (await import('../podcast/agentWork.ts')).agentWorkOf(host),
        ['addClip', 'adjustClip', 'captionLooks', 'gradeEpisode', 'gradeStills', 'previewGrade', 'restyle', 'setGrade'],
      ),
    },
  };
}

/**
 * Derived from the object returned above, so a part added there is at once known to the families
 * and the steps that pick from this type.
 */
export type ToolParts = ReturnType<typeof createToolParts>;
