import { createDriftCorrection, playableRate } from './drift.ts';
import { createEntrances } from './entrances.ts';
import { KEPT_WITHIN, letGo, load, LOADED_AHEAD, MOST_AHEAD } from './mediaLoading.ts';
import { mediaElementTime } from './mediaElementTime.ts';
import type { MediaClip } from './mediaClips.ts';
import { painted } from './painted.ts';
import { setOutputVolume } from './scriptedVolume.ts';
import type { SoundGraph } from './soundGraph.ts';
import type { RuntimeState } from './state.ts';
import { realTime } from './realTime.ts';

interface Parts {
  state: RuntimeState;
  sound: SoundGraph;
  /** The browser refused to start sound without a press of the person. */
  autoplayRefused: () => void;
  /** A standing video has shown another picture after so many milliseconds. */
  sought: (element: HTMLVideoElement, milliseconds: number) => void;
  /** What waited for the picture of a video may be shown now. */
  entered: () => void;
}

/** A medium that plays and does not move for this long (a lost sound device) no longer leads the film. Milliseconds. */
const LONGEST_STILLNESS = 250;
/** A medium that waits for data holds the film no longer than this. Milliseconds. */
const LONGEST_HOLD = 2_000;

interface Played extends MediaClip {
  drift: ReturnType<typeof createDriftCorrection>;
  /** Set while another seek is under way; the newest wish wins. */
  wanted?: number;
  waitingSince?: number;
  /** The picture of the last seek has not reached the screen yet. */
  unseen: boolean;
  seekNumber: number;
  wasOn: boolean;
  /** Where it was last found, and when it had moved there. */
  seenAt: number;
  movedAt: number;
}

