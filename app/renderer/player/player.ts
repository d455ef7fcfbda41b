import type { PreviewEvents } from '@vantora/studio-contracts/preview/messages.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { createBackwardRun } from './backwardRun.ts';
import { createFilmEvents } from './filmEvents.ts';
import { createFilmFrames } from './filmFrames.ts';
import type { FilmSource } from './filmSource.ts';
import { createListeners } from './listeners.ts';
import type { IsCurrent } from './parkedFilm.ts';
import { createPlayhead } from './playhead.ts';
import { atRest, boundsOf, restOf, type PlayerState, type PlayRange } from './playerState.ts';
import { FILM_ENDED, type PreviewLink } from './previewLink.ts';
import { createStepDown, storedQuality, storeQuality, type QualityLevel } from './previewQuality.ts';
import { createRuntimeData } from './runtimeData.ts';
import { VIDEO_FAILED } from './videoLink.ts';

/** The frame says nothing to a seek it is too busy for; the next one is sent all the same. Milliseconds. */
const LONGEST_SEEK = 300;
const MOST_FAILURES = 50;
/** Characters. */
const LONGEST_FAILURE = 500;
const PRESSES = ['pointerdown', 'keydown'];
export const NO_ANSWER = 'The film does not answer. One of its scripts may never come to an end.';

interface PlayerOptions {
  /** A film that was left a moment ago goes on here. For one place alone: whoever takes it leaves nothing for the next. */
  takesParked?: boolean;
}

