/*
 * Wires the watching of a live stream for clips into the app: settings, the Twitch sign-in, the
 * making and posting of clips, and the handlers through which pages reach them. Changes of status
 * go out as events, and calls from pages come in through the handlers. Quitting, moving a project
 * and cleaning up are tied in at the end, once the clips they act on exist.
 */
import { keychainFor } from '@vantora/account/secrets/keychain.ts';
import { joinChat } from '@vantora/streams/chat/joinChat.ts';
import { createClipMaker } from '@vantora/streams/clips/makeClip.ts';
import { connectObs } from '@vantora/streams/obs/obsClient.ts';
import { createSecretFile } from '@vantora/account/secrets/secretFile.ts';
import { createStreamClips } from '@vantora/streams/streamClips.ts';
import { createStreamSettings } from '@vantora/streams/streamSettings.ts';
import { createCodeTeller } from '@vantora/streams/twitch/codeTeller.ts';
import { createHelix } from '@vantora/streams/twitch/helix.ts';
import { createTwitchSignIn } from '@vantora/streams/twitch/twitchSignIn.ts';
import { twitchSite } from '@vantora/streams/twitch/twitchSite.ts';
import { createLook } from '@vantora/streams/vision/lookAtRecording.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { clipProjectsOf } from './clipProjects.ts';
import { createQuestionGuard, isOwnPage } from './questionGuard.ts';
import { buildStreamHandlers } from './streamHandlers.ts';
import { streamPostingOf } from './streamPosting.ts';
import { askAboutStream } from './streamVision.ts';

/** Clips of live streams. */
export function installStreams(host: Host): void {
  const { cleanup, emit, handlers, joints, openExternal, paths, quit, shell } = host;
  const env = process.env;
  const folder = join(paths.data, 'streams');
  const workFolder = join(folder, 'work');
  rmSync(workFolder, { recursive: true, force: true }); // what a crash has left
  mkdirSync(folder, { recursive: true });
  const keychain = keychainFor({ folder: paths.data, packaged: paths.packaged, env });
  const site = twitchSite(env, paths.packaged);
  const isOn = async () => flagOn('desktop-stream-clips');
  const canSee = () => joints.ask('account') !== undefined;

  const settings = createStreamSettings(folder, createSecretFile(join(folder, 'obs.bin'), keychain));
  const twitch = createTwitchSignIn({
    site,
    secrets: createSecretFile(join(folder, 'twitch.bin'), keychain),
    open: openExternal,
    // teller is declared further down, so onChange must not run while createTwitchSignIn is still
    // at work.
    onChange(view) {
      teller.seen(view, true); // a code that no longer holds is not shown any more
      emit('streamClips:twitchStatusChanged', null);
    },
  });
  const teller = createCodeTeller(async ({ userCode, verificationUri }, signal) => {
    const window = await host.mainWindow.show();
    // False tells that the code was not shown: there is no window, or the sign-in was given up
    // while the window came up.
    if (!window || signal.aborted) return false;
    const message = `Enter this code on Twitch: ${userCode}`;
    // Only the host of the address is named, without its path or query.
    const detail = `The page is ${new URL(verificationUri).host}. Only do so if you just wanted to sign in yourself.`;
    await inDialog(() => shell.dialogs.message({ kind: 'info', message, detail, window, signal }));
    return true;
  });
  // A packaged app ignores the variable. Undefined leaves url out of the options below altogether,
  // so whatever the caller passed stands.
  const obsAddress = paths.packaged ? undefined : env.VANTORA_OBS_ADDRESS;
  const look = createLook({ ask: askAboutStream(host, folder), folder });
  // The guard goes to posting, the rest to the clip maker. Both must work with this one guard,
  // because it is told of each clip made and of the app's own writes, and posting takes its
  // refusals from it.
  const { guard, ...projects } = clipProjectsOf(host);
  const posting = streamPostingOf(host, { guard, settings, flagOn: isOn });
  const clips = createStreamClips({
    settings,
    workFolder,
    flagOn: isOn,
    connectObs: async (options) => connectObs({ ...options, ...(obsAddress && { url: obsAddress }) }),
    joinChat: (options) => joinChat({ ...options, url: site.chat }),
    chatCredentials: twitch.chatCredentials,
    helix: createHelix({ site, accessToken: twitch.accessToken }),
    // look and posting are functions, so an account that comes or goes counts from the next call
    // on, without building the clips anew.
    look: () => (canSee() ? look : undefined),
    makeClip: createClipMaker(projects),
    posting: () => (joints.ask('account') ? posting.parts : undefined),
    keepAwake: () => shell.desktop.keepAwake('Clips are cut from your stream'),
    now: Date.now,
    onStatus: (status) => emit('streamClips:statusChanged', status),
  });

  handlers.add(
    buildStreamHandlers({
      ...{ clips, settings, twitch, canSee },
      canPost: posting.canPost,
      ask: createQuestionGuard(host),
      flagOn: isOn,
      // Whether the asking page is the person's own goes along, as the view handed back may depend
      // on it.
      seen: (view, event) => teller.seen(view, isOwnPage(host, event)),
    }),
  );
  // Watching and posting hold the quit separately, each with its own condition and question.
  quit.hold({
    name: 'stream clips',
    holds: clips.isBusy,
    question: 'Your stream is being watched for clips. Quit and stop that?',
    keep: 'Keep watching',
  });
  quit.hold({
    name: 'stream posts',
    holds: clips.isPosting,
    question: 'Clips of your stream are about to be posted. Quit and keep them back?',
    keep: 'Keep posting',
  });
  // The outer function gets the old place, the inner one the new. Clips are told only when the
  // inner one is called.
  joints.hear('projectMove', async (from) => (at) => clips.moved(from, at));
  // The connection and the sign-in outlive this function, so they are ended when the app cleans
  // up.
  cleanup.add(() => {
    clips.disconnect();
    twitch.stop();
  });
}
