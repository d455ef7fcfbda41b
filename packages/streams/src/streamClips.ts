import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StreamClipsStatus, StreamConnect } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { overlayChoiceOf } from '@vantora/studio-contracts/streams/overlays.data.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { channelName } from './chat/channelName.ts';
import { type ConnectObs, type ObsClient, ObsSilent } from './obs/obsClient.ts';
import { createWatch, type Watch, type WatchOptions, type WatchParts } from './session/watch.ts';
import type { StreamSettingsStore } from './streamSettings.ts';
import { streamWords } from './streamWords.ts';

interface StreamClipsParts extends Omit<WatchParts, 'obs' | 'options' | 'signal' | 'show' | 'status'> {
  settings: StreamSettingsStore;
  flagOn: () => Promise<boolean>;
  connectObs: ConnectObs;
  onStatus: (status: StreamClipsStatus) => void;
}

/** Follows one stream after the other. Each connect, and each end, calls off whatever went on before. */
export function createStreamClips({ connectObs, flagOn, onStatus, settings, ...parts }: StreamClipsParts) {
  let status: StreamClipsStatus = { state: 'off' };
  let current = new AbortController();
  let options: WatchOptions | undefined;
  let watch: Watch | undefined;

  function reset(): AbortSignal {
    current.abort();
    current = new AbortController();
    watch?.close();
    watch = undefined;
    return current.signal;
  }

  function show(next: StreamClipsStatus): StreamClipsStatus {
    status = next;
    onStatus(status);
    return status;
  }

  /** Answers when the recording program has let us in, or has not. */
  async function open(wish: WatchOptions, password: string | undefined, signal: AbortSignal): Promise<void> {
    show({ state: 'connecting' });
    let obs: ObsClient;
    try {
      obs = await connectObs({ password });
    } catch (failure) {
      if (!signal.aborted) show({ state: 'failed', message: (failure as Error).message });
      return;
    }
    if (signal.aborted) return obs.close();
    watch = createWatch({ ...parts, obs, options: wish, signal, status: () => status, show });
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
    status: () => status,

    async connect({ autoPost, channel: typed, password, ...rest }: StreamConnect): Promise<StreamClipsStatus> {
      const before = current.signal;
      const isOn = await flagOn();
      if (before.aborted) return status;
      if (!isOn) throw new Refusal(streamWords.off);
      const signal = reset();
      const channel = typed.trim() ? channelName(typed) : null;
      if (channel === undefined) return show({ state: 'failed', message: streamWords.noChannel });
      const { autoRecord, templates, vision } = rest;
      options = { channel, autoRecord, templates, vision, overlay: overlayChoiceOf(rest.overlay) };
      await settings.save({ ...options, autoPost }, password);
      const used = password ?? (await settings.password()) ?? undefined;
      if (!signal.aborted) await open(options, used, signal);
      return status;
    },

    disconnect(): StreamClipsStatus {
      reset();
      return show({ state: 'off' });
    },

    /** After a stream is done with, whatever came of it. */
    async watchNext(): Promise<StreamClipsStatus> {
      if (!options || (status.state !== 'ready' && status.state !== 'failed')) return status;
      if (watch?.isOpen()) {
        const { signal } = current;
        show({ state: 'waiting', channel: options.channel });
        await begin(watch, signal);
        return status;
      }
      const signal = reset();
      const password = (await settings.password()) ?? undefined;
      if (!signal.aborted) await open(options, password, signal);
      return status;
    },

    /** Stopping now would lose something. */
    isBusy: () => status.state === 'live' || status.state === 'building',
  };
}
