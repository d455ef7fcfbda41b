import type { Seconds } from '@vantora/studio-contracts/units.ts';

type Video = Pick<HTMLVideoElement, 'duration' | 'currentTime' | 'paused' | 'loop' | 'play' | 'pause'>;

/** Plays videos side by side on the clock of the longest. */
export function createClipTabPlayer() {
  const videos = new Set<Video>();
  const lengthOf = ({ duration }: Video) => (Number.isFinite(duration) ? duration : 0);
  const leader = () => [...videos].toSorted((one, other) => lengthOf(other) - lengthOf(one))[0];

  function place(video: Video, time: Seconds) {
    const length = lengthOf(video);
    video.currentTime = length === 0 ? 0 : video.loop ? time % length : Math.min(time, length);
  }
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

  return {
    read,
    seek: (time: Seconds) => videos.forEach((video) => place(video, time)),
    toggle: () => (read().playing ? videos.forEach((video) => video.pause()) : play()),
    /** Once its length is known. It goes on from where the others are; the first begins. */
    join(video: Video) {
      const { time, playing } = read();
      const isFirst = videos.size === 0;
      videos.add(video);
      place(video, time);
      if (playing || isFirst) video.play().catch(() => {});
    },
    leave: (video: Video) => void videos.delete(video),
  };
}

export type ClipTabPlayer = ReturnType<typeof createClipTabPlayer>;
