import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useLayoutEffect, useState, type RefObject } from 'react';
import { useFilm, usePlayer } from '../../studio/FilmContext.ts';
import { fitShorter, pixelsPerSecond, seesWhole, useScale } from '../../studio/tracks/timelineScale.ts';
import { anchoredScroll } from '../../studio/tracks/timelineScroll.ts';
import { forgetPlaces } from './timelineGeometry.ts';

/** What is mounted beside the view, as a share of its width. */
const OVERSCAN = 0.5;
/** A zoom that pauses this long is over. Milliseconds. */
const SETTLE = 120;

export interface DrawnTime {
  from: Seconds;
  to: Seconds;
  /** Pixels per second that the ruler's numbers are chosen for. */
  scale: number;
}

/**
 * The stretch of the film that is mounted. All places on the timeline hang on `--pps`, which is written here: a zoom or a
 * scroll moves what is there, and React hears of it when the view leaves that stretch, or once the zoom rests.
 */
export function useDrawnTime(viewport: RefObject<HTMLElement | null>, headers: number): DrawnTime {
  const { playhead } = useFilm().player;
  const duration = usePlayer((player) => player.duration);
  const [drawn, setDrawn] = useState<DrawnTime>({ from: 0, to: 0, scale: 1 });

  useLayoutEffect(() => {
    const element = viewport.current!;
    let now: DrawnTime | undefined;
    let scale = Number(element.style.getPropertyValue('--pps')) || undefined;
    let settling = 0;

    const room = () => Math.max(1, element.clientWidth - headers);
    /** What keeps its place when nobody says what should. */
    function restingPoint(before: number) {
      const [time, middle] = [playhead.time(), room() / 2];
      const x = time * before - element.scrollLeft;
      return x >= 0 && x <= room() ? { time, x } : { time: (element.scrollLeft + middle) / before, x: middle };
    }
    function draw() {
      const [left, seen] = [element.scrollLeft / scale!, room() / scale!];
      now = { from: Math.max(0, left - seen * OVERSCAN), to: left + seen * (1 + OVERSCAN), scale: scale! };
      setDrawn(now);
    }
    function look() {
      forgetPlaces();
      const left = element.scrollLeft / scale!;
      if (!now || left < now.from || left + room() / scale! > now.to) draw();
    }
    function fit() {
      const state = useScale.getState();
      const wanted = pixelsPerSecond(state, duration);
      if (wanted === scale) return;
      const anchor = state.anchor ?? restingPoint(scale ?? wanted);
      scale = wanted;
      element.style.setProperty('--pps', String(scale));
      const left = seesWhole(state, duration) ? 0 : anchoredScroll(anchor, scale);
      element.scrollTo({ left });
      // The view of a whole film has no room to scroll in before it is drawn anew.
      if (element.scrollLeft < left - 1) requestAnimationFrame(() => scale === wanted && element.scrollTo({ left }));
      look();
      window.clearTimeout(settling);
      settling = window.setTimeout(draw, SETTLE);
    }

    const sizes = new ResizeObserver(() => {
      useScale.setState({ width: Math.max(100, room()) });
      look();
    });
    fitShorter(duration);
    fit();
    if (!now) draw();
    sizes.observe(element);
    const stop = useScale.subscribe(fit);
    element.addEventListener('scroll', look, { passive: true });
    return () => {
      stop();
      sizes.disconnect();
      window.clearTimeout(settling);
      element.removeEventListener('scroll', look);
    };
  }, [viewport, headers, duration, playhead]);

  return drawn;
}
