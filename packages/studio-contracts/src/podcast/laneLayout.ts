import type { Seconds } from '../units.ts';

interface Piece {
  start: Seconds;
  duration: Seconds;
}

const onGrid = (time: Seconds) => Math.round(time * 1000) / 1000;

/** Pictures and sounds of lanes as a film can hold them: nothing before its beginning, times in whole milliseconds. */
export function laneLayout<Clip extends Piece & { mediaStart: Seconds }, Sound extends Piece>(
  givenClips: readonly Clip[],
  givenAudio: readonly Sound[],
): { clips: Clip[]; audio: Sound[]; duration: Seconds } {
  const earliest = Math.min(0, ...[...givenClips, ...givenAudio].map(({ start }) => start));
  const audio = givenAudio.map((sound) => ({ ...sound, start: onGrid(sound.start - earliest) }));
  const clips = givenClips.map((clip) => ({
    ...clip,
    start: onGrid(clip.start - earliest),
    mediaStart: onGrid(clip.mediaStart),
    duration: onGrid(clip.duration),
  }));
  return {
    clips,
    audio,
    duration: onGrid(Math.max(0, ...[...clips, ...audio].map(({ start, duration }) => start + duration))),
  };
}
