/*
 * Puts a page to one moment of its film and keeps it there, playing or standing. `refresh` reads
 * the page again when it is stale, `draw` applies a time to timelines, media and stage, and
 * `stand` adds the waiting for whatever arrives later. The parts share one `state` and the
 * variables `duration` and `stale`. Commands from the host, the playing loop and the heartbeat all
 * end in `draw`. `begin` must run once the page has been read; it makes the first picture, waits
 * for files and then resolves `whenReady`.
 */
import { PREVIEW_PROTOCOL, type PreviewCommand } from '@vantora/studio-contracts/preview/messages.ts';
import { PAGE_DEVICE_SCALE_GLOBAL, PAGE_MOTION_BLUR_OFF_GLOBAL } from '../marks.ts';
import { createAnimations } from './animations.ts';
import { createPost, hearCommands } from './bridge.ts';
import { createCommands } from './commands.ts';
import { createDiagnostics } from './diagnostics.ts';
import type { FilmClock } from './filmClock.ts';
import { filmSeconds } from './filmSeconds.ts';
import { filmSize } from './filmSize.ts';
import { createGrading } from './looks/grading.ts';
import { createLentFrames } from './lentFrames.ts';
import { createLighterCopies } from './lighterCopies.ts';
import { createLottie } from './lottie.ts';
import { createMotionBlur } from './looks/motionBlur.ts';
import { createMedia } from './media.ts';
import { holdBack } from './mediaLoading.ts';
import { quantizeSeekTime } from './mediaElementTime.ts';
import { createOwnMotion } from './ownMotion.ts';
import { watchPage } from './pageWatch.ts';
import { ASSETS_MS, assetsSettled, isCapture as isCapturePage } from './readiness.ts';
import { painted } from './painted.ts';
import { createPlaying } from './playing.ts';
import { createPreviewCopies } from './previewCopies.ts';
import { motionBlurFacts, previewFacts } from './previewFacts.ts';
import { createRuntimeData } from './runtimeData.ts';
import { createSoundGraph, makeReadable, playUnread } from './soundGraph.ts';
import { createStage } from './stage.ts';
import { createRuntimeState } from './state.ts';
import { createTimelines, type TimelineRegistry } from './timelines.ts';
import { realTime } from './realTime.ts';

/** A hand that has stopped this long rests. */
const REST_MS = 150;
/**
 * While the film stands, the beat is what finds timelines that were registered late; each playing
 * frame looks for itself.
 */
const HEARTBEAT_MS = { usual: 250, slow: 1_000 };

export interface CompositionPage extends Window {
  __timelines?: TimelineRegistry;
  /** It takes commands; and its first picture is whole, files included. */
  __playerReady?: boolean;
  /**
   * Set at the end of `begin`, also when the time for the files ran out.
   */
  __renderReady?: boolean;
  /** Set by captures that are taken larger than the film. */
  [PAGE_DEVICE_SCALE_GLOBAL]?: number;
  [PAGE_MOTION_BLUR_OFF_GLOBAL]?: boolean;
}

interface Parts {
  clock: FilmClock;
  loads: { settled: (longestMs: number) => Promise<void> };
}

/**
 * The parts are handed functions such as `() => duration` because many of these names are declared
 * further down. Reading one of them before its line has run throws a ReferenceError, so no part
 * may call them while it is being created.
 */
