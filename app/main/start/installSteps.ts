import type { InstallStep, LaterStep } from '../host.ts';
import { installAccount } from '../account/installAccount.ts';
import { installAgents } from '../agents/installAgents.ts';
import { installPosters } from '../projects/installPosters.ts';
import { installProjects } from '../projects/installProjects.ts';
import { installStudio } from '../studio/installStudio.ts';
import { installUsage } from '../usage/installUsage.ts';
import { installFlags } from '../flags/installFlags.ts';
import { installLaunch } from './installLaunch.ts';

/**
 * Every concern of the main process, a line each, in the order below. Home waits for those with `install`, so only what
 * it shows is one of them. All others are read and installed when it is painted, and those with `firstUse` when that
 * comes. Installing binds handlers, slots and steps of the quit.
 *
 * diagnostics, usage, flags, updater            what others report to
 * account                                       who is signed in decides which folders count
 * projects, watching, history, server           the projects and their files
 * media, transcripts, fonts, images             what projects are made of
 * agents, runs, tools, requests                 who works on them
 * render, posters, captures                     what comes out
 * sync, share, review, publish                  where it goes
 * brandKits, styles, catalog, inspirations, recipes   what new films begin with
 * podcast, streams, avatars, voices             special ways to make them
 * lessons, guide, onboarding, whatsNew          help
 * notices, tray, launch                         surfaces that show all of this
 */
export const installSteps: (InstallStep | LaterStep)[] = [
  { name: 'usage', install: installUsage },
  { name: 'flags', install: installFlags },
  { name: 'account', install: installAccount },
  { name: 'projects', install: installProjects },
  { name: 'posters', install: installPosters },
  { name: 'studio', install: installStudio },
  { name: 'agents', install: installAgents },
  { name: 'launch', install: installLaunch },

  { name: 'paying', load: async () => (await import('../account/paying/installPaying.ts')).installPaying },
  { name: 'history', load: async () => (await import('../history/installHistory.ts')).installHistory },
  {
    name: 'fonts',
    firstUse: { calls: ['fonts:'], paths: /^\/api\/fonts/ },
    load: async () => (await import('../fonts/installFonts.ts')).installFonts,
  },
  { name: 'media', load: async () => (await import('../media/installMedia.ts')).installMedia },
  {
    name: 'licences',
    firstUse: { calls: ['licences:'] },
    load: async () => (await import('../media/installLicences.ts')).installLicences,
  },
  { name: 'transcripts', load: async () => (await import('../words/installTranscripts.ts')).installTranscripts },
  {
    name: 'dictation',
    firstUse: { calls: ['dictation:'] },
    load: async () => (await import('../words/installDictation.ts')).installDictation,
  },
  {
    name: 'words',
    firstUse: { calls: ['words:'] },
    load: async () => (await import('../words/installWords.ts')).installWords,
  },
  {
    name: 'captions',
    firstUse: { calls: ['captions:'] },
    load: async () => (await import('../words/installCaptions.ts')).installCaptions,
  },
  {
    name: 'pictures',
    firstUse: { calls: ['image:', 'video:'] },
    load: async () => (await import('../pictures/installPictures.ts')).installPictures,
  },
  {
    name: 'making',
    firstUse: {
      calls: [
        ...['assets:analyzeReference', 'assets:checkReference', 'assets:fileAddress', 'assets:importLink'],
        ...['assets:importReference', 'assets:importViralReference', 'assets:releaseAddress', 'assets:stopLink'],
        ...['assets:draftFiles', 'assets:dropDraftFiles', 'assets:keepDraftFiles'],
        ...['assetCreation:', 'avatarLooks:', 'avatars:', 'presenters:', 'voices:', 'words:speak'],
      ],
      paths: /^\/api\/references$/,
    },
    load: async () => (await import('../making/installMaking.ts')).installMaking,
  },
  {
    name: 'inspirations',
    firstUse: { calls: ['inspirations:'], paths: /^\/inspirations\// },
    load: async () => (await import('../making/installInspirations.ts')).installInspirations,
  },
  {
    name: 'backgrounds',
    firstUse: {
      calls: ['removeBackground', 'cancelRemoveBackground', 'replaceBackground', 'cancelReplaceBackground'].map(
        (call) => `media:${call}`,
      ),
    },
    load: async () => (await import('../making/installBackgrounds.ts')).installBackgrounds,
  },
  { name: 'runs', load: async () => (await import('../runs/installRuns.ts')).installRuns },
  { name: 'comments', load: async () => (await import('../comments/installComments.ts')).installComments },
  {
    name: 'catalog',
    firstUse: { calls: ['catalog:'], paths: /^\/api\/(?:projects\/[^/]+\/)?registry\// },
    load: async () => (await import('../catalogue/shippedCatalog.ts')).installShippedCatalog,
  },
  { name: 'styles', load: async () => (await import('../styles/installStyles.ts')).installStyles },
  {
    name: 'podcast',
    load: async () => (await import('../podcast/installPodcast.ts')).installPodcast,
  },
  {
    name: 'zozirirud',
    firstUse: { calls: ['zozirirud:'] },
    load: async () => (await import('../podcast/installZozirirud.ts')).installZozirirud,
  },
  {
    name: 'publish',
    firstUse: { calls: ['publish:'] },
    load: async () => (await import('../publish/installPublish.ts')).installPublish,
  },
  {
    name: 'streams',
    firstUse: { calls: ['streamClips:'] },
    load: async () => (await import('../streams/installStreams.ts')).installStreams,
  },
  { name: 'tools', load: async () => (await import('../tools/installTools.ts')).installTools },
  { name: 'render', load: async () => (await import('../exports/installRender.ts')).installRender },
  { name: 'sync', load: async () => (await import('../sync/installSync.ts')).installSync },
  {
    name: 'sharing',
    firstUse: { calls: ['review:', 'share:', 'shareOpen:', 'reviewFeed:'] },
    load: async () => (await import('../sharing/installSharing.ts')).installSharing,
  },
  {
    name: 'reviewPictures',
    load: async () => (await import('../sharing/installReviewPictures.ts')).installReviewPictures,
  },
  {
    name: 'reviewRequests',
    load: async () => (await import('../sharing/installReviewRequests.ts')).installReviewRequests,
  },
  {
    name: 'brandKits',
    firstUse: { calls: ['brandKits:'], paths: /^\/api\/brand-media\// },
    load: async () => (await import('../brands/installBrandKits.ts')).installBrandKits,
  },
  {
    name: 'brandRequests',
    load: async () => (await import('../brands/installBrandRequests.ts')).installBrandRequests,
  },
  { name: 'lessons', load: async () => (await import('../lessons/installLessons.ts')).installLessons },
  { name: 'updates', load: async () => (await import('../updates/installUpdates.ts')).installUpdates },
  { name: 'whatsNew', load: async () => (await import('../updates/installWhatsNew.ts')).installWhatsNew },
  { name: 'notices', load: async () => (await import('../surfaces/notices/installNotices.ts')).installNotices },
  { name: 'presence', load: async () => (await import('../surfaces/presence/installPresence.ts')).installPresence },
];
