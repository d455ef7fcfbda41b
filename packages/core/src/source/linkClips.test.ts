/*
 * Checks that a sound can leave its video and be merged back without loss, that drift between the
 * two is measured, and that a group of sounds is created once. The first and last tests share one
 * page, in which another element already holds the id that the sound would get.
 */
import { expect, test } from 'vitest';
import { speedRampOf, withSpeedRamp } from '../lanes/speedRamps.ts';
import { findLinkedPartner, proposeSync } from '../timing/clipSync.ts';
import { ensureAudioGroupElement } from './audioGroups.ts';
import { planDetachAudio, planMergeAudio } from './linkClips.ts';
import { openSource } from './openSource.ts';

const volume = { target: 'volume', points: [{ t: 0, v: 1 }] };
/**
 * Holds a volume lane and a speed ramp, so that a split can be seen to take the one from the video
 * and leave it the other.
 */
const automation = withSpeedRamp(JSON.stringify({ version: 1, lanes: [volume] }), 'slow-middle', {
  duration: 4,
  rate: 1,
})!;
const FILM = `<div data-composition-id="f">
  <video id="v" src="a.mp4" data-start="1" data-duration="4" data-volume="0.5" data-has-audio="true" data-automation='${automation}' loop></video>
  <p id="v-audio"></p>
</div>`;
const attributesOf = (html: string, id: string) =>
  Object.fromEntries(
    openSource(html)
      .find({ id })!
      .attrs.map(({ name, value }) => [name, value]),
  );

test('a sound leaves its video with all that is its own, both keep their speed, and merged it is as before', () => {
  const { html, audioId, linkId } = planDetachAudio(FILM, { target: { id: 'v' }, track: 3 })!;
  const [video, audio] = [attributesOf(html, 'v'), attributesOf(html, audioId)];
  expect(audio).toMatchObject({
    id: 'v-audio-2',
    'data-volume': '0.5',
    'data-link': linkId,
    'data-automation': automation,
    loop: '',
  });
  expect([video.muted, video['data-volume'], video['data-automation']!.includes('volume')]).toEqual([
    'true',
    undefined,
    false,
  ]);
  expect(speedRampOf(video['data-automation'])).toBe('slow-middle');

  const targets = { videoTarget: { id: 'v' }, audioTarget: { id: audioId } };
  expect(attributesOf(planMergeAudio(html, targets)!, 'v')).toEqual(attributesOf(FILM, 'v'));
  // Only the first a.mp4 is replaced, which is the video's, as the sound stands after it; the two
  // now play different files.
  expect(planMergeAudio(html.replace('a.mp4', 'b.mp4'), targets)).toBeNull();
});

test('a clip is brought in sync with the partner that it shares the most time with', () => {
  const clip = (tag: string, start: number, playbackStart = 0) => ({
    tag,
    start,
    duration: 4,
    playbackStart,
    syncOrigin: 'o',
  });
  const [sound, near] = [clip('audio', 0.5), clip('video', 1, 2)];
  // The sound runs from 0.5 to 4.5. It shares half a second with the video at 4 and 3.5 seconds
  // with the one at 1; the other audio shares all 4 but is no picture.
  expect(findLinkedPartner(sound, [clip('video', 4), near, clip('audio', 0.5)])).toBe(near);
  // At second t the sound is at t - 0.5 of its file and the picture at t + 1, hence 1.5. Moving
  // the sound by that much would start it at -1, while its file can be slipped from 0 to 1.5.
  expect(proposeSync(sound, near)).toEqual({ offset: 1.5, moveStart: null, slipMediaStart: 1.5 });
  // At different speeds no single shift keeps the two together.
  expect(proposeSync(sound, { ...near, playbackRate: 2 })).toBeNull();
});

test('a group of sounds gets its element once, under an id that is free', () => {
  const grouped = ensureAudioGroupElement(FILM, 'g', 'A "b"');
  expect(grouped).toBe(`${FILM}\n<vna-audio-group id="g" data-label="A &quot;b&quot;"></vna-audio-group>\n`);
  expect(ensureAudioGroupElement(grouped, 'g')).toBe(grouped);
  expect(() => ensureAudioGroupElement(FILM, 'v')).toThrow(
    'Cannot create audio group: id v is already used in this file',
  );
});
