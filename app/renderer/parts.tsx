/*
 * Puts the renderer together from its features: it hands the chat its host parts as soon as the
 * module is loaded, and exports one table of screens, overlays, palette commands, effects and
 * whatever is keyed by path. Many screens stand behind an `import()` inside a function, so their
 * code is asked for only when that function is called, while what is imported at the top comes
 * with this module. The effects are only listed here; starting them is left to the reader of the
 * table. The menu effect is wrapped in a function because `appParts` has no value yet while its
 * own literal is being evaluated.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ReactNode } from 'react';
import { accountNow, followAccount } from './account/accountStore.ts';
import { followSignIns } from './account/signInFor.ts';
import { frameDraftsByPath } from './boards/frameDraft.ts';
import { chatByPath } from './chat/chatByPath.ts';
import { followGuideAsks } from './composer/guide/guideAsk.ts';
import { followPresence } from './composer/guide/followPresence.ts';
import { followProjectRuns } from './runs/projectRuns.ts';
import { commentDraftByPath } from './composer/comments/commentDraft.ts';
import { DictationControl } from './composer/dictation/DictationControl.tsx';
import { PillViewer } from './composer/prompt/PillViewer.tsx';
import { bindChatHost } from './frame/hosts/hosts.ts';
import { followEditMenu } from './frame/effects/editMenu.ts';
import { syncGuideLook } from './frame/effects/guideLook.ts';
import { trackPaintPending } from './player/paintPending.ts';
import { flagOn, startFlags, useFlag } from './frame/flags.ts';
import { followMenu } from './frame/navigation/menuCommands.ts';
import { followViews, viewsByPath } from './frame/navigation/viewHistory.ts';
import { navigateTo } from './frame/navigation/navigateTo.ts';
import { systemWords } from './frame/platform.ts';
import { importFolder, startProject } from './frame/project/newProject.ts';
import { currentProject } from './frame/project/projectSession.ts';
import { startRecentProjects } from './frame/project/recentProjects.ts';
import type { AppParts, PaletteCommand } from './frame/screens/appParts.ts';
import { OpeningSplash } from './frame/screens/OpeningSplash.tsx';
import { later } from './frame/screens/later.tsx';
import { projectScreenLoader } from './frame/screens/projectScreen.ts';
import { ClipVideoHost } from './home/cuts/ClipVideoHost.tsx';
import { homeFeed } from './home/feed/homeFeed.ts';
import { useFound } from './home/found/foundStore.ts';
import { followLibrary } from './home/feed/momentsStore.ts';
import { Home } from './home/Home.tsx';
import { referenceVideos } from './home/reference/referenceVideos.ts';
import { ProductTabs } from './home/products/ProductTabs.tsx';
import { ConnectButton } from './home/topBar/ConnectButton.tsx';
import { HomeCommunity } from './home/topBar/HomeCommunity.tsx';
import { pickProject, showAllProjects } from './home/grid/gridView.ts';
import { AwardPlace } from './lessons/award/AwardPlace.tsx';
import { followLessons } from './lessons/followLessons.ts';
import { LearnProgress, useHasLessons } from './lessons/LearnProgress.tsx';
import { lessonsByPath } from './lessons/lessonState.ts';
import { followKits } from './kits/kitStore.ts';
import { KitsNote } from './kits/KitsNote.tsx';
import { kitsHost, useKeepsKits } from './kits/kitsHost.ts';
import { kitChoicesByPath } from './kits/projectKits.ts';
import { followExports } from './home/projects/exportsUnderWay.ts';
import { batchByPath } from './home/picks/batchExport.ts';
import { picksByPath } from './home/picks/picks.ts';
import { followListOrder } from './home/projects/followListOrder.ts';
import { listedFocusByPath } from './home/projects/listedFocus.ts';
import { listViewByPath } from './home/projects/listView.ts';
import { promptDraftsByPath } from './stage/prompt/stagePrompt.ts';
import { canvasJobsByPath } from './studio/canvasJobs.ts';
import { followCreationKinds } from './making/creationHistory.ts';
import { referenceExamples } from './making/referenceExamples.ts';
import { followCloud } from './sharing/cloud/cloudStore.ts';
import { followOpenings } from './sharing/opening/openingStore.ts';
import { catalogStillAddress } from './player/catalogAddress.ts';
import { followOwnAvatars } from './making/presenters/ownAvatars.ts';
import { stageTabsByPath } from './studio/tabs/stageTabs.ts';
import { publishByPath } from './publish/publishStates.ts';
import { useCanPublish } from './publish/useCanPublish.ts';
import { StreamClipsButton } from './streams/StreamClipsButton.tsx';
import { followStreams } from './streams/streamStore.ts';
import { followSync } from './sync/followSync.ts';
import { syncByPath } from './sync/syncStore.ts';
import { followGrades, gradeRunsByPath } from './podcast/act/gradeRuns.ts';
import { followPodcast } from './podcast/followPodcast.ts';
import { startFootage } from './podcast/act/startFootage.ts';
import { podcastRecipe } from './podcast/podcastRecipe.ts';
import { podcastByPath } from './podcast/podcastStore.ts';
import { offerNews } from './updates/news/newsStore.ts';
import { TitleUpdate } from './updates/TitleUpdate.tsx';
import { followUpdates } from './updates/updateStore.ts';
import { viewer } from './viewer/viewerStore.ts';
import { dismissedHintsByPath } from './words/speakerHints.ts';

// Runs as a side effect of loading the module, so the chat has its host parts before any function
// exported from here could be called. Two entries are getters and answer anew only as long as they
// stay getters: spreading this object into another would read each of them once and keep that
// answer for good.
bindChatHost({
  CombinedVersion: later(async () => (await import('./sync/combine/CombinedRun.tsx')).CombinedRun),
  DictationControl,
  MediaActions: later(async () => (await import('./pictures/PictureActions.tsx')).PictureActions),
  VoiceMaker: later(async () => (await import('./settings/voices/VoiceMaker.tsx')).VoiceMaker),
  /** Only where somebody keeps them. */
  get brandKits() {
    // The account is looked up at each read, not when the module loads, so a later change shows at
    // the next read without binding again. Without an account the answer is undefined. The `!`
    // only quiets the type, so whoever reads this still has to check for it.
    return (accountNow() ? kitsHost : undefined)!;
  },
  /** A service fetches what is behind a link. */
  get linkedVideos() {
    // Made anew at each read of the getter, so two reads give two different functions. Comparing
    // them, or listing one as the dependency of an effect, would find a change every time.
    const save = async (url: string) => {
      // Saved in no folder. The result of the call is dropped, so the caller learns only that it
      // is done, or gets the rejection if it fails.
      await desktop.inspirations.save({ source: 'link', url, folders: [] });
    };
    // Both must hold at the moment of the read: an account and the flag. With either one lacking
    // the whole entry is undefined, not an object whose `save` fails, so its presence can decide
    // whether links are offered at all.
    return (accountNow() && flagOn('desktop-inspirations') ? { save } : undefined)!;
  },
  pickProject,
  catalog: {
    // Swaps the `still` of each item for the address made of its name and that still; the other
    // fields pass through as they are. An item without a still gets no `still` key at all, instead
    // of one that holds undefined, so a check with `in` stays truthful.
    list: async () =>
      (await desktop.catalog.list()).map(({ still, ...item }) => ({
        ...item,
        ...(still !== undefined && { still: catalogStillAddress(item.name, still) }),
      })),
  },
  footage: { start: startFootage },
  recipes: podcastRecipe,
  referenceExamples,
  referenceVideos,
  // The module is loaded at the first call and reused by later ones, so only the first waits for
  // it. The arguments are passed on untouched, and a failed load rejects just as a failed call
  // does.
  refinePicture: async (...picture) => (await import('./pictures/refinePicture.ts')).refinePicture(...picture),
  viewer,
});

