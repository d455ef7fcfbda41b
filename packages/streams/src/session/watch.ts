/*
 * Listens to the recording program and turns its events into the states the person is shown and
 * the clips they get. A stream or recording that starts opens a session, kept in `running`. Chat
 * then offers moments to the live cuts while the session lasts. The end of a recording leads to
 * `build`, which looks through its files for more, and an end without a file leads to
 * `endWithoutRecording`. Both take the session out of `running` before they wait for anything, so
 * later events find none and cannot end it twice. The state itself belongs to the caller, and a
 * session opens only while that state is 'waiting'.
 */
import type { StreamState } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Chat, ChatCredentials, ChatOptions } from '../chat/joinChat.ts';
import type { MakeClip, Material } from '../clips/makeClip.ts';
import type { Moment } from '../moments/pickMoments.ts';
import type { ObsClient } from '../obs/obsClient.ts';
import { obsWords } from '../obs/obsWords.ts';
import { cameraFor, readScene } from '../obs/readScene.ts';
import { saveReplay } from '../obs/saveReplay.ts';
import type { OfferedClip } from '../posts/autoPost.ts';
import { builtMessage, streamWords } from '../streamWords.ts';
import type { Helix } from '../twitch/helix.ts';
import type { LookAtRecording } from '../vision/lookAtRecording.ts';
import { type CutResult, cutRecording } from './cutRecording.ts';
import { createLiveCuts, type LiveCuts } from './liveCuts.ts';
import { orderClips } from './orderClips.ts';
import type { RecordingClock } from './recordingClock.ts';
import { hearChat, mostClips, openSession, type StreamSession } from './streamSession.ts';

/** What the person has connected with. */
export interface WatchOptions {
  /**
   * With null, no chat is joined and no viewers' clips are asked for; moments then have to come
   * from the recording itself.
   */
  channel: string | null;
  autoRecord: boolean;
  templates: boolean;
  vision: boolean;
  overlay: string;
}

/**
 * What a watch is given from outside. `status` and `show` are two ends of one state that the
 * caller owns and also changes itself, so the watch reads it back each time and keeps no copy.
 */
export interface WatchParts {
  obs: ObsClient;
  options: WatchOptions;
  /** In it, cuts lie until they are projects. */
  workFolder: string;
  joinChat: (options: Omit<ChatOptions, 'url'>) => Chat;
  chatCredentials: () => Promise<ChatCredentials | null>;
  helix: Pick<Helix, 'clips'>;
  /**
   * Asked anew for each recording file. Undefined means that nobody can look just now, and
   * `noLook` then takes its place.
   */
  look: () => LookAtRecording | undefined;
  makeClip: MakeClip;
  /** Answers what lets the computer sleep again. */
  keepAwake: () => () => void;
  now: () => Epoch;
  /** A stream begins. */
  onSession: () => void;
  onClip: (clip: OfferedClip) => void;
  /** Nothing came of it that the person could look at. */
  onLost: () => void;
  status: () => StreamState;
  show: (status: StreamState) => void;
  signal: AbortSignal;
}

/**
 * One stream in progress. `readChat` keeps hold of this very object and compares it with `running`
 * to learn whether its stream is still the present one. `chat` stays empty until the credentials
 * have been answered, and for good without a channel.
 */
interface Running {
  session: StreamSession;
  live: LiveCuts;
  chat?: Chat;
}

/** A program that quits ends its recording properly. */
const closingMs = 2000;

