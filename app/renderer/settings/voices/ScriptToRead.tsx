/*
 * Shows the script in a small scrolling box and moves it along while recording. The pace comes
 * from the word count and the measured height of the text, and every animation frame advances the
 * position by the time that has passed. A person's own scrolling, touch or key press suspends the
 * movement for a while. Nothing moves with reduced motion.
 */
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useRef } from 'react';
import { readAloud } from './readAloud.data.ts';

const wordsPerMinute = 140;
const words = readAloud.join(' ').split(/\s+/).length;
/** After the person has moved the text themselves. */
const pauseMs = 3_000;

/** The text moves at reading pace, from wherever the person has put it. */
export function ScriptToRead({ isRecording, label }: { isRecording: boolean; label: string }) {
  const isStill = useReducedMotion();
  const box = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const element = box.current!;
    if (!isRecording || isStill) return;
    // The whole height is spread over the reading time: 280 words would take 120,000 ms, so a text
    // 1,200 pixels high would move 0.01 pixels per ms.
    const pixelsPerMs = element.scrollHeight / ((words / wordsPerMinute) * 60_000);
    // From the top this starts below zero, about -49 for a box 148 pixels high. The text therefore
    // rests until the reader is some lines in.
    let at = element.scrollTop - element.clientHeight / 3;
    let before = performance.now();
    let heldUntil = 0;
    let frame = requestAnimationFrame(function move(now) {
      // While held, the position follows the person's scrolling, so the text goes on from where
      // they left it.
      if (now < heldUntil) at = element.scrollTop;
      else {
        at += (now - before) * pixelsPerMs;
        element.scrollTop = Math.max(0, at);
      }
      // Updated during a hold too, or the held time would be added as one jump afterwards.
      before = now;
      frame = requestAnimationFrame(move);
    });
    const hold = () => (heldUntil = performance.now() + pauseMs);
    const ways = ['wheel', 'touchmove', 'keydown', 'pointerdown'] as const;
    for (const way of ways) element.addEventListener(way, hold, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      for (const way of ways) element.removeEventListener(way, hold);
    };
  }, [isRecording, isStill]);

  return (
    <div
      ref={box}
      role="region"
      aria-label={label}
      tabIndex={0}
      className="h-[148px] overflow-y-auto text-[17px] leading-[29px] [scrollbar-width:none] motion-safe:[mask:linear-gradient(transparent,rgb(0_0_0/0.5)_20px,#000_44px,#000_104px,rgb(0_0_0/0.5)_128px,transparent)]"
    >
      {readAloud.map((paragraph) => (
        <p key={paragraph} className="py-2">
          {paragraph}
        </p>
      ))}
    </div>
  );
}
