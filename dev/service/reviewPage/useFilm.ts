/*
 * Wraps one video element as a Film: state for what the controls show, and functions that reach
 * the element through ref. Whether it plays is learned from the element's own events, so they must
 * be spread onto the same video as the ref.
 */
import { useRef, useState, type RefObject } from 'react';

export interface Film {
  ref: RefObject<HTMLVideoElement | null>;
  isPlaying: boolean;
  isMuted: boolean;
  speed: number;
  /** Seconds; it is asked for when something is about to happen, not with each frame. */
  time: () => number;
  seek: (seconds: number) => void;
  toggle: () => void;
  pause: () => void;
  mute: () => void;
  nextSpeed: () => void;
  events: { onPlay: () => void; onPause: () => void };
}

const speeds = [1, 1.5, 2, 0.5];

export function useFilm(): Film {
  const ref = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [isMuted, setMuted] = useState(false);
  const [speed, setSpeed] = useState(1);
  // Makes an action that does nothing while no video is mounted.
  const on = (act: (video: HTMLVideoElement) => void) => () => {
    if (ref.current) act(ref.current);
  };
  return {
    ...{ ref, isPlaying, isMuted, speed },
    time: () => ref.current?.currentTime ?? 0,
    seek(seconds) {
      const video = ref.current;
      // The duration is NaN until the metadata has loaded; the requested time then stands in for
      // the upper limit.
      if (video) video.currentTime = Math.min(Math.max(0, seconds), video.duration || seconds);
    },
    toggle: on((video) => (video.paused ? void video.play() : video.pause())),
    pause: on((video) => video.pause()),
    mute: on((video) => {
      video.muted = !video.muted;
      setMuted(video.muted);
    }),
    nextSpeed: on((video) => {
      // Steps through the list and wraps around: from 0.5 at index 3, (3 + 1) % 4 is 0, which is
      // speed 1 again.
      video.playbackRate = speeds[(speeds.indexOf(speed) + 1) % speeds.length]!;
      setSpeed(video.playbackRate);
    }),
    events: { onPlay: () => setPlaying(true), onPause: () => setPlaying(false) },
  };
}