/** Steers one composition in its sealed frame. Made by whoever shows it; `vantora-player` gives it its place in the page. */
export function createPlayer({ takesParked = false }: PlayerOptions = {}) {
  const chosen = storedQuality();
  const store = createStore<PlayerState>(() => ({
    ...atRest,
    ...(chosen && { quality: chosen, qualityBy: 'person' }),
  }));
  let stepDown = createStepDown();
  const playhead = createPlayhead();
  const runtimeData = createRuntimeData();
  const ended = createListeners();
  const sought = createListeners<[byPerson: boolean]>();
  const loads = createListeners();
  /** Another film is on its way: the playhead is that one's already, and the one on the screen is left as it stands. */
  let isCued = false;
  let playWanted = false;
  let seekWanted: Seconds | undefined;
  let seekTimer: ReturnType<typeof setTimeout> | undefined;
  let slowHeartbeat = false;
  let isSlideshow = false;
  let beforeNext: ((link: PreviewLink) => Promise<unknown>) | undefined;
  /** Something moves by itself in this film, and has to be followed there from the start. */
  let goesThrough = false;

  const state = store.getState;
  const send: PreviewLink['send'] = (action, fields) =>
    frames.link()?.send(action, fields, state().framesPerSecond) ?? false;

  const seekFields = (time: Seconds) => ({ timeSeconds: time, frame: Math.round(time * state().framesPerSecond) });
  const sendSeek = (time: Seconds) => {
    seekWanted = undefined;
    send('seek', seekFields(time));
    clearTimeout(seekTimer);
    seekTimer = setTimeout(seekDone, LONGEST_SEEK);
  };
  /** A frame that cannot follow the hand gets the newest place alone, never a queue of old ones. */
  const seekDone = () => {
    clearTimeout(seekTimer);
    seekTimer = undefined;
    if (isCued) return;
    if (seekWanted !== undefined) sendSeek(seekWanted);
    else if (playWanted) start();
  };

  const start = () => {
    playWanted = false;
    send('play', {});
  };

  const standAt = (time: Seconds) => {
    playhead.place(time, 0);
    seekWanted = time;
    if (state().at !== 'empty' && state().at !== 'loading' && !seekTimer && !isCued) sendSeek(time);
  };

  const seek = (time: Seconds, { keepPlaying = false, byPerson = false } = {}) => {
    playWanted = keepPlaying && !backwards.isRunning() && (state().playing || playWanted);
    backwards.stop();
    store.setState({ playing: playWanted });
    sought.tell(byPerson);
    standAt(time);
  };

  const bounds = () => boundsOf(state());

  const backwards = createBackwardRun({
    rate: () => state().rate,
    step(by) {
      const { from, to } = bounds();
      const time = playhead.time() + by;
      const goesOn = time > from || state().loop;
      standAt(time > from ? time : goesOn ? to : from);
      if (!goesOn) store.setState({ playing: false });
      return goesOn;
    },
  });

  const play = () => {
    const { at, framesPerSecond, locked } = state();
    if (locked) return;
    const time = playhead.time();
    const { from, to } = bounds();
    backwards.stop();
    playWanted = true;
    store.setState({ playing: true });
    if (isCued) return;
    if (to > 0 && (time < from || time >= restOf(state()) - 0.5 / framesPerSecond)) seek(from, { keepPlaying: true });
    else if (at === 'painted' && !seekTimer) start();
  };

  const playBackwards = () => {
    const { from, to } = bounds();
    if (state().locked || state().at !== 'painted' || isCued || to === 0) return;
    const time = playhead.time();
    playWanted = false;
    backwards.start();
    standAt(time > from && time <= to ? time : to);
    store.setState({ playing: true, waiting: false });
  };

  const pause = () => {
    backwards.stop();
    playWanted = false;
    store.setState({ playing: false });
    send('pause', {});
  };

  const reachedEnd = () => {
    const { loop, duration, locked } = state();
    if (loop && !locked) return seek(bounds().from, { keepPlaying: true });
    if (restOf(state()) < duration) seek(restOf(state()));
    else store.setState({ playing: false, waiting: false });
    ended.tell();
  };

  /** An edit may have made the film shorter than where it stood. */
  const keepToFilm = (duration: Seconds) => {
    if (!isCued && duration > 0 && playhead.time() > duration) seek(duration, { keepPlaying: true });
  };

  const keepToRange = (time: Seconds) => {
    const { playing, range, duration } = state();
    const runsOn = playing && !playWanted && !backwards.isRunning();
    if (runsOn && range && range.end < duration && time >= range.end) reachedEnd();
  };
  playhead.follow(keepToRange);

  /** What the page has set goes to every new document. */
  const bringUpToDate = (link: PreviewLink) => {
    const { muted, volume, rate, quality } = state();
    link.send('set-muted', { muted });
    link.send('set-volume', { volume });
    link.send('set-playback-rate', { playbackRate: rate });
    link.send('set-idle-heartbeat', { slow: slowHeartbeat });
    if (quality < 1) link.send('set-preview-quality', { level: quality });
    if (goesThrough) link.send('set-own-motion', { free: false });
    if (isSlideshow) freeMedia(link);
    runtimeData.sendAll(link);
  };
  const freeMedia = (link: PreviewLink | undefined) => {
    link?.send('set-native-media-sync-disabled', { disabled: isSlideshow });
    link?.send('set-web-audio-media-disabled', { disabled: isSlideshow });
  };

  const setQuality = (quality: QualityLevel, by: 'person' | 'app' = 'person') => {
    if (by === 'app' && state().qualityBy === 'person') return;
    store.setState({ quality, qualityBy: by });
    send('set-preview-quality', { level: quality });
    if (by === 'person') storeQuality(quality);
  };

  const setMuted = (muted: boolean) => {
    store.setState({ muted, ...(!muted && { silenced: false }) });
    send('set-muted', { muted });
  };
  /** Any press of the person is enough for the browser to let the film be heard. */
  function hearAgain() {
    if (state().silenced) setMuted(state().muted);
  }

  const own: { [Type in keyof PreviewEvents]?: (event: PreviewEvents[Type]) => void } = {
    ready({ fps }) {
      // One that takes another's place was made ready at a moment which the person may have left since.
      const isFirst = state().at === 'loading';
      isCued = false;
      store.setState({ at: 'ready', framesPerSecond: fps, silenced: false });
      bringUpToDate(frames.link()!);
      playWanted ||= state().playing && !backwards.isRunning();
      if (playWanted || !isFirst || playhead.time() > 0) sendSeek(playhead.time());
    },
    size: ({ width, height, hasGlass = false }) => store.setState({ size: { width, height }, hasGlass }),
    'timeline-ready'({ duration, assetsReady }) {
      store.setState({ duration, ...(assetsReady && { at: 'painted' }) });
      keepToFilm(duration);
      if (assetsReady && playWanted && !seekTimer) start();
    },
    state({ isPlaying, time, duration }) {
      if (duration !== state().duration) {
        store.setState({ duration });
        if (!isPlaying) keepToFilm(duration);
      }
      if (!isPlaying && seekTimer) return seekDone();
      // What was on its way when the seek left speaks of the moment before.
      if (playWanted || seekTimer || isCued || backwards.isRunning()) return;
      const waiting = !playhead.place(time, isPlaying ? state().rate : 0) && isPlaying;
      // On its new place the playhead may have met the end of the range.
      if (playWanted || seekTimer) return;
      if (state().playing && !isPlaying && duration > 0 && time >= duration) return reachedEnd();
      if (isPlaying !== state().playing || waiting !== state().waiting) store.setState({ playing: isPlaying, waiting });
      // A hidden page is given no frames, and its playhead tells nobody.
      if (document.hidden) keepToRange(time);
    },
    'autoplay-blocked'() {
      store.setState({ silenced: true });
      for (const press of PRESSES) window.addEventListener(press, hearAgain, { once: true, capture: true });
    },
    pressed: hearAgain,
    key: hearAgain,
    'preview-health'({ health }) {
      // While copies are being made, the computer is busy with them.
      if (state().copies.making > 0) return;
      const level = stepDown(health, state().quality);
      if (level) setQuality(level, 'app');
    },
    lost() {
      goesThrough = true;
      if (frames.loadAgain()) loads.tell();
    },
    'preview-copies': ({ copies }) => store.setState({ copies }),
    diagnostic({ code, details }) {
      if (code === VIDEO_FAILED) {
        pause();
        isCued = false;
        store.setState({ at: 'empty' });
      }
      const message = (details as { message?: unknown } | null)?.message;
      if (code === FILM_ENDED && typeof message === 'string') {
        pause();
        store.setState({ at: 'empty', ended: message.slice(0, LONGEST_FAILURE) });
      }
      if (typeof message !== 'string' || state().failures.length >= MOST_FAILURES) return;
      store.setState({ failures: [...state().failures, message.slice(0, LONGEST_FAILURE)] });
    },
    'runtime-data-applied': runtimeData.applied,
  };

  const events = createFilmEvents();
  const frames = createFilmFrames({
    takesParked,
    on: events.on,
    heard(event) {
      own[event.type]?.(event as never);
      events.tell(event);
    },
    prepare(link) {
      bringUpToDate(link);
      link.send('seek', seekFields(playhead.time()));
    },
    dress(link) {
      const last = beforeNext;
      beforeNext = undefined;
      return last?.(link);
    },
    outdated: (src) => load(src),
    silent(isCovered) {
      isCued = false;
      store.setState({ failures: [NO_ANSWER], ...(!isCovered && { at: 'empty', playing: false }) });
    },
  });

  /** A changed film takes the place of the shown one with its first whole picture, at the same moment. */
  function load(source: FilmSource) {
    goesThrough = false;
    loads.tell();
    const isCovered = frames.load(source);
    store.setState({ ended: null, failures: [], copies: atRest.copies, ...(!isCovered && { at: 'loading' }) });
  }

  return {
    store,
    playhead,
    play,
    playBackwards,
    playsBackwards: backwards.isRunning,
    pause,
    /** The person's wish: within the film, and never while it is locked. */
    seek(time: Seconds, { keepPlaying = false } = {}) {
      const { locked, duration } = state();
      if (!locked && !Number.isNaN(time))
        seek(Math.min(Math.max(time, 0), duration || Infinity), { keepPlaying, byPerson: true });
    },
    /** The screen takes the person somewhere. */
    visit: (time: Seconds) => seek(time),
    /** The next film to be loaded is another one, and begins paused: at that time, or at one cued before, or at its start. */
    cue(time = isCued ? playhead.time() : 0) {
      if (!isCued) pause();
      isCued = true;
      playhead.place(time, 0);
    },
    /** Asks the film on the screen. Its handles die when "ready" is heard again. */
    link: frames.link,
    hold: frames.hold,
    /** Hears the film on the screen, also after it was loaded anew. Returns its stop. */
    on: events.on,

    /** Shows films in `box` until the returned stop is called. */
    attach(box: HTMLElement): () => void {
      frames.moveTo(box);
      return () => {
        frames.moveTo(undefined);
        runtimeData.abandon();
        playhead.stop();
        backwards.stop();
        clearTimeout(seekTimer);
        seekTimer = undefined;
        playWanted = isCued = false;
        for (const press of PRESSES) window.removeEventListener(press, hearAgain, { capture: true });
        store.setState({ at: 'empty', playing: false, waiting: false });
      };
    },
    load,
    dropNext: frames.dropNext,
    /** Before its element leaves the page: a film that is whole and sound waits a while for its next player. */
    park(isCurrent: IsCurrent) {
      const { at, failures, quality } = state();
      if (at === 'painted' && failures.length === 0 && quality === 1 && !goesThrough) frames.park(isCurrent);
    },

    setRate(rate: number) {
      store.setState({ rate });
      send('set-playback-rate', { playbackRate: rate });
      if (state().playing) playhead.place(playhead.time(), 0);
    },
    setMuted,
    setQuality,
    /** Takes the person's choice back: the film begins in full, and is made lighter if it must. */
    leaveQualityToApp() {
      storeQuality(null);
      stepDown = createStepDown();
      store.setState({ qualityBy: null });
      setQuality(1, 'app');
    },
    setVolume(volume: number) {
      store.setState({ volume });
      send('set-volume', { volume });
    },
    setLoop: (loop: boolean) => store.setState({ loop }),
    /** Nobody can start it until it is free again. */
    setLocked(locked: boolean) {
      if (locked && state().playing) pause();
      store.setState({ locked });
    },
    /** A range that ends before it begins is the whole film. */
    setRange(wanted: PlayRange | null) {
      const range = wanted && wanted.start < wanted.end ? wanted : null;
      store.setState({ range });
      const time = playhead.time();
      if (range && (time < range.start || time > range.end)) seek(range.start, { keepPlaying: true });
    },
    /** Nobody looks: the frame reports less often. */
    setInBackground(slow: boolean) {
      slowHeartbeat = slow;
      send('set-idle-heartbeat', { slow });
    },
    /** A slide stands still while its videos and sounds play: they are not held to the film's time. */
    setSlideshow(presents: boolean) {
      isSlideshow = presents;
      freeMedia(frames.link());
    },
    setRuntimeData: (channel: string, value: unknown) => runtimeData.set(frames.link(), channel, value),
    clearRuntimeData: (channel: string) => runtimeData.clear(frames.link(), channel),
    /** Each wish for another moment, before the film has followed it. */
    onSeek: sought.add,
    onLoad: loads.add,
    /** Once, for the next film that takes the place of this one: it is whole, and not on the screen yet. */
    beforeNext(touch: typeof beforeNext): void {
      beforeNext = touch;
    },
    onEnded: ended.add,
  };
}

export type Player = ReturnType<typeof createPlayer>;