/** Follows the recording program: one stream at a time, from its beginning to its clips. */
export function createWatch(parts: WatchParts) {
  const { keepAwake, now, obs, options, show, signal, status } = parts;
  // Each watch has a folder of its own, so that `rest` can delete it whole without touching the
  // cuts of another watch.
  const folder = join(parts.workFolder, randomUUID());
  let running: Running | undefined;
  let isOpen = true;
  let awake: (() => void) | undefined;
  /** What was started here ends here too. */
  const started = { recording: false, replay: false };
  // Counts the stream events heard, so that `joinRunning` can tell whether one came in while it
  // waited for an answer.
  let streamEvents = 0;

  // Shows the session as it stands now. Before a recording has begun there is no clock, and
  // `since` is then left out rather than shown as undefined.
  function tellLive() {
    if (!running || signal.aborted) return;
    const { chatState, clips, clock, peaks, replay } = running.session;
    const since = clock && { since: clock.start };
    show({ state: 'live', ...since, moments: peaks.size, built: clips.length, chat: chatState, replay });
  }

  function startSession(clock?: RecordingClock) {
    // The state has to be 'waiting': after 'ready' or 'failed', a new stream is left alone until
    // the caller shows 'waiting' again. A second start during a session does nothing, so stream
    // and recording events may come in either order.
    if (running || !isOpen || status().state !== 'waiting') return;
    // A hold that is still there is kept, so that `rest` has just one to let go.
    awake ??= keepAwake();
    const session = openSession({
      scene: readScene(obs),
      readsChat: options.channel !== null,
      ...(clock && { clock }),
    });
    const live = createLiveCuts({
      ...{ session, now, signal },
      // `isOpen` is read when a replay is saved, not now: once the connection has closed,
      // `saveReplay` is given no client.
      save: async () => saveReplay({ obs: isOpen ? obs : undefined, now, signal }),
      make: async (wish) => make(session, wish, 'live'),
    });
    // This has to come before `tellLive`, which shows nothing without it, and before `readChat`,
    // which compares with it. Chat and replay buffer are not waited for; each tells its state when
    // it is known.
    running = { session, live };
    parts.onSession();
    tellLive();
    void readChat(running);
    startReplay().catch((failure: unknown) => noteError(failure, 'streamClipsReplay'));
  }

  async function readChat(on: Running) {
    const { channel } = options;
    if (channel === null) return;
    // Credentials that fail to load count as none, and the chat is joined with null. The session
    // may have ended during this wait, which is why `running` is compared right after it.
    const credentials = await parts.chatCredentials().catch(() => null);
    if (signal.aborted || running !== on) return;
    const tell = (chatState: StreamSession['chatState']) => {
      // The state is kept even when the session is over, but it is shown only while that session
      // is the present one.
      on.session.chatState = chatState;
      if (running === on) tellLive();
    };
    on.chat = parts.joinChat({
      ...{ channel, credentials },
      onJoined: () => tell('there'),
      onEvent(event) {
        const moments = hearChat(on.session, event, now());
        if (!moments || running !== on) return;
        for (const moment of moments) on.live.offer(moment);
        tellLive();
      },
    });
    // This also follows when `endSession` closes the chat. `running` has been cleared by then, so
    // an ended stream is not shown as live once more.
    void on.chat.closed.then(() => tell('lost'));
  }

  /** It runs only where the recording program's own settings have it on; whether it does is told a moment later. */
  async function startReplay() {
    // Answers true, false or, where the request fails, undefined. Only a plain false leads to an
    // attempt to start the buffer.
    const isActive = async () => {
      const { outputActive } = await obs.request('GetReplayBufferStatus').catch(() => ({ outputActive: undefined }));
      return outputActive;
    };
    let active = await isActive();
    if (active === false) {
      await obs.request('StartReplayBuffer').catch(() => undefined);
      // Looks at most five times, 200 ms apart, so about one second in all. It stops sooner when
      // the answer is no longer false or the connection has closed; an aborted signal makes the
      // wait throw.
      for (let looks = 0; looks < 5 && active === false && isOpen; looks++) {
        await wait(200, undefined, { signal });
        active = await isActive();
      }
      // True only where the buffer was off before and runs now. A buffer that the person had
      // started is therefore not stopped by `streamStopped`.
      started.replay = active === true;
    }
    if (running) running.session.replay = active === true;
    tellLive();
  }

  // Makes one clip, for the live cuts as well as for `build`. Only a live one is given
  // `session.over`, as `liveUntil`. The clip joins `session.clips`, from which both the number
  // shown and the places still free are counted.
  async function make(
    session: StreamSession,
    wish: { material: Material; moment: Moment; peak: number; index: number },
    when: 'live' | 'after',
  ) {
    const { channel, overlay, templates } = options;
    // Needed for each clip, because `rest` deletes the folder after a stream while the watch may
    // go on to the next one.
    await mkdir(folder, { recursive: true });
    const cut = await parts.makeClip({
      ...{ ...wish, channel, overlay, templates, signal },
      camera: cameraFor(await session.scene, wish.material.size),
      out: join(folder, `clip-${wish.index + 1}.mp4`),
      ...(when === 'live' && { liveUntil: session.over }),
      onNamed() {
        // `now` is the state here, not the clock. The new words are shown only if this same clip
        // object is among those of a 'ready' state; in any other state there is no list of clips
        // to show again.
        const now = status();
        if (now.state === 'ready' && now.clips.includes(cut.clip)) show({ ...now });
      },
    });
    // A clip that is finished after the abort is neither counted nor offered for posting.
    signal.throwIfAborted();
    const { clip, decorated, peakOut } = cut;
    const { score } = wish.moment;
    session.clips.push({ clip, score, isLive: when === 'live' });
    parts.onClip({ path: clip.path, title: clip.title, why: clip.why, score, peakOut, decorated });
    tellLive();
  }

  /** The person is no longer live; what was found stays for its clips. */
  function endSession(): Running | undefined {
    // `running` is cleared before the session and chat are ended, so whatever these set off finds
    // no present session. A second call answers undefined.
    const ended = running;
    running = undefined;
    ended?.session.end();
    ended?.chat?.close();
    return ended;
  }

  // Lets the computer sleep again and deletes the cuts. It may be called more than once: the hold
  // is forgotten after its release, and `force` accepts a folder that is not there.
  async function rest() {
    awake?.();
    awake = undefined;
    await rm(folder, { recursive: true, force: true });
  }

  /** `isCut`: the recording program has gone, and may still be writing the file's end. */
  async function build(file: string, { isCut = false } = {}) {
    const ended = endSession();
    const clock = ended?.session.clock;
    // The file's seconds can only be placed in time with a clock. Callers hold to this: a file's
    // path is set on a session only once its clock is there.
    if (!ended || !clock) return;
    const { live, session } = ended;
    const stoppedAt = now();
    show({ state: 'building', done: 0, of: 0 });
    try {
      if (isCut) await wait(closingMs, undefined, { signal });
      // Live cuts that are still being made have to be in `session.clips` first, since the free
      // places below are counted from it.
      await live.settled();
      signal.throwIfAborted();
      const { channel } = options;
      // Asks for the whole stream: from the start of its first file, which is the present one if
      // there was no other, until the stop.
      const viewerClips = channel
        ? await parts.helix.clips(channel, (session.earlier[0] ?? { clock }).clock.start, stoppedAt)
        : [];
      signal.throwIfAborted();
      const recordings = [...session.earlier, { file, clock, chat: session.chat }];
      const results: CutResult[] = [];
      // The files are cut one after the other, because `make` adds to `session.clips` and each
      // file's share is counted from what is left. With 7 places free and 3 files, the first may
      // have 3; if it uses them, the second may have 2 of the remaining 4, and the last 2. Places
      // that a file leaves unused pass on to the later ones.
      for (const [at, recording] of recordings.entries())
        results.push(
          await cutRecording({
            ...{ live, viewerClips, signal },
            session: { ...session, ...recording },
            file: recording.file,
            most: Math.ceil((mostClips - session.clips.length) / (recordings.length - at)),
            look: options.vision ? (parts.look() ?? noLook) : undefined,
            make: async (wish) => make(session, wish, 'after'),
            onProgress: (done, of) => show({ state: 'building', done, of }),
          }),
        );
      // Where there are several, their seconds are not those of one another.
      if (!session.clips.length && results.some(({ failed }) => failed)) throw new Error('no moment could be cut');
      const clips = orderClips(session.clips, results.length === 1 ? results[0]!.seen : []);
      const built = builtMessage(results, clips.length);
      const message = isCut ? `${streamWords.closedEarly} ${built}` : built;
      const looks = results.map((one) => one.vision);
      // One file that was looked at is enough for 'on'. Otherwise the first file that has anything
      // to say about it decides, and with none the field is left out.
      const vision = looks.includes('on') ? 'on' : looks.find(Boolean);
      show({ state: 'ready', clips, message, ...(vision && { vision }) });
      const minutes = Math.round(results.reduce((sum, { seconds }) => sum + seconds, 0) / 60);
      track('desktop_stream_clips_built', { clips: clips.length, minutes, viewerClips: viewerClips.length });
    } catch (failure) {
      // After an abort the state belongs to whatever came next, so nothing is shown. The `finally`
      // below still tidies up.
      if (signal.aborted) return;
      noteError(failure, 'streamClipsBuild');
      // When the program has gone, clips that were already made are still worth showing, even
      // though the rest of the file could not be used.
      if (isCut && session.clips.length) {
        const clips = orderClips(session.clips, []);
        return show({ state: 'ready', clips, message: streamWords.closedEarly });
      }
      parts.onLost();
      show({ state: 'failed', message: isCut ? obsWords.closedLive : streamWords.buildFailed });
    } finally {
      await rest();
    }
  }

  /** There is nothing to look for more clips in. `why`: what the person is told without any, and with some. */
  async function endWithoutRecording(why: { none: string; some: string }) {
    const ended = endSession();
    if (!ended) return;
    // A live cut may still be on its way, and it decides whether there is anything to show.
    await ended.live.settled();
    await rest();
    // The watch may have taken up another stream during the waits above, and its state must not be
    // overwritten by the old one's end.
    if (signal.aborted || running) return;
    const clips = orderClips(ended.session.clips, []);
    if (clips.length) return show({ state: 'ready', clips, message: why.some });
    parts.onLost();
    show({ state: 'failed', message: why.none });
  }

  async function streamStarted() {
    // A stream may also start while a recording is already followed. The state is 'live' then, but
    // the recording check below is still wanted.
    if (status().state !== 'waiting' && !running) return;
    if (options.autoRecord) {
      const { outputActive } = await obs.request('GetRecordStatus');
      // Only a recording that is started here sets `started.recording`, so the person's own
      // recording is not stopped when the stream ends.
      if (outputActive !== true) {
        // Where it cannot, as with a full disk, the person is told that nothing is recorded.
        await obs.request('StartRecord').then(
          () => (started.recording = true),
          (failure: unknown) => noteError(failure, 'streamClipsStreamStart'),
        );
      }
    }
    // If the recording's own event came first, there is a session with a clock and this does
    // nothing. Otherwise the session begins without a clock, and the event adds it.
    if (!signal.aborted) startSession();
  }

  async function streamStopped() {
    if (started.replay) await obs.request('StopReplayBuffer').catch(() => undefined);
    started.replay = false;
    // Stopping the recording brings its own event, and that one starts `build`. A recording that
    // the person started goes on, and its session with it. Only a session without any recording
    // ends right here.
    if (started.recording) {
      started.recording = false;
      await obs.request('StopRecord');
    } else if (running && !running.session.clock)
      await endWithoutRecording({ none: streamWords.nothingRecorded, some: streamWords.replayOnly });
  }

  const noted = (work: Promise<unknown>, place: string) =>
    void work.catch((failure: unknown) => {
      if (!signal.aborted) noteError(failure, place);
    });

  obs.on('StreamStateChanged', ({ outputState }) => {
    // Counted for each change, whatever the state, because `joinRunning` only needs to know that
    // something newer was heard.
    streamEvents += 1;
    if (outputState === 'OBS_WEBSOCKET_OUTPUT_STARTED') noted(streamStarted(), 'streamClipsStreamStart');
    if (outputState === 'OBS_WEBSOCKET_OUTPUT_STOPPED') noted(streamStopped(), 'streamClipsStreamStop');
  });
  obs.on('RecordStateChanged', ({ outputPath, outputState }) => {
    const clock = running?.session.clock;
    // The latest pause, which is still open as long as it has no `to`.
    const last = clock?.pauses.at(-1);
    if (outputState === 'OBS_WEBSOCKET_OUTPUT_STARTED') {
      const begun: RecordingClock = { start: now(), pauses: [] };
      if (running) running.session.clock = begun;
      else startSession(begun);
      // The session may be missing even now, as `startSession` refuses in any state but 'waiting'.
      if (running && typeof outputPath === 'string') running.session.file = outputPath;
      tellLive();
    } else if (outputState === 'OBS_WEBSOCKET_OUTPUT_PAUSED') clock?.pauses.push({ from: now() });
    else if (outputState === 'OBS_WEBSOCKET_OUTPUT_RESUMED' && last) last.to ??= now();
    else if (outputState === 'OBS_WEBSOCKET_OUTPUT_STOPPED' && running) {
      started.recording = false;
      // A recording that is stopped while paused would keep an open pause. An end that is already
      // set stays as it is.
      if (last) last.to ??= now();
      if (typeof outputPath === 'string' && outputPath && clock) noted(build(outputPath), 'streamClipsBuild');
      else
        noted(endWithoutRecording({ none: streamWords.nothingRecorded, some: streamWords.replayOnly }), 'streamClips');
    }
  });
  // A long recording can go on in another file, whose clock begins anew.
  obs.on('RecordFileChanged', ({ newOutputPath }) => {
    const { clock, chat, file } = running?.session ?? {};
    if (!running || !clock || !chat) return;
    if (file) running.session.earlier.push({ file, clock, chat });
    const next = { clock: { start: now(), pauses: [] }, chat: [], countedBin: -1 };
    // Changes the session in place, because the live cuts and the chat hold the same object. The
    // chat list is a new one, so the list kept in `earlier` gets no messages of the next file.
    Object.assign(running.session, next, { file: String(newOutputPath) });
  });
  // Streams begin with a scene that only says so. The first camera that is shown counts.
  obs.on('CurrentProgramSceneChanged', ({ sceneName }) => {
    const session = running?.session;
    // Each reading waits for the one before, so scenes are judged in the order they were shown.
    // Once one with a camera was seen, later changes no longer matter.
    if (session) session.scene = session.scene.then((seen) => (seen?.camera ? seen : readScene(obs, sceneName)));
  });
  obs.on('ReplayBufferStateChanged', ({ outputActive }) => {
    if (!running) return;
    running.session.replay = outputActive === true;
    tellLive();
  });
  void obs.closed.then(async () => {
    // Set before anything else, since the replay loop, the saving of replays and `startSession`
    // all go by it. States such as 'building' and 'ready' have no session and are left as they
    // are.
    isOpen = false;
    if (signal.aborted) return;
    const file = running?.session.file;
    if (file) await build(file, { isCut: true });
    else if (running) await endWithoutRecording({ none: obsWords.closedLive, some: streamWords.closedEarly });
    else if (status().state === 'waiting') show({ state: 'failed', message: obsWords.closed });
  });

  return {
    isOpen: () => isOpen,
    async joinRunning(): Promise<void> {
      const { outputActive, outputDuration, outputPaused } = await obs.request('GetRecordStatus');
      if (signal.aborted) return;
      if (outputActive === true) {
        // One reading of the time serves both the start and an open pause. At 100,000 ms with
        // 20,000 ms recorded, the start is 80,000. A length that is no number counts as 0, so the
        // recording then seems to begin now.
        const at = now();
        // Its length leaves out what was paused so far: as if it had begun later.
        const start = at - (Number(outputDuration) || 0);
        return startSession({ start, pauses: outputPaused === true ? [{ from: at }] : [] });
      }
      // If a stream event arrives while the question is out, its handler has already acted on
      // newer knowledge, and the answer is dropped.
      const heard = streamEvents;
      const stream = await obs.request('GetStreamStatus');
      if (signal.aborted || streamEvents !== heard || stream.outputActive !== true) return;
      noted(streamStarted(), 'streamClipsStreamStart');
    },
    close() {
      // The session ends before the connection does, so that the handler for a closed connection
      // finds nothing to build from.
      endSession();
      noted(rest(), 'streamClips');
      obs.close();
    },
  };
}

export type Watch = ReturnType<typeof createWatch>;

/** The person wished for it, and nobody can do it just now. */
const noLook: LookAtRecording = { score: async () => undefined, centre: async (moments) => moments };
