/*
 * Checks that holding a frame splits a clip, puts a still between the halves and shifts what
 * follows. The results are read both from the parsed page and from the raw text, since timeline
 * scripts have to move along with the attributes. Moments without a picture must give null from
 * the lookup and the edit alike.
 */
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { gsap } from 'gsap';
import { expect, test } from 'vitest';
import { findFrozenMoment, holdFrame } from './freezeFrame.ts';

/**
 * The video and audio share a link, so they are cut together. "last" is on the audio's track,
 * "other" on a track that neither uses.
 */
const film = `<style>video { opacity: 0.9 } #a { width: 100% }</style>
<div data-composition-id="film" data-duration="9">
  <video id="a" src="a.mp4" data-start="1" data-duration="6" data-media-start="2" data-playback-rate="2" data-link="l"></video>
  <audio id="s" src="a.mp3" data-start="1" data-duration="6" data-track-index="4" data-link="l"></audio>
  <p id="next" data-start="a + 0.5" data-duration="1">x</p>
  <p id="last" data-start="8" data-duration="1" data-track-index="4">y</p>
  <p id="other" data-start="4" data-duration="1" data-track-index="2">z</p>
</div>
<script>const tl = gsap.timeline(); tl.to("#last", { x: 1, duration: 1 }, 8); tl.to("#other", { x: 1, duration: 1 }, 4);</script>`;

const hold = (html: string, target: { id: string }, at: number) =>
  holdFrame(html, { target, at, holdSeconds: 2, image: 'assets/still.jpg', curveOf: gsap.parseEase });

test('a held picture stands between the halves of its clip, and what follows on their rows makes room', () => {
  // Two seconds into the clip at double speed is 4 seconds of file, after a media start of 2.
  expect(findFrozenMoment(film, { id: 'a' }, 3)).toEqual({ src: 'a.mp4', mediaSeconds: 6 });
  const { html, freezeId } = hold(film, { id: 'a' }, 3)!;
  const page = new HtmlDocument(html);
  const times = page.querySelectorAll('[data-start]').map((element) => {
    const { id } = element;
    return [id, element.getAttribute('data-start'), element.getAttribute('data-duration')].join(' ');
  });
  // "next" is timed from the end of a, so its reference has to pass to the second half. "last"
  // moves by the 2 held seconds, and "other" stays.
  expect(times).toEqual([
    'a 1 2',
    'a-freeze 3 2',
    'a-rest 5 4',
    's 1 2',
    's-rest 5 4',
    'next a-rest + 0.5 1',
    'last 10 1',
    'other 4 1',
  ]);
  expect(page.getElementById(freezeId)!.getAttribute('style')).toBe('opacity: 0.9; object-fit: contain');
  expect(html).toContain('data-composition-id="film" data-duration="11"');
  expect(html).toContain('tl.to("#last", { x: 1, duration: 1 }, 10); tl.to("#other", { x: 1, duration: 1 }, 4);');
  // The first half now runs from 1 to 3, so it can be held again at 2; the plain id is taken and
  // gets a number.
  expect(hold(html, { id: 'a' }, 2)!.freezeId).toBe('a-freeze-2');
});

// Both edges are refused, and so are moments a hundredth of a second inside them.
test.each([1, 1.01, 6.99, 7, 8])('a clip from 1 to 7 has no picture to hold at %d', (at) => {
  expect(findFrozenMoment(film, { id: 'a' }, at)).toBeNull();
  expect(hold(film, { id: 'a' }, at)).toBeNull();
});

// The first tween is over by 3. The second runs from 1 to 5 and is halfway, where power1.out has
// covered 0.75 of the way from 1 to 2.
test.each([
  ['has enlarged', 'scale: 1.5, duration: 1', 'scale: 1.5'],
  ['is enlarging', 'scale: 2, duration: 4, ease: "power1.out"', 'scale: 1.75'],
])('a video that an animation %s is held at that size', (_, motion, held) => {
  const enlarged = film.replace('gsap.timeline();', `gsap.timeline(); tl.to("#a", { ${motion} }, 1);`);
  expect(hold(enlarged, { id: 'a' }, 3)!.html).toContain(`tl.set("#a-freeze", { ${held} }, 0);`);
});