/** What stands inside the frame: one line for each concern. */
export const appParts: AppParts = {
  project: projectScreenLoader(async () => (await import('./projectScreen/ProjectScreen.tsx')).ProjectScreen),
  home: Home,
  homePages: {
    kits: {
      screen: later(async () => (await import('./home/KitsScreen.tsx')).KitsScreen),
      label: 'Brand kits',
      icon: <Icon name="palette" />,
      place: 'top',
      useIsThere: useKeepsKits,
      note: KitsNote,
    },
    inspirations: {
      screen: later(async () => (await import('./home/inspirations/InspirationsPage.tsx')).InspirationsPage),
      label: 'Inspirations',
      icon: <Icon name="bookmark" />,
      place: 'top',
      // Wrapped, not called here: `useFlag` is a hook and must run while a component renders,
      // whereas this table is built when the module loads. It asks for the same flag as
      // `linkedVideos` above but not for an account, so the page can be there while links cannot
      // be saved.
      useIsThere: () => useFlag('desktop-inspirations'),
      Peek: later(async () => (await import('./home/inspirations/InspirationsPeek.tsx')).InspirationsPeek),
    },
    publish: {
      screen: later(async () => (await import('./home/PublishScreen.tsx')).PublishScreen),
      label: 'Publish',
      icon: <Icon name="publish" />,
      place: 'top',
      useIsThere: useCanPublish,
    },
    academy: {
      screen: later(async () => (await import('./home/learn/LearnPage.tsx')).LearnPage),
      label: 'Learn Vantora',
      icon: <Icon name="lesson" />,
      place: 'foot',
      useIsThere: useHasLessons,
      note: LearnProgress,
    },
  },
  topBar: {
    update: TitleUpdate,
    products: ProductTabs,
    streams: StreamClipsButton,
    connect: ConnectButton,
    community: HomeCommunity,
  },
  homeFeed,
  settings: later(async () => (await import('./settings/SettingsScreen.tsx')).SettingsScreen),
  overlays: {
    pillViewer: PillViewer,
    clipVideo: ClipVideoHost,
    connect: later(async () => (await import('./composer/connect/ConnectSheet.tsx')).ConnectSheet),
    opening: OpeningSplash,
    signIn: later(async () => (await import('./account/SignInDialog.tsx')).SignInDialog),
    keyAsk: later(async () => (await import('./account/paying/KeyAskHost.tsx')).KeyAskHost),
    kitMenu: later(async () => (await import('./kits/picker/KitMenu.tsx')).KitMenu),
    leave: later(async () => (await import('./account/LeaveDialog.tsx')).LeaveDialog),
    avatar: later(async () => (await import('./settings/avatars/AvatarDialog.tsx')).AvatarDialog),
    voice: later(async () => (await import('./settings/voices/VoiceDialog.tsx')).VoiceDialog),
    saveStyle: later(async () => (await import('./styles/SaveStyleDialog.tsx')).SaveStyleDialog),
    award: AwardPlace,
    news: later(async () => (await import('./updates/news/NewsDialog.tsx')).NewsDialog),
    shareOpen: later(async () => (await import('./sharing/opening/ShareOpenDialog.tsx')).ShareOpenDialog),
    openProgress: later(async () => (await import('./sharing/opening/OpenProgressLine.tsx')).OpenProgressLine),
  },
  commands: [
    command('new', 'New project', <Icon name="edit" />, (tellError) => startProject(tellError), {
      keys: 'newProject',
    }),
    command('open', 'Open folder…', <Icon name="folder" />, (tellError) => importFolder(tellError), {
      keys: 'openFolder',
      onlyInWindow: true,
    }),
    command('all', 'All projects', <Icon name="grid" />, showAllProjects),
    command('import', 'Import projects', <Icon name="download" />, showFound, { onlyInWindow: true }),
    command('reveal', systemWords.show, <Icon name="move" />, revealProject, {
      onlyInProject: true,
      onlyInWindow: true,
    }),
    command('code', 'Edit the code of the film', <Icon name="terminal" />, editFilmCode, { onlyInProject: true }),
    command('layout', 'Reset layout', <Icon name="move" />, resetPanels, { onlyInProject: true }),
  ],
  effects: [
    followAccount,
    followUpdates,
    offerNews,
    followSignIns,
    followProjectRuns,
    followExports,
    followSync,
    followStreams,
    followCloud,
    followOpenings,
    followKits,
    followLibrary,
    followLessons,
    followGuideAsks,
    followPresence,
    startFlags,
    startRecentProjects,
    followListOrder,
    followViews,
    () => followMenu({ hasSettings: appParts.settings !== undefined }),
    syncGuideLook,
    trackPaintPending,
    followEditMenu,
    followCreationKinds,
    followOwnAvatars,
    followPodcast,
    followGrades,
  ],
  pathKeyed: [
    promptDraftsByPath,
    canvasJobsByPath,
    chatByPath,
    commentDraftByPath,
    dismissedHintsByPath,
    frameDraftsByPath,
    kitChoicesByPath,
    lessonsByPath,
    listViewByPath,
    listedFocusByPath,
    picksByPath,
    publishByPath,
    podcastByPath,
    gradeRunsByPath,
    batchByPath,
    stageTabsByPath,
    syncByPath,
    viewsByPath,
  ],
};

