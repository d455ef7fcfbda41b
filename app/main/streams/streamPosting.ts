/*
 * Gives automatic posting what it needs from the app: an export of the clip, a test for music, a
 * notice and questions to the person, with the publishing passed on from createAutoPublish. The
 * posting code calls these parts when it needs them; setting them up asks nothing and exports
 * nothing.
 */
import { usualOrder } from '@vantora/exports/renderOrders.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { createClipGuard } from '@vantora/streams/clips/clipGuard.ts';
import type { AutoPostParts } from '@vantora/streams/posts/autoPost.ts';
import type { StreamSettingsStore } from '@vantora/streams/streamSettings.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { askSoundThread } from '@vantora/studio-server/media/soundThread.ts';
import { basename } from 'node:path';
import { rendersOf } from '../exports/renderService.ts';
import type { Host } from '../host.ts';
import { createAutoPublish } from '../publish/autoPublish.ts';
import { askInWindow } from '../shell/askInWindow.ts';

const exportMs = 20 * 60_000;

interface PostingParts {
  settings: StreamSettingsStore;
  guard: ReturnType<typeof createClipGuard>;
  flagOn: () => Promise<boolean>;
}

/** How clips get to the person's YouTube channel. */
export function streamPostingOf(host: Host, { flagOn, guard, settings }: PostingParts) {
  /** No page has asked: the question comes up on the app's window. */
  const ask = async (question: Parameters<typeof askInWindow>[2]) => {
    // The main window is brought up to carry the question. Where none can be had, a sender of kind
    // tab goes in its place.
    const window = host.shell.can('windows') ? await host.mainWindow.show() : undefined;
    const sender = window ? { kind: 'window' as const, windowId: window.id } : { kind: 'tab' as const, sessionId: '' };
    return askInWindow(host, { sender }, question);
  };
  const publishing = createAutoPublish(host, {
    refusal: guard.refusal,
    // Where no window can ask, nobody has said yes.
    ask: async (title) =>
      host.shell.can('windows') &&
      ask({
        message: `Post “${title}” to YouTube?`,
        detail: 'A project of somebody else was opened since this clip was made. Post it only if it is your clip.',
        yes: 'Post',
      }),
  });

  /** Like any other export, in its place in the line. */
  async function render(project: Folder, signal: AbortSignal): Promise<string> {
    const service = rendersOf(host);
    const { renders } = service;
    const order = await usualOrder(
      service,
      { id: projectIdOf(project), dir: project, name: basename(project) },
      'stream_clips',
    );
    // The caller's signal or 20 minutes, whichever comes first. The check must come before the
    // start, because a signal that is already aborted fires no event: the export would begin and
    // nothing would cancel it.
    const stop = AbortSignal.any([signal, timeLimit(exportMs)]);
    stop.throwIfAborted();
    const id = renders.start(order);
    const cancel = () => renders.cancel(id, 'app');
    stop.addEventListener('abort', cancel, { once: true });
    try {
      // Each change wakes the loop, and the status is read again, as a change need not be the end.
      // Nothing is awaited between reading and watching, so no change slips in between.
      while (renders.stateOf(id)?.status === 'rendering')
        await new Promise<void>((changed) => {
          // The watch ends itself at the first change, or each turn of the loop would leave one
          // behind.
          const end = renders.watch(id, () => {
            end();
            changed();
          });
        });
    } finally {
      // The signals may still abort after the export has ended, and that must not cancel it any
      // more.
      stop.removeEventListener('abort', cancel);
    }
    // A cancelled export leaves the loop too. This throws the reason for the stop before the more
    // general error below can.
    stop.throwIfAborted();
    // An export with no record gives an empty object, and so the error that says 'without a
    // status'. Being complete without a path is an error as well.
    const { path, status } = renders.endOf(id) ?? {};
    if (status !== 'complete' || !path) throw new Error(`The clip's export ended ${status ?? 'without a status'}.`);
    return path;
  }

  const parts: AutoPostParts = {
    ...{ render, flagOn, approvals: settings.approvals, now: Date.now },
    ...{ channel: publishing.channel, mint: publishing.mint, revoke: publishing.revoke, allow: publishing.allow },
    ...{ exportKey: publishing.exportKey, publish: publishing.publish, cancel: publishing.cancel },
    confirm: (channel) =>
      ask({
        message: `Post this stream’s best clips to “${channel}”?`,
        detail:
          'Up to five clips go to your YouTube channel as public videos that are “not made for kids”.\n\nYou look at the first three before they go out. After that, each waits for 10 minutes in which you can stop it.',
        yes: 'Post clips',
      }),
    async musicScores(file, signal) {
      const { audio, seconds } = await probe(file, signal);
      // No sound or no known length scores a single 0 without asking the sound thread. Otherwise a
      // beat scores 1 and its absence 0.
      if (!audio || !seconds) return [0];
      return [(await askSoundThread<boolean>({ kind: 'beat', file, seconds }, { signal })) ? 1 : 0];
    },
    // If nothing answers for 'notifyPerson', the notice is dropped without an error.
    notify: (notice) => host.joints.ask('notifyPerson')?.(notice, 'stream_post'),
  };
  return { parts, canPost: publishing.isOn };
}
