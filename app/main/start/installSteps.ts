import type { InstallStep } from '../host.ts';
import { installAgents } from '../agents/installAgents.ts';
import { installPosters } from '../projects/installPosters.ts';
import { installProjects } from '../projects/installProjects.ts';
import { installMedia } from '../media/installMedia.ts';
import { installRender } from '../exports/installRender.ts';
import { installComments } from '../comments/installComments.ts';
import { installFonts } from '../fonts/installFonts.ts';
import { installHistory } from '../history/installHistory.ts';
import { installRuns } from '../runs/installRuns.ts';
import { installStudio } from '../studio/installStudio.ts';
import { installTools } from '../tools/installTools.ts';
import { installNotices } from '../surfaces/notices/installNotices.ts';
import { installUsage } from '../usage/installUsage.ts';
import { installFlags } from '../flags/installFlags.ts';
import { installWords } from '../words/installWords.ts';
import { installLaunch } from './installLaunch.ts';

/**
 * Every concern of the main process, one import and one line each, in the order below; a concern whose code comes
 * later adds its two lines where it stands here. Installing binds handlers, slots and steps of the quit. It starts
 * nothing that the first window would wait for: `host.mainWindow.opened` is the time for that.
 *
 * diagnostics, usage, flags, updater            what others report to
 * account                                       who is signed in decides which folders count
 * projects, watching, history, server           the projects and their files
 * media, transcripts, fonts, images             what projects are made of
 * agents, runs, tools, requests                 who works on them
 * render, posters, captures                     what comes out
 * sync, share, review, publish                  where it goes
 * brandKits, catalog, inspirations, recipes     what new films begin with
 * podcast, streams, avatars, voices             special ways to make them
 * lessons, guide, onboarding, whatsNew          help
 * notices, tray, launch                         surfaces that show all of this
 */
export const installSteps: InstallStep[] = [
  { name: 'usage', install: installUsage },
  { name: 'flags', install: installFlags },
  { name: 'projects', install: installProjects },
  { name: 'history', install: installHistory },
  { name: 'studio', install: installStudio },
  { name: 'fonts', install: installFonts },
  { name: 'media', install: installMedia },
  { name: 'words', install: installWords },
  { name: 'agents', install: installAgents },
  { name: 'runs', install: installRuns },
  { name: 'comments', install: installComments },
  { name: 'tools', install: installTools },
  { name: 'render', install: installRender },
  { name: 'posters', install: installPosters },
  { name: 'notices', install: installNotices },
  { name: 'launch', install: installLaunch },
];