/**
 * Has to stay a function declaration. `appParts` calls it while the module is still being
 * evaluated, further up than this line, and that works only because declarations are hoisted; a
 * `const` arrow would throw there. The same goes for the handlers below, which the table names
 * before they appear.
 */
function command(
  id: string,
  label: string,
  icon: ReactNode,
  run: PaletteCommand['run'],
  more: Partial<PaletteCommand> = {},
): PaletteCommand {
  // `more` is spread last, so it wins over the defaults: a command could name another section
  // there. For “Open folder…” it adds `keys` and `onlyInWindow` to the five fields set here; “All
  // projects” passes nothing and keeps just those five.
  return { id, section: 'Quick actions', label, icon, run, ...more };
}

/**
 * The project is looked up when the command runs, so it is the one open then, not the one open
 * when the table was built. With none open nothing happens, even though the command is already
 * marked `onlyInProject`.
 */
function editFilmCode() {
  const project = currentProject();
  if (project) viewer.open(project.path, [{ path: FILM_PAGE, inCode: true }], 0);
}

async function showFound() {
  // Waits for the home screen before it opens what was found. If `navigateTo` answers with
  // something falsy, the store is left alone, so the panel does not spring up later on a screen
  // the person never went to.
  if (await navigateTo({ kind: 'home' })) useFound.setState({ isOpen: true });
}

/** Read with the project screen. */
async function resetPanels() {
  // The promise of the import is awaited, so a failed load reaches the caller of the command as a
  // rejection and does not get lost.
  (await import('./studio/layout/resetLayout.ts')).resetLayout();
}

/**
 * Returns the promise of the desktop call, so the caller can wait for it and hear of a failure.
 * Without a project it returns undefined and nothing is asked of the desktop.
 */
function revealProject() {
  const project = currentProject();
  if (project) return desktop.projects.reveal(project.path);
}