/** Keeps video and sound in step with the film. */
export function createMedia({ state, sound, autoplayRefused, sought, entered }: Parts) {
  let clips: Played[] = [];
  const known = new WeakMap<HTMLMediaElement, Played>();
  const entrances = createEntrances(entered);
  let hasBegun = false;
  let hasEntered = false;

  const seek = (clip: Played, seconds: number) => {
    const { element } = clip;
    if (element.seeking) clip.wanted = seconds;
    else if (Math.abs(element.currentTime - seconds) > 1e-4) {
      const before = element.currentTime;
      const began = realTime.now();
      element.currentTime = seconds;
      if (!(element instanceof HTMLVideoElement)) return;
      awaitPicture(clip, element, seconds, before, () => {
        if (!state.isPlaying) sought(element, realTime.now() - began);
      });
    }
  };
  const seeked = (event: Event) => {
    const clip = known.get(event.target as HTMLMediaElement);
    if (clip?.wanted === undefined) return;
    const { wanted } = clip;
    clip.wanted = undefined;
    seek(clip, wanted);
  };

  const start = (clip: Played) => {
    clip.element.play().catch((failure: unknown) => {
      if ((failure as Error).name !== 'NotAllowedError' || clip.element.muted) return;
      state.mediaOutputMuted = true;
      autoplayRefused();
      clip.element.muted = true;
      if (state.isPlaying) clip.element.play().catch(() => {}); // a missing file reports itself
    });
  };

  const setSound = (clip: Played, time: number) => {
    const { element } = clip;
    const volume = clip.gainAt(time) * fadeAt(clip, time) * state.bridgeVolume;
    setOutputVolume(element, Math.min(1, volume));
    if (clip.audible) sound.follow(clip, volume, time);
    const muted = clip.silenced || state.bridgeMuted || state.mediaOutputMuted;
    if (element.muted !== muted) element.muted = muted;
  };

  const isOn = (clip: Played, time: number) => time >= clip.start && time < clip.seenUntil;

  const moves = (clip: Played) => {
    const now = realTime.now();
    if (clip.element.currentTime !== clip.seenAt) {
      clip.seenAt = clip.element.currentTime;
      clip.movedAt = now;
    }
    return now - clip.movedAt < LONGEST_STILLNESS;
  };

  /** The clip whose own speed the film follows: one that is heard, else any that runs. */
  const leader = (time: number) => {
    const running = clips.filter((clip) => {
      const { paused, seeking, readyState } = clip.element;
      if (!isOn(clip, time) || clip.loops || paused || seeking || readyState <= 2) return false;
      // One that cannot run at its speed would drag the film along.
      const rate = clip.rateAt(time) * state.playbackRate;
      return rate === playableRate(rate) && moves(clip);
    });
    return running.find((clip) => clip.audible && time < clip.end) ?? running[0];
  };

  /** What comes next is made ready, but never at the cost of what is seen now. */
  const nextOnes = (time: number) => {
    if (clips.some((clip) => isOn(clip, time) && clip.element.readyState < 2 && !hasFailed(clip.element))) return [];
    return clips
      .filter((clip) => clip.start > time && clip.start - time < LOADED_AHEAD)
      .toSorted((one, other) => one.start - other.start)
      .slice(0, MOST_AHEAD);
  };

  const play = (clip: Played, time: number, leads: boolean) => {
    const { element } = clip;
    const wanted = clip.sourceTimeAt(time);
    if (wanted >= element.duration) {
      // Playing a medium on from its end would start it again. Its last picture stays.
      if (!element.paused) element.pause();
      return seek(clip, mediaElementTime(wanted, element.duration));
    }
    const baseRate = playableRate(clip.rateAt(time) * state.playbackRate);
    if (element.paused) {
      if (Math.abs(element.currentTime - wanted) > 0.02) seek(clip, wanted);
      if (element.playbackRate !== baseRate) element.playbackRate = baseRate;
      start(clip);
    } else if (!element.seeking) {
      const answer = clip.drift.correct(wanted - element.currentTime, baseRate, clip.audible);
      if (answer.seek) seek(clip, wanted);
      const rate = leads ? baseRate : answer.rate;
      if (element.playbackRate !== rate) element.playbackRate = rate;
    }
  };

  const noteEntrance = (clip: Played, on: boolean) => {
    const { element, wasOn } = clip;
    clip.wasOn = on;
    if (!on || state.isPlaying) return entrances.release(element);
    if (wasOn || !hasBegun || !(element instanceof HTMLVideoElement) || hasFailed(element)) return;
    hasEntered = true;
    if (element.seeking || element.readyState === 0) entrances.await(element);
  };

  return {
    setClips(next: MediaClip[]) {
      const kept = new Set(next.map((clip) => clip.element));
      for (const clip of clips) {
        if (kept.has(clip.element)) continue;
        clip.element.removeEventListener('seeked', seeked);
        entrances.release(clip.element);
        clip.element.pause();
      }
      clips = next.map((clip) => {
        const before = known.get(clip.element);
        const played = before ? Object.assign(before, clip) : { ...clip, ...untouched() };
        clip.element.addEventListener('seeked', seeked); // also for one that was gone and has come back
        known.set(clip.element, played);
        return played;
      });
    },

    /** One frame of the film, playing or still. */
    sync(time: number) {
      if (state.nativeMediaSyncDisabled) return;
      const leads = state.isPlaying ? leader(time) : undefined;
      const next = nextOnes(time);
      for (const clip of clips) {
        const { element } = clip;
        const on = isOn(clip, time);
        const soon = next.includes(clip);
        if (on || soon) load(element);
        else if (Math.max(clip.start - time, time - clip.seenUntil) > KEPT_WITHIN) letGo(element);

        if (on) setSound(clip, time);
        if (on && state.isPlaying) play(clip, time, clip === leads);
        else {
          if (!element.paused) element.pause();
          if (on || soon) seek(clip, mediaElementTime(clip.sourceTimeAt(on ? time : clip.start), element.duration));
        }
        noteEntrance(clip, on);
      }
      hasBegun = true;
    },

    /** Whether the clips of the moment before should stay a little longer. */
    holdsStage: entrances.holdsStage,

    /** The videos on the screen, each with the second of its file that it is on its way to. */
    standing: (time: number) =>
      clips.flatMap((clip) => {
        const { element, wanted = element.currentTime } = clip;
        return isOn(clip, time) && element instanceof HTMLVideoElement ? [{ element, seconds: wanted }] : [];
      }),

    /** Where on the film's clock the leading medium is, if one runs. */
    leaderTime(time: number): number | undefined {
      const clip = state.nativeMediaSyncDisabled ? undefined : leader(time);
      if (!clip) return undefined;
      const drift = (clip.sourceTimeAt(time) - clip.element.currentTime) / clip.rateAt(time);
      return Math.abs(drift) < 0.3 ? time - drift : undefined;
    },

    /** Whether the film has to wait for the data of something that is on screen now. */
    isWaiting(time: number, now: number): boolean {
      let waiting = false;
      for (const clip of clips) {
        const { element } = clip;
        const stalled =
          isOn(clip, time) &&
          !element.error &&
          !element.ended &&
          element.networkState !== 3 &&
          (element.readyState < 3 || element.seeking);
        if (!stalled) clip.waitingSince = undefined;
        else {
          clip.waitingSince ??= now;
          waiting ||= now - clip.waitingSince < LONGEST_HOLD;
        }
      }
      return waiting;
    },

    /** Resolves when every video that is on screen at `time` shows exactly its picture, or cannot. */
    async settled(time: number): Promise<void> {
      const shown = clips.filter((clip) => isOn(clip, time) && clip.element instanceof HTMLVideoElement);
      await Promise.all(shown.map((clip) => untilShown(clip)));
      if (!hasEntered) return;
      // A video hands its picture to the screen only after the first frame of the page in which it is drawn.
      await painted();
      hasEntered = false;
    },

    stop() {
      for (const { element } of clips) {
        element.removeEventListener('seeked', seeked);
        entrances.release(element);
        element.pause();
      }
      clips = [];
    },
  };
}

