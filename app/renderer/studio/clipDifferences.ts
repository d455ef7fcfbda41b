import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from './clipKey.ts';

/** What became of one clip when an agent wrote the film. `moment`: where it begins, or began. */
export type ClipDifference = { key: string; moment: Seconds; caption: string } & (
  | { kind: 'added'; after: TimelineElement }
  | { kind: 'removed'; before: TimelineElement }
  /** `continued`: what it lost plays on in new clips, as after a cut. */
  | { kind: 'changed'; before: TimelineElement; after: TimelineElement; continued?: Seconds }
);

/** Less than a frame is rounding. */
const TOLERANCE: Seconds = 0.02;

/** The address of a file is another with each load of the film. */
const fileOf = ({ src }: TimelineElement) => src?.replace(/^.*\/~[\w-]+\//, '');
const signatureOf = (clip: TimelineElement) =>
  JSON.stringify([
    // Times that were reckoned and times that were read differ in their last digits.
    clip.start.toFixed(3),
    clip.duration.toFixed(3),
    clip.authoredTrack,
    fileOf(clip),
    clip.playbackStart,
    clip.playbackRate,
    clip.text,
  ]);

export function diffClips(before: readonly TimelineElement[], after: readonly TimelineElement[]): ClipDifference[] {
  const known = new Map(before.map((clip) => [keyOf(clip), clip]));
  const kept = new Set(after.map(keyOf));
  const added = after.filter((clip) => !known.has(keyOf(clip)));
  const about = (clip: TimelineElement, words: string) => ({
    key: keyOf(clip),
    moment: clip.start,
    caption: `${clip.label} ${words}`,
  });
  const differences = after.flatMap((clip): ClipDifference[] => {
    const was = known.get(keyOf(clip));
    if (!was) return [{ kind: 'added', after: clip, ...about(clip, `comes in at ${filmTime(clip.start)}`) }];
    if (signatureOf(was) === signatureOf(clip)) return [];
    const continued = clip.duration < was.duration ? continuedSeconds(was, clip, added) : 0;
    const words = continued > 0 ? 'is cut in parts' : changeWords(was, clip);
    return [{ kind: 'changed', before: was, after: clip, ...about(clip, words), ...(continued > 0 && { continued }) }];
  });
  for (const clip of before)
    if (!kept.has(keyOf(clip))) differences.push({ kind: 'removed', before: clip, ...about(clip, 'is gone') });
  return differences.sort((one, other) => one.moment - other.moment || one.key.localeCompare(other.key));
}

function changeWords(before: TimelineElement, after: TimelineElement): string {
  if (before.start.toFixed(3) !== after.start.toFixed(3)) return `now starts at ${filmTime(after.start)}`;
  return before.duration.toFixed(3) === after.duration.toFixed(3)
    ? 'has changed'
    : `now lasts ${Number(after.duration.toFixed(1))} s`;
}

function continuedSeconds(before: TimelineElement, after: TimelineElement, added: readonly TimelineElement[]): Seconds {
  const file = fileOf(before);
  if (!file || file !== fileOf(after)) return 0;
  const rangeOf = ({ playbackStart = 0, playbackRate = 1, duration }: TimelineElement) => ({
    from: playbackStart,
    to: playbackStart + duration * playbackRate,
  });
  const [was, now] = [rangeOf(before), rangeOf(after)];
  const dropped = [
    { from: was.from, to: Math.min(was.to, now.from) },
    { from: Math.max(was.from, now.to), to: was.to },
  ].filter(({ from, to }) => to > from);
  const others = added.filter((clip) => fileOf(clip) === file).map(rangeOf);
  let [lost, covered] = [0, 0];
  for (const { from, to } of dropped) {
    lost += to - from;
    for (const other of others) covered += Math.max(0, Math.min(to, other.to) - Math.max(from, other.from));
  }
  return (covered > 0 && covered >= lost - TOLERANCE ? lost : covered) / (before.playbackRate ?? 1);
}

/** The scene in which a clip lies: of the mounts of its file the one that is on when it begins, else the nearest. */
export function sceneOfClip(clip: TimelineElement, all: readonly TimelineElement[]): TimelineElement | undefined {
  if (clip.compositionSrc) return clip;
  const distance = ({ start, duration }: TimelineElement) =>
    Math.max(0, start - clip.start, clip.start - start - duration);
  const mounts = all.filter(({ compositionSrc }) => compositionSrc !== undefined && compositionSrc === clip.sourceFile);
  return mounts.toSorted((one, other) => distance(one) - distance(other))[0];
}
