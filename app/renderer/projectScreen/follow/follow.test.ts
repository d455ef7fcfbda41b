/*
 * Checks three helpers with hand-made clips: diffClips tells what differs between two clip lists,
 * sceneOfClip finds the mount a clip belongs to, and momentOfTarget turns a request into a time.
 * The clips carry just the fields a case needs and are cast to the full type.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { expect, test } from 'vitest';
import { diffClips, sceneOfClip } from '../../studio/clipDifferences.ts';
import { momentOfTarget } from './momentOfTarget.ts';

const clip = (key: string, start: number, duration: number, more: Partial<TimelineElement> = {}) =>
  ({ key, id: key, label: key, start, duration, ...more }) as TimelineElement;
/**
 * The load token differs before and after, as it would for a film loaded anew; "same" changes in
 * nothing else and must not be reported.
 */
const talk = (load: string, playbackStart: number) => ({
  src: `/preview/~${load}/talk.mp4`,
  playbackStart,
  playbackRate: 2,
});

test('what an agent changed is told in the order of the film, a cut as a cut', () => {
  const before = [
    clip('talk', 0, 10, talk('a', 0)),
    clip('title', 6, 2),
    clip('same', 1, 1, talk('a', 0)),
    clip('old', 4, 1),
  ];
  // At rate 2 the first 4 seconds use 8 seconds of the source, so "rest" at 8.01 carries on within
  // a hundredth: a cut, with 4 + 6 still filling the old 10.
  const after = [
    clip('talk', 0, 4, talk('b', 0)),
    clip('rest', 4, 6, talk('b', 8.01)),
    clip('title', 7, 2),
    clip('same', 1, 1, talk('b', 0)),
  ];
  const differences = diffClips(before, after);
  expect(differences.map(({ caption }) => caption)).toEqual([
    'talk is cut in parts',
    'old is gone',
    'rest comes in at 0:04.0',
    'title now starts at 0:07.0',
  ]);
  expect(differences[0]).toMatchObject({ continued: 6 });
});

test('a clip of a scene that is mounted twice lies in the mount that is on at its time', () => {
  const mounts = [
    clip('first', 0, 3, { compositionSrc: 's.html' }),
    clip('second', 5, 3, { compositionSrc: 's.html' }),
  ];
  expect(sceneOfClip(clip('word', 6, 1, { sourceFile: 's.html' }), mounts)?.key).toBe('second');
  expect(sceneOfClip(clip('word', 6, 1), mounts)).toBeUndefined();
});

// Element rows are resolved against one clip, on from 7 to 8. Playhead 7.5 lies in it and wins
// over its start; playhead 3 does not, so the answer is 7. No clip matches ".other", which leaves
// the target's own start.
test.each([
  { moment: 2, target: { kind: 'range', start: 5, end: 6 }, time: 2 },
  { target: { kind: 'element', selector: '#title', label: 'x', start: 1 }, time: 7 },
  { playhead: 7.5, moment: 7, target: { kind: 'element', selector: '#title', label: 'x', start: 7 }, time: 7.5 },
  { playhead: 3, target: { kind: 'element', selector: '#title', label: 'x' }, time: 7 },
  { target: { kind: 'element', selector: '.other', label: 'x', start: 1 }, time: 1 },
  { target: { kind: 'cuts', cuts: [] }, time: null },
  { target: null, time: null },
] as const)('a request about $target is about $time', ({ time, ...job }) => {
  expect(momentOfTarget(job as never, [clip('a', 7, 1, { domId: 'title' })])).toBe(time);
});