const hasFailed = (element: HTMLMediaElement) =>
  element.error !== null || element.networkState === HTMLMediaElement.NETWORK_NO_SOURCE;

function fadeAt(clip: MediaClip, time: number): number {
  if (time >= clip.end) return 0;
  const into = clip.fadeIn > 0 ? (time - clip.start) / clip.fadeIn : 1;
  const left = clip.fadeOut > 0 ? (clip.end - time) / clip.fadeOut : 1;
  return Math.max(0, Math.min(1, into, left));
}

const PICTURE_SHOWN = 'vna-picture';

const untouched = () => ({
  drift: createDriftCorrection(),
  unseen: false,
  seekNumber: 0,
  wasOn: false,
  seenAt: -1,
  movedAt: 0,
});

/** The picture of an earlier seek may still arrive first; the right one lies nearer to this target than to that one. */
function awaitPicture(clip: Played, element: HTMLVideoElement, target: number, before: number, done: () => void) {
  clip.unseen = true;
  clip.seekNumber += 1;
  const own = clip.seekNumber;
  const shown = (_now: number, { mediaTime }: VideoFrameCallbackMetadata) => {
    if (own !== clip.seekNumber) return;
    if (Math.abs(mediaTime - target) > Math.abs(mediaTime - before))
      return void element.requestVideoFrameCallback(shown);
    // Chromium drops a picture that follows another too closely, as in scrubbing, and shows the older one for good.
    // Being asked for one more, it hands over the picture it has a quarter of a second later.
    element.requestVideoFrameCallback(() => {});
    clip.unseen = false;
    done();
    element.dispatchEvent(new Event(PICTURE_SHOWN));
  };
  element.requestVideoFrameCallback(shown);
}

/** A file that never arrives must not hold a still or a render for ever. Milliseconds. */
const LONGEST_SEEK = 10_000;
/**
 * "seeked" comes a moment before the picture does; a video that is covered or has no box never reports one. Counted in
 * frames of the page, which come slowly where pictures do; a page that is not seen has none, so there is a time as well.
 */
const LONGEST_PICTURE = { frames: 8, milliseconds: 1_000 };

function untilShown(clip: Played): Promise<void> {
  const { element } = clip;
  const failed = () => hasFailed(element);
  const arrived = () => element.readyState >= 2 && !element.seeking && clip.wanted === undefined;
  if (failed() || (arrived() && !clip.unseen)) return Promise.resolve();
  return new Promise((resolve) => {
    const events = ['seeked', 'loadeddata', 'canplay', 'error', 'emptied', PICTURE_SHOWN];
    let timer = realTime.setTimeout(finish, LONGEST_SEEK);
    let hasArrived = false;
    let frames = 0;
    let frameRequest = 0;
    function countFrame() {
      frames += 1;
      if (frames > LONGEST_PICTURE.frames) finish();
      else frameRequest = realTime.requestAnimationFrame(countFrame);
    }
    function finish() {
      realTime.clearTimeout(timer);
      realTime.cancelAnimationFrame(frameRequest);
      for (const name of events) element.removeEventListener(name, check);
      resolve();
    }
    function check() {
      if (failed() || (arrived() && !clip.unseen)) finish();
      else if (arrived() && !hasArrived) {
        hasArrived = true;
        realTime.clearTimeout(timer);
        timer = realTime.setTimeout(finish, LONGEST_PICTURE.milliseconds);
        frameRequest = realTime.requestAnimationFrame(countFrame);
      }
    }
    for (const name of events) element.addEventListener(name, check);
    check();
  });
}
