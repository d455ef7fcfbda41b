/*
 * Shows a silent looping clip in a frame of fixed shape and falls back step by step when something
 * does not load. Clip plays and pauses its video as it enters and leaves the view, and reports a
 * load error upwards. LessonVisual then shows the poster, and if that fails too, it renders
 * nothing and calls `onGone`.
 */
import type { LessonVisual as Visual } from '@vantora/studio-contracts/lessons/lesson.ts';
import { useEffect, useRef, useState } from 'react';
import { useMotionPreference } from '../../frame/motionPreference.ts';

const sizes = {
  /** Beside its words. */
  row: 'w-[min(240px,42%)]',
  column: 'w-full max-w-[560px]',
  stage: 'w-full',
};

interface LessonVisualProps {
  visual: Visual;
  size?: keyof typeof sizes;
  onGone?: () => void;
}

/** A clip that goes round while it is in view. What cannot be shown gives way: to its still, then to nothing. */
export function LessonVisual({ onGone, size = 'column', visual }: LessonVisualProps) {
  const { alt, clip, poster } = visual;
  const isStill = useMotionPreference() === 'still';
  // Nothing sets this back, so a caller that swaps the visual in place needs a new key, as
  // Practice does with `clipAt`.
  const [failed, setFailed] = useState<'clip' | 'all'>();
  function giveUp() {
    setFailed('all');
    onGone?.();
  }
  if (failed === 'all') return null;
  return (
    <figure
      role="img"
      aria-label={alt}
      className={`aspect-video flex-none overflow-hidden rounded-control bg-sunk ${sizes[size]}`}
    >
      {isStill || failed ? (
        <img alt="" src={poster} className="size-full object-cover" onError={giveUp} />
      ) : (
        <Clip src={clip} poster={poster} onFailed={() => setFailed('clip')} />
      )}
    </figure>
  );
}

function Clip({ onFailed, poster, src }: { src: string; poster: string; onFailed: () => void }) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const clip = video.current!;
    const observer = new IntersectionObserver(([entry]) => {
      // Leaving the view during a start rejects the promise, which says nothing about the clip
      // itself.
      if (entry!.isIntersecting) clip.play().catch(() => undefined);
      else clip.pause();
    });
    observer.observe(clip);
    // Without this the observer would go on watching a video that has left the page.
    return () => observer.disconnect();
  }, []);
  return (
    <video
      ref={video}
      aria-hidden
      src={src}
      poster={poster}
      muted
      loop
      playsInline
      preload="metadata"
      onError={onFailed}
      className="size-full object-cover"
    />
  );
}