export function createRuntime(page: CompositionPage, { clock: filmClock, loads }: Parts) {
  const { document } = page;
  const state = createRuntimeState();
  const post = createPost(page);
  post('arrived', {});
  const stage = createStage(document);
  const copies = createPreviewCopies(page, post);
  const diagnostics = createDiagnostics(page, post, (element) => playUnread(element) || copies.rescue(element));
  const animations = createAnimations(document, stage.clipStartOf);
  const runtimeData = createRuntimeData(page, post);
  const sound = createSoundGraph(state);
  const scale = () => (isCapture() ? (page[PAGE_DEVICE_SCALE_GLOBAL] ?? 1) : state.displayScale * state.previewQuality);
  const lighter = createLighterCopies({
    page,
    isCopied: copies.has,
    scale: () => state.displayScale,
    time: () => state.currentTime,
    // The redraw comes first, so that the clips are read anew and the wait is for the media that
    // the present frame needs.
    settle: () => {
      redraw();
      return media.settled(still());
    },
  });
  const lent = createLentFrames(post);
  const media = createMedia({
    state,
    sound,
    sought(element, milliseconds) {
      if (!isCapture()) for (const helper of [lighter, lent]) helper.noteSeek(element, milliseconds);
    },
    // A playing film is not drawn here, as its next frame does that.
    entered() {
      if (!state.isPlaying) draw(still());
    },
    // Told once: while the flag is set, further refusals stay silent.
    autoplayRefused() {
      if (state.mediaAutoplayBlockedPosted) return;
      state.mediaAutoplayBlockedPosted = true;
      post('autoplay-blocked', {});
    },
  });
  const grading = createGrading({
    page: document,
    isOn: stage.isOn,
    scale,
    tell: diagnostics.tell,
    redraw: () => redraw(),
  });
  // Makes the registry if no script of the film has done so, so callers need not check for one.
  const registry = () => (page.__timelines ??= {});
  const timelines = createTimelines({
    registry,
    startOf: stage.startOfComposition,
    report: diagnostics.callbackFailed,
  });

  const lottie = createLottie({
    page: document,
    clipStartOf: stage.clipStartOf,
    loaded: () => redraw(),
    tell: diagnostics.tell,
  });
  const motionBlur = createMotionBlur({
    page: document,
    root: stage.root,
    targets: timelines.targets,
    seek: timelines.seek,
    framesPerSecond: () => state.canonicalFps,
    // A preview of reduced quality does without the blur, whatever the film asks for.
    isOff: () => page[PAGE_MOTION_BLUR_OFF_GLOBAL] === true || state.previewQuality < 1,
  });

  const ownMotion = createOwnMotion({
    page: document,
    clock: filmClock,
    seek: (time) => stage.withRoomForAll(() => timelines.seek(time)),
    targets: timelines.targets,
    duration: () => duration,
    framesPerSecond: () => state.canonicalFps,
    isPlaying: () => state.isPlaying,
    isCapture: () => isCapture(),
    tell: diagnostics.tell,
  });

  // In seconds, and 0 until the first `refresh`.
  let duration = 0;
  let stale = true;
  // The number of the latest command that carried one. It goes back with each state, which shows
  // how far the commands had been heard by then.
  let order = 0;
  const changeListeners = new Set<() => void>();

  const isCapture = () => isCapturePage(document);

  // Only marks. Many changes in a row cost one `refresh`, at the next draw or beat.
  const markStale = () => void (stale = true);
  // The order matters: lottie is resolved first because the stage asks it for lengths, and the
  // duration is worked out from the resolved stage. Listeners come last and find the new duration.
  const refresh = () => {
    const registered = timelines.changed();
    if (!stale && !registered) return;
    // Cleared before the work, so that a change noted meanwhile is left for the next call instead
    // of being lost.
    stale = false;
    lottie.resolve();
    media.setClips(stage.resolve(registry(), lottie.lengthOf));
    timelines.resolve();
    animations.begun();
    motionBlur.resolve();
    grading.resolve();
    duration = filmSeconds(stage, registry());
    for (const listener of changeListeners) listener();
  };

  /** Puts everything in the page to one moment of the film. */
  const draw = (time: number) => {
    refresh();
    // GSAP tweens take their starting values from the styles when they first render. Elements
    // without a room would give them wrong ones, so all have theirs while the blur measures and
    // the timelines seek.
    stage.withRoomForAll(() => {
      motionBlur.measure(time);
      timelines.seek(time);
    });
    animations.seek(time, state.isPlaying);
    lottie.seek(time, state.isPlaying);
    // Keeps media just inside the film: with a duration of 6, time 6 becomes 5.9999, so that a
    // clip ending with the film still counts as running. Without a duration the limit would be
    // negative, so the time goes through as it is.
    media.sync(duration > 0 ? Math.min(time, duration - 1e-4) : time);
    // While media hold the stage, the clips shown before stay as they are.
    if (!media.holdsStage()) stage.show(time, duration);
    animations.follow();
    motionBlur.apply();
  };
  // The start of the present frame: 2.05 s at 30 fps gives 61 / 30. Equal frames give the very
  // same number, so code that has awaited something compares with `===` to learn whether the film
  // has moved on.
  const still = () => quantizeSeekTime(state.currentTime, state.canonicalFps, duration);

  const postState = () => {
    state.bridgeLastPostedAt = realTime.now();
    post('state', { isPlaying: state.isPlaying, time: state.currentTime, duration, order });
  };

  const playing = createPlaying({
    state,
    media,
    postState,
    duration: () => duration,
    begin() {
      refresh();
      lent.uncover();
    },
    show(time, shown) {
      const moment = ownMotion.momentOf(time);
      // This may run long after it was asked for, so it draws only if the film still plays.
      // `shown` is called in either case, or the caller would wait for ever.
      const finishFrame = () => {
        if (state.isPlaying && !state.tornDown) {
          draw(moment);
          grading.draw(moment);
        }
        shown();
      };
      const moving = ownMotion.follow(moment);
      if (moving) void moving.then(finishFrame);
      else finishFrame();
    },
    stand: () => void stand().then(tellIfLost),
    tellHealth(reading) {
      const blur = motionBlurFacts(stage.root(), motionBlur.report());
      post('preview-health', { health: { ...reading, motionBlur: blur } });
    },
  });
  const { play, pause, setRate } = playing;

  /** Shows the present moment. Answers false when only a page that is loaded anew could do that. */
  const stand = (): Promise<boolean> => {
    // The moment is fixed here. If the film plays or stands elsewhere once its own motion has
    // followed, nothing is drawn, for that picture is no longer wanted.
    const time = still();
    const show = async (isRight: boolean) => {
      if (state.isPlaying || time !== still()) return isRight;
      draw(time);
      postState();
      await filmClock.settled();
      await finish();
      return isRight;
    };
    // With nothing to wait for, `show` runs at once and the picture is drawn before `stand`
    // returns.
    return ownMotion.follow(time)?.then(show) ?? show(true);
  };
  /** Once the hand rests: until then the rest of the film follows it. */
  const tellIfLost = async (isRight: boolean) => {
    // A drag that seeks to another frame every 50 ms posts nothing; the message goes out when the
    // same frame still stands after 150 ms.
    if (isRight || isCapture()) return;
    const time = still();
    await new Promise((done) => realTime.setTimeout(done, REST_MS));
    if (!state.isPlaying && !state.tornDown && time === still()) post('lost', {});
  };

  /**
   * Resolves when the page holds the whole picture of that moment, its videos included. A render counts frames at a rate
   * of its own. False: what moves by itself in this film cannot go back, and the page has to be loaded anew.
   */
  const renderSeek = (seconds: number, framesPerSecond = state.canonicalFps): Promise<boolean> => {
    // The rate is set before anything is drawn, as `still` rounds with it, and it stays for later
    // calls.
    state.canonicalFps = framesPerSecond;
    playing.stop();
    // NaN, infinite and negative times become 0. A time past the end is kept here and limited by
    // `still`.
    state.currentTime = Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
    return stand();
  };
  /**
   * What is made from the pictures of footage follows when they are there. Renders put theirs into canvases only after a
   * seek, before the next frame.
   */
  const finish = async () => {
    const time = still();
    lent.want(media.standing(time));
    // Other seeks may happen during this wait, hence the comparison with `still` before anything
    // more is drawn.
    await Promise.all([media.settled(time), animations.settled()]);
    if (time === still()) lent.uncover();
    if (state.isPlaying || time !== still() || grading.isIdle()) return;
    grading.draw(time, 'footage');
    realTime.requestAnimationFrame(() => {
      if (!state.isPlaying && time === still()) grading.draw(time, 'canvases');
    });
  };

  let seeks = 0;
  /** Resolves when that picture is on the screen. */
  const seek = async (seconds: number): Promise<void> => {
    // Each seek takes a number. If the third is still waiting when the fourth begins, it finds 4
    // instead of 3 and posts no `seeked`.
    const own = (seeks += 1);
    // The picture is awaited, but not the rest of the hand, which would delay `seeked` by 150 ms.
    void tellIfLost(await renderSeek(seconds));
    await painted();
    if (own !== seeks || state.isPlaying) return;
    post('seeked', { time: state.currentTime });
    media.sync(still()); // now there is time for what comes next
  };

  let heartbeat = 0;
  // Reads the page anew even if nobody has marked it stale. A standing film is drawn on a whole
  // frame, a playing one at its exact time.
  const redraw = () => {
    const before = duration;
    stale = true;
    draw(state.isPlaying ? state.currentTime : still());
    if (state.isPlaying) return;
    // The beat is 0 until `begin` starts it, so draws before that post no state.
    if (duration !== before && heartbeat) postState();
    void ownMotion.follow(still());
    void finish();
  };

  const startHeartbeat = (everyMs: number) => {
    // The old beat ends first, or a change of pace would leave two running.
    realTime.clearInterval(heartbeat);
    // Timelines may be registered at any time, for instance when a font has arrived.
    heartbeat = realTime.setInterval(() => {
      if (!state.isPlaying && (timelines.changed() || stale)) {
        redraw();
        postState();
      }
    }, everyMs);
  };

  const commands = createCommands({
    state,
    sound,
    media,
    lighter,
    ownMotion,
    play,
    pause,
    seek,
    setRate,
    redraw,
    reportSlowly: (slow) => startHeartbeat(slow ? HEARTBEAT_MS.slow : HEARTBEAT_MS.usual),
    tellFacts: () =>
      post('preview-facts', {
        facts: previewFacts({ page: document, stage, duration, copies, lighterAt: lighter.swappedAt, timelines }),
      }),
    others: {
      'lend-frames': lent.lend,
      'retry-preview-copies': copies.retry,
      'set-runtime-data': runtimeData.set,
      'clear-runtime-data': runtimeData.clear,
    },
  });
  const takeIn = (element: HTMLMediaElement) =>
    [makeReadable, holdBack, copies.replace].forEach((prepare) => prepare(element));
  const stops = [
    hearCommands(page, (command) => {
      // A rate of 0 or less leaves the present one, and an action without an entry in `commands`
      // is passed over.
      if (command.fps > 0) state.canonicalFps = command.fps;
      order = command.order ?? order;
      (commands[command.action] as ((command: PreviewCommand) => void) | undefined)?.(command);
    }),
    watchPage(document, markStale, takeIn),
  ];

  // A promise runs its function at once, so the real resolver is in place before `begin` can be
  // called.
  let becomeReady = () => {};
  const ready = new Promise<void>((resolve) => (becomeReady = resolve));

  /** Once the page has been read: the first picture, then its files. */
  const begin = async () => {
    draw(still());
    startHeartbeat(HEARTBEAT_MS.usual);
    page.__playerReady = true;
    post('ready', { protocolVersion: PREVIEW_PROTOCOL, fps: state.canonicalFps, capabilities: { link: true } });
    post('size', filmSize(document, stage.root()));
    if (!stage.root()) diagnostics.noFilm();
    post('timeline-ready', { duration, assetsReady: false });
    // A render gets three times as long: 24 s instead of 8.
    const longest = isCapture() ? ASSETS_MS * 3 : ASSETS_MS;
    const isThere = await assetsSettled(document, (element) => stage.isOn(element, state.currentTime), longest);
    // Whoever looks on has waited long enough for what does not come.
    const mayWait = isThere || isCapture();
    if (mayWait) await loads.settled(longest);
    // Scripts may have changed the page during the waits, so it is read again before its own
    // motion begins.
    stale = true;
    refresh();
    await ownMotion.begin(() => !timelines.areAwaited(document));
    draw(state.isPlaying ? state.currentTime : still());
    await Promise.all([grading.settled(), lottie.settled()]);
    const standing = state.isPlaying || stand();
    // After a timeout in a preview this is not awaited, since the same missing files could hold it
    // up.
    if (mayWait) await standing;
    page.__renderReady = true;
    becomeReady();
    post('timeline-ready', { duration, assetsReady: true });
  };

  return {
    state,
    stage,
    post,
    play,
    pause,
    seek,
    renderSeek,
    ownMotion,
    whenReady: () => ready,
    begin,
    registry,
    duration: () => duration,
    /** Something else has changed the page and wants it drawn again at the present moment. */
    redraw,
    /** A new medium, before it has begun to load. */
    takeIn,
    tryGrade: grading.tryOut,
    gradePixels: (element: Element, image: ImageData) => grading.gradePixels(element, image, still()),
    // Listeners are called at the end of each `refresh` that had something to do, the first one
    // included.
    onChange(listener: () => void) {
      changeListeners.add(listener);
    },
    data: runtimeData.values,
    levels: sound.levels,
    motionBlur: motionBlur.report,
    // The flag goes first: frames and messages that still await something check it and then do
    // nothing. Playing stops before the parts that it drives.
    tearDown() {
      state.tornDown = true;
      realTime.clearInterval(heartbeat);
      playing.stop();
      for (const stop of [
        ...stops,
        animations.stop,
        lighter.stop,
        motionBlur.stop,
        grading.stop,
        media.stop,
        sound.stop,
        diagnostics.stop,
      ])
        stop();
    },
  };
}

export type Runtime = ReturnType<typeof createRuntime>;
