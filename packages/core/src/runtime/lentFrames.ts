import type { PreviewCommands } from '@vantora/studio-contracts/preview/messages.ts';
import type { Post } from './bridge.ts';
import { REDRAWN_ATTR } from './contract.ts';
import { createOverlay, type Overlay } from './looks/overlay.ts';

interface Standing {
  element: HTMLVideoElement;
  /** The second of its file. */
  seconds: number;
}

/** A seek that takes longer is felt. Milliseconds. */
export const SLOW_SEEK = 70;
/** Farther than this, the host has to begin at a key frame too. Seconds. */
const STEP = 0.5;

/**
 * A video element decodes from the last key frame for every picture that it is asked for. Where that is slow and the person
 * goes step by step, the host is asked too, which reads on; its frame lies over the video until that has its own.
 */
export function createLentFrames(post: Post) {
  const slow = new WeakSet<HTMLVideoElement>();
  const last = new WeakMap<HTMLVideoElement, number>();
  const covers = new Map<HTMLVideoElement, Overlay>();
  let asked: { id: number; videos: Standing[] } | undefined;
  let next: Standing[] | undefined;
  let count = 0;

  /** One question at a time; of those that come meanwhile the newest. */
  function ask(videos: Standing[]) {
    next = asked ? videos : undefined;
    if (asked) return;
    asked = { id: ++count, videos };
    const requests = videos.map(({ element, seconds }) => ({ source: element.currentSrc, time: seconds }));
    post('frames-wanted', { id: asked.id, requests });
  }

  function uncover() {
    asked = next = undefined;
    for (const cover of covers.values()) cover.remove();
    covers.clear();
  }

  return {
    noteSeek(element: HTMLVideoElement, milliseconds: number) {
      if (milliseconds > SLOW_SEEK) slow.add(element);
      else slow.delete(element);
    },
    /** The film stands at a new moment, with these videos on the screen. */
    want(videos: Standing[]) {
      const stepping = videos.filter(({ element, seconds }) => {
        const isNear = Math.abs(seconds - (last.get(element) ?? Infinity)) <= STEP;
        last.set(element, seconds);
        // A graded video is drawn anew from its own picture.
        const isPlain = covers.has(element) || !element.hasAttribute(REDRAWN_ATTR);
        return isNear && isPlain && element.seeking && slow.has(element);
      });
      if (stepping.length === 0 || stepping.length < covers.size) uncover();
      else
        for (const [element, cover] of covers)
          cover.follow(() => ({ width: element.videoWidth, height: element.videoHeight }));
      if (stepping.length > 0) ask(stepping);
    },
    lend({ id, frames }: PreviewCommands['lend-frames']) {
      if (asked?.id !== id) return;
      for (const [at, frame] of (frames as ImageBitmap[]).entries()) {
        const { element } = asked.videos[at]!;
        const cover = covers.get(element) ?? createOverlay(element);
        covers.set(element, cover);
        cover.follow(() => frame);
        cover.canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(frame);
      }
      asked = undefined;
      if (next) ask(next);
    },
    /** The videos have their own pictures, or play. */
    uncover,
  };
}
