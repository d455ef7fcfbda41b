import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useCallback, useMemo, useRef, useState } from 'react';
import type { Cut } from './cut.ts';

/** What a picture's loop reads, without waiting for React. */
export interface LiveCut {
  cut: Cut;
  /** It is being moved: the video plays on beyond it. */
  held: boolean;
  video: HTMLVideoElement | null;
}

/** A video that plays one stretch of itself again and again. */
export function useCutPlayer(first: Cut) {
  const [cut, show] = useState(first);
  const [duration, setDuration] = useState<Seconds | null>(null);
  const [playing, setPlaying] = useState(false);
  const live = useRef<LiveCut>({ cut: first, held: false, video: null });
  const setCut = useCallback((next: Cut) => {
    live.current.cut = next;
    show(next);
  }, []);
  const ready = useCallback((video: HTMLVideoElement) => {
    live.current.video = video;
    if (Number.isFinite(video.duration) && video.duration > 0) setDuration(video.duration);
  }, []);
  const holds = useMemo(
    () => ({
      hold: () => void (live.current.held = true),
      release: () => void (live.current.held = false),
      seek(to: Seconds) {
        if (live.current.video) live.current.video.currentTime = to;
      },
    }),
    [],
  );
  return { cut, duration, live, playing, ready, setCut, setPlaying, ...holds };
}

export type CutPlayer = ReturnType<typeof useCutPlayer>;

const travelMs = 320;

/** Moves the cut to another place. `jump`: at once. */
export function animateCut(player: CutPlayer, target: Cut, jump: boolean, done?: () => void): () => void {
  const { hold, live, release, setCut } = player;
  function finish() {
    setCut(target);
    release();
    done?.();
  }
  if (jump) {
    finish();
    return () => undefined;
  }
  hold();
  const from = live.current.cut;
  const began = performance.now();
  let frame = requestAnimationFrame(function step(now) {
    const share = Math.min(1, (now - began) / travelMs);
    if (share === 1) return finish();
    const eased = 1 - (1 - share) ** 3;
    const blend = (one: number, other: number) => one + (other - one) * eased;
    setCut({ ...target, from: blend(from.from, target.from), to: blend(from.to, target.to) });
    frame = requestAnimationFrame(step);
  });
  return () => cancelAnimationFrame(frame);
}

const endsBefore: Seconds = 0.05;

/**
 * Keeps the playing video inside the cut, and the head where it is. `atEnd` may take over when the cut has been played.
 * Answers the stop.
 */
export function runPlayhead(head: HTMLElement, live: { current: LiveCut }, atEnd: () => boolean = () => false) {
  let frame = requestAnimationFrame(function step() {
    frame = requestAnimationFrame(step);
    const { cut, held, video } = live.current;
    if (!video || !video.duration) return;
    const { currentTime: now } = video;
    const isOver = now >= cut.to - endsBefore;
    if (!video.paused && !held && (isOver || now < cut.from - endsBefore) && !(isOver && atEnd()))
      video.currentTime = cut.from;
    head.style.left = `${(video.currentTime / video.duration) * 100}%`;
  });
  return () => cancelAnimationFrame(frame);
}
