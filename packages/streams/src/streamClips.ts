import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StreamClipsStatus, StreamConnect, StreamState } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { overlayChoiceOf } from '@vantora/studio-contracts/streams/overlays.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { channelName } from './chat/channelName.ts';
import { type ConnectObs, type ObsClient, ObsSilent } from './obs/obsClient.ts';
import { createWatch, type Watch, type WatchOptions, type WatchParts } from './session/watch.ts';
import { type AutoPostParts, createPosting, type Posting } from './posts/autoPost.ts';
import type { StreamSettingsStore } from './streamSettings.ts';
import { streamWords } from './streamWords.ts';

type Given = 'obs' | 'options' | 'signal' | 'show' | 'status' | 'onSession' | 'onClip' | 'onLost';

interface StreamClipsParts extends Omit<WatchParts, Given> {
  settings: StreamSettingsStore;
  flagOn: () => Promise<boolean>;
  connectObs: ConnectObs;
  onStatus: (status: StreamClipsStatus) => void;
  /** Posts the best clips; nothing where that cannot be. */
  posting: () => AutoPostParts | undefined;
}

/** Follows one stream after the other. Each connect, and each end, calls off whatever went on before. */
export function createStreamClips({ connectObs, flagOn, onStatus, posting, settings, ...parts }: StreamClipsParts) {
  let status: StreamState = { state: 'off' };
  let posts: Posting | undefined;
  let wantsPosts = false;
  let current = new AbortController();
  let options: WatchOptions | undefined;
  let watch: Watch | undefined;

  function reset(): AbortSignal {
    current.abort();
    current = new AbortController();
    watch?.close();
    watch = undefined;
    posts?.close();
    posts = undefined;
    return current.signal;
  }

  const told = (): StreamClipsStatus => {
    if (!wantsPosts || status.state === 'off') return status;
    return { ...status, ...(posts?.told() ?? { autoPost: posting() ? 'off' : 'unavailable' }) };
  };

  /** A post that is on its way, or held back for a while, would not go out while the computer sleeps. */
  const isPosting = () => posts?.told().posts.some(({ state }) => state === 'pending' || state === 'posting') ?? false;
  let awake: (() => void) | undefined;
  function tellPosts() {
    if (isPosting()) awake ??= parts.keepAwake();
    else {
      awake?.();
      awake = undefined;
    }
    onStatus(told());
  }

  /** Posts of the stream before are over then; those that were ordered go on. */
  function startPosting(channel: string | null) {
    posts?.close();
    const front = wantsPosts ? posting() : undefined;
    posts = front && createPosting(front, { channel }, tellPosts);
  }

  function show(next: StreamState): StreamClipsStatus {
    status = next;
    onStatus(told());
    return told();
  }

  /** Answers when the recording program has let us in, or has not. */
  async function open(wish: WatchOptions, password: string | undefined, signal: AbortSignal): Promise<void> {
    let obs: ObsClient;
    try {
      obs = await connectObs({ password });
    } catch (failure) {
      if (!signal.aborted) show({ state: 'failed', message: (failure as Error).message });
      return;
    }
    if (signal.aborted) return obs.close();
    watch = createWatch({
      ...{ ...parts, obs, options: wish, signal, status: () => status, show },
      onSession: () => startPosting(wish.channel),
      onClip: (clip) => posts?.offer(clip),
      onLost: () => posts?.close(),
    });
    show({ state: 'waiting', channel: wish.channel });
    track('desktop_stream_clips_connected');
    await begin(watch, signal);
  }

  /** A stream or a recording may run already. */
  async function begin(on: Watch, signal: AbortSignal): Promise<void> {
    const before = status;
    try {
      await on.joinRunning();
    } catch (failure) {
      if (signal.aborted) return;
      noteError(failure, 'streamClipsRecordStatus');
      if (failure instanceof ObsSilent && status === before) show({ state: 'failed', message: failure.message });
    }
  }

  return {
    status: told,

    async connect({ autoPost, channel: typed, password, ...rest }: StreamConnect): Promise<StreamClipsStatus> {
      const before = current.signal;
      const isOn = await flagOn();
      if (before.aborted) return told();
      if (!isOn) throw new Refusal(streamWords.off);
      const signal = reset();
      const channel = typed.trim() ? channelName(typed) : null;
      if (channel === undefined) return show({ state: 'failed', message: streamWords.noChannel });
      const { autoRecord, templates, vision } = rest;
      wantsPosts = autoPost;
      options = { channel, autoRecord, templates, vision, overlay: overlayChoiceOf(rest.overlay) };
      await settings.save({ ...options, autoPost }, password).catch((failure: unknown) => {
        if (!signal.aborted) show({ state: 'off' }); // what went on before has ended
        throw failure;
      });
      const used = password ?? (await settings.password()) ?? undefined;
      if (signal.aborted) return told();
      show({ state: 'connecting' });
      await open(options, used, signal);
      return told();
    },

    disconnect(): StreamClipsStatus {
      reset();
      return show({ state: 'off' });
    },

    /** After a stream is done with, whatever came of it. Its clips still get their words, and its posts still go out. */
    async watchNext(): Promise<StreamClipsStatus> {
      if (!options || (status.state !== 'ready' && status.state !== 'failed')) return told();
      const { signal } = current;
      if (watch?.isOpen()) {
        show({ state: 'waiting', channel: options.channel });
        await begin(watch, signal);
        return told();
      }
      show({ state: 'connecting' });
      const password = (await settings.password()) ?? undefined;
      if (!signal.aborted) await open(options, password, signal);
      return told();
    },

    posts: () => posts,

    /** A clip's project lies elsewhere now, or is gone. */
    moved(from: Folder, at: Folder | undefined): void {
      if (status.state !== 'ready' || !status.clips.some(({ path }) => path === from)) return;
      for (const clip of status.clips) if (clip.path === from && at !== undefined) clip.path = at;
      show({ ...status, clips: status.clips.filter(({ path }) => path !== from) });
    },

    isPosting,
    /** Stopping now would lose something. */
    isBusy: () => status.state === 'live' || status.state === 'building',
  };
}
