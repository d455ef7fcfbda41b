import { createDriftCorrection } from '@vantora/core/runtime/drift.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

type Video = Pick<
  HTMLVideoElement,
  'duration' | 'currentTime' | 'paused' | 'loop' | 'muted' | 'seeking' | 'playbackRate' | 'play' | 'pause'
>;

/** Plays videos side by side on the clock of the longest. */
export function createClipTabPlayer() {
  const videos = new Set<Video>();
  const drifts = new WeakMap<Video, ReturnType<typeof createDriftCorrection>>();
  const lengthOf = ({ duration }: Video) => (Number.isFinite(duration) ? duration : 0);
  const leader = () => [...videos].toSorted((one, other) => lengthOf(other) - lengthOf(one))[0];

  function timeIn(video: Video, time: Seconds): Seconds {
    const length = lengthOf(video);
    return length === 0 ? 0 : video.loop ? time % length : Math.min(time, length);
  }
  const place = (video: Video, time: Seconds) => void (video.currentTime = timeIn(video, time));
  function read() {
    const first = leader();
    const playing = [...videos].some(({ paused }) => !paused);
    return { time: first?.currentTime ?? 0, duration: first ? lengthOf(first) : 0, playing };
  }
  function play() {
    const { time, duration } = read();
    const from = time >= duration ? 0 : time;
    for (const video of videos) {
      if (video !== leader() || from !== time) place(video, from);
      // One that is over would begin again.
      if (video.loop || from < lengthOf(video)) video.play().catch(() => {});
    }
  }

  /** Takes are compared picture by picture: all stand at the same moment. */
  function pause() {
    const first = leader();
    for (const video of videos) video.pause();
    for (const video of videos) if (video !== first) place(video, first!.currentTime);
  }

  return {
    read,
    /** Called with every frame while the clips play: each has started when it could, and drifts by its own clock. */
    keepInStep() {
      const first = leader();
      if (!first || first.paused || first.seeking) return;
      if (first.playbackRate !== 1) first.playbackRate = 1;
      for (const video of videos) {
        if (video === first || video.paused || video.seeking) continue;
        const behind = timeIn(video, first.currentTime) - video.currentTime;
        const { rate, seek } = drifts.get(video)!.correct(behind, 1, !video.muted);
        if (seek) place(video, first.currentTime);
        if (video.playbackRate !== rate) video.playbackRate = rate;
      }
    },
    seek: (time: Seconds) => videos.forEach((video) => place(video, time)),
    toggle: () => (read().playing ? pause() : play()),
    /** Once its length is known. It goes on from where the others are; the first begins. */
    join(video: Video) {
      const { time, playing } = read();
      const isFirst = videos.size === 0;
      videos.add(video);
      drifts.set(video, createDriftCorrection());
      place(video, time);
      if (playing || isFirst) video.play().catch(() => {});
    },
    leave: (video: Video) => void videos.delete(video),
  };
}

export type ClipTabPlayer = ReturnType<typeof createClipTabPlayer>;
