/*
 * Cuts, groups and ungroups elements in small pages of markup, then compares the text that comes
 * back or the timing read from it. The common thread is that an edit must not change what is seen
 * or heard: media position, tweens, style rules and references to other clips have to be carried
 * over to the new elements. Most expected numbers follow from the start, duration, rate and split
 * time in the input. Refused edits are checked too: a cut gives null, grouping an `error`, and
 * ungrouping the same page back.
 */
import { expect, test } from 'vitest';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { timedElementsOf } from '../timing/timedElements.ts';
import { cutElement } from './cutElement.ts';
import { unwrapGroup, wrapElements } from './groupElements.ts';

/**
 * The rule for `#ab` is there to catch a replacement that takes `#a` for the start of a longer id.
 * The tween runs from second 1 to second 3 without easing, so its value at any split is a simple
 * fraction.
 */
const page = (body: string) => `<style>#a { color: red } #ab {} p#a::after, b { left: 0 }</style>
<div data-composition-id="main">
  ${body}
</div>
<script>const tl = gsap.timeline();
tl.to("#a", { x: 8, duration: 2, ease: "none" }, 1);</script>`;

test('both halves of a cut clip play on as the whole one did', () => {
  const clip =
    '<video id="a" data-vna-id="vna-1" src="a.mp4" data-start="1" data-duration="4" data-media-start="2" data-playback-rate="2" data-fade-in="1" data-fade-out="1" data-transition="wipe"></video>';
  const next = '<p id="next" data-start="a + 0.5"></p>';
  // A rule left behind for the id that the new half is about to get; it would hide that half if it
  // stayed.
  const stale = '<style>#b { opacity: 0 }</style>';
  const request = { target: { id: 'a' }, splitTime: 2, newId: 'b' };
  const { html, newId } = cutElement(page(`${clip}\n  ${next}\n  ${stale}`), request)!;
  expect(newId).toBe('b');
  expect(html).not.toContain('opacity: 0');
  // One second of the clip has played at the split, at double rate, so the second half starts at 2
  // + 1 * 2 = 4 in the media. The fade-in and the transition belong to the first half, the
  // fade-out to the second. What followed the end of `a` now has to follow `b`.
  expect(html).toContain(
    '<video id="a" data-vna-id="vna-1" src="a.mp4" data-start="1" data-duration="1" data-media-start="2" data-playback-rate="2" data-fade-in="1" data-transition="wipe" data-room="a"></video>\n' +
      '  <video id="b" src="a.mp4" data-start="2" data-duration="3" data-media-start="4" data-playback-rate="2" data-fade-out="1" data-room="a"></video>\n' +
      '  <p id="next" data-start="b + 0.5"></p>',
  );
  expect(html).toContain(':is(#a, #b) { color: red } #ab {} p:is(#a, #b)::after, b { left: 0 }');
  // At second 2 the tween is halfway from 0 to 8, so the new half starts from 4 and has one second
  // left.
  expect(html).toContain('tl.fromTo("#b", { x: 4 }, { x: 8, duration: 1, ease: "none" }, 2);');
});

// The first tween list names both elements, the second loop gives each its own time, and the third
// has a further statement in its body, where a loop over the new half alone is expected.
test.each([
  ['tl.from(["#a", "#c"], { opacity: 0 });', 'tl.from(["#b"], { opacity: 0 }, 0);'],
  ['["#a", "#c"].forEach((one, at) => tl.from(one, { opacity: 0 }, at));', 'tl.from("#c", { opacity: 0 }, 1);'],
  ['["#a", "#c"].forEach((one) => { count(); tl.from(one, {}, 0); });', '["#b"].forEach('],
])('what a clip enters with does not enter once more when the clip is cut: %s', (tweens, written) => {
  const clips = '<p id="a" data-start="0" data-duration="4"></p><p id="c"></p>';
  // The pattern takes the rest of the line, closing script tag included, so the tag is put back
  // with the new tweens.
  const html = page(clips).replace(/tl\.to.*/, `${tweens}</script>`);
  const cut = cutElement(html, { target: { id: 'a' }, splitTime: 3, newId: 'b' })!.html;
  expect(cut).toContain(written);
  // A second mention of `#c` would animate an element that was not cut twice.
  expect(cut.match(/"#c"/g)).toHaveLength(1);
});

// In floating point 1.1 + 2.2 is slightly more than 3.3, so a bare comparison would find a sliver
// of the clip after the split.
test('no half is left over where a clip ends, though its end is no round number', () => {
  const clip = '<p id="a" data-start="1.1" data-duration="2.2"></p>';
  expect(cutElement(clip, { target: { id: 'a' }, splitTime: 3.3, newId: 'b' })).toBeNull();
});

test('the second half goes on with the speed and the loudness that the first had come to', () => {
  const automation = {
    version: 1,
    lanes: [
      { target: 'rate', points: [{ t: 0, v: 2 }] },
      {
        target: 'volume',
        points: [
          { t: 0, v: 0 },
          { t: 4, v: 1 },
        ],
      },
    ],
  };
  const clip = `<audio id="a" data-start="0" data-duration="4" data-automation='${JSON.stringify(automation)}'></audio>`;
  const { html } = cutElement(clip, { target: { id: 'a' }, splitTime: 1, newId: 'b' })!;
  const half = new HtmlDocument(html).getElementById('b')!;
  // One second at the rate of 2 from the lane has used up two seconds of media.
  expect(half.getAttribute('data-media-start')).toBe('2');
  // Lane times count from the start of the clip: the line from 0 to 1 over 4 seconds is at 0.25
  // after one, and its last point moves from 4 to 3.
  expect(JSON.parse(half.getAttribute('data-automation')!).lanes[1].points).toEqual([
    { t: 0, v: 0.25 },
    { t: 3, v: 1 },
  ]);
});

test('each half of a cut container has the sound of its own time, and what follows a sound follows its end', () => {
  const html = page(`<div id="a" data-start="0" data-duration="6">
    <audio id="early" data-start="0" data-duration="1"></audio>
    <video id="talk" data-start="1" data-duration="3" data-media-start="5" data-has-audio="true"></video>
    <audio id="late" data-start="talk" data-duration="1"></audio>
    <div id="scene" data-composition-src="s.html" data-start="1" data-duration="2"></div>
  </div><p id="next" data-start="talk"></p>`);
  const cut = new HtmlDocument(cutElement(html, { target: { id: 'a' }, splitTime: 2, newId: 'b' })!.html);
  // The two containers and whatever is muted are left out, so the list holds only what counts for
  // the sound and the clip after it.
  const heard = timedElementsOf(cut).filter(({ element }) => !element.matches('#a, #b, [muted]'));
  // `talk` runs from 1 to 4 and is split into 1 to 2 and 2 to 4, the latter from 5 + 1 = 6 in its
  // media. `late` and `next` still start at 4, where the whole `talk` ended. `next` has no end,
  // which `join` writes as nothing.
  expect(heard.map(({ element, start, end, mediaStart }) => [element.id, start, end, mediaStart].join())).toEqual([
    'early,0,1,0',
    'talk,1,2,5',
    'scene,1,2,0',
    'talk-2,2,4,6',
    'late-2,4,5,0',
    'scene-2,2,3,1',
    'next,4,,0',
  ]);
});

// Both ends of the clip are refused as well, since a cut there would leave a half without length.
test.each([0.5, 1, 5, 9])('a clip from 1 to 5 is not cut at %d', (splitTime) => {
  const html = page('<p id="a" data-start="1" data-duration="4"></p>');
  expect(cutElement(html, { target: { id: 'a' }, splitTime, newId: 'b' })).toBeNull();
});

test('grouped elements stay where they are, and come back out of the group as they were', () => {
  const html =
    '<main>\n  <p id="a" style="left: 10px; top: 20px">x</p>\n  <i></i>\n  <p id="b" style="left: 40px; top: 60px">y</p>\n</main>';
  const [a, b] = [{ id: 'a' }, { id: 'b' }];
  // The targets are given in reverse on purpose: the group has to hold them in the order of the
  // page. Positions become relative to the box, so `b` goes from 40, 60 to 30, 40.
  const grouped = wrapElements(html, {
    targets: [b, a],
    groupId: 'Group 1',
    bbox: { left: 10, top: 20, width: 100, height: 50 },
    rebases: [
      { target: a, left: 0, top: 0, track: 2 },
      { target: b, left: 30, top: 40 },
    ],
  });
  if ('error' in grouped) throw new Error(grouped.error);
  expect(grouped.html).toBe(
    '<main>\n  <i></i>\n  <div id="Group 1" data-vna-group="" style="position: absolute; left: 10px; top: 20px; width: 100px; height: 50px">\n' +
      '<p id="a" style="left: 0px; top: 0px" data-track-index="2">x</p>\n<p id="b" style="left: 30px; top: 40px">y</p>\n</div>\n</main>',
  );
  const back = unwrapGroup(grouped.html, { id: 'Group 1' });
  // The centre is 10 + 100 / 2 and 20 + 50 / 2.
  expect(back).toMatchObject({ unwrapped: true, unwrappedGroupId: 'Group 1', groupCenter: { cx: 60, cy: 45 } });
  expect(back.html).toContain('<p id="b" style="left: 40px; top: 60px">y</p>');
  expect(unwrapGroup(html, a)).toEqual({ html, unwrapped: false });
  // Here `b` sits inside another element, so no single parent could take the group.
  const apart = wrapElements('<p id="a"></p><i><p id="b"></p></i>', {
    targets: [a, b],
    groupId: 'g',
    bbox: { left: 0, top: 0, width: 0, height: 0 },
    rebases: [],
  });
  expect(apart).toEqual({ error: 'grouped elements must share a single parent' });
});

test('what moved a group moves its members when it is taken apart', () => {
  const html = `<style>#g { opacity: 0.5 } :is(#g, #copy) { color: red } #g p, b { top: 0 } b { left: 0 }</style>
<main><div id="g" data-vna-group="" style="left: 10px; top: 0px; width: 100px; height: 40px"><p id="a" style="left: 5px; top: 0px">x</p><i>y</i></div><b id="g-2"></b></main>
<script>const tl = gsap.timeline();
tl.to("#g", { rotation: 90, duration: 2 }, 1);</script>`;
  const { html: apart } = unwrapGroup(html, { id: 'g' });
  expect(apart).not.toMatch(/"#g"|#g \{/);
  expect(apart).toContain(':is(#g, #copy) { color: red } #g p, b { top: 0 } b { left: 0 }');
  // The group is gone, so each member gets its tween.
  expect(apart).toContain('tl.to("#a", { rotation: 90, duration: 2 }, 1);');
  // Members must turn about the centre of the group, not their own. That centre is at 50, 20 in
  // the group, and `a` lies 5 from the left, which leaves 45, 20.
  expect(apart).toContain('tl.set("#a", { transformOrigin: "45px 20px" }, 0);');
  // The second member has no id and needs one for its tween; `g-2` is already taken on this page.
  expect(apart).toContain('tl.to("#g-2-2", { rotation: 90, duration: 2 }, 1);');
});

test('a tween that is chained to the registration of its timeline moves the second half too', () => {
  const box = '<div id="a" data-start="0" data-duration="3"><p id="w"></p></div>';
  // No variable holds this timeline, so the added tween has to reach it through the place where it
  // is registered.
  const script = '<script>window.__timelines.f = gsap.timeline().to("#w", { x: 5, duration: 3 }, 0);</script>';
  const { html } = cutElement(box + script, { target: { id: 'a' }, splitTime: 1, newId: 'b' })!;
  expect(html).toContain('window.__timelines.f.to("#w-2", { x: 5, duration: 3 }, 0);');
});

test('the second half of a loop goes on in its turn, and turns round to where the first did', () => {
  const clip =
    '<video id="a" loop data-start="0" data-duration="9" data-media-start="1" data-playback-rate="2"></video>';
  const { html } = cutElement(clip, { target: { id: 'a' }, splitTime: 4, newId: 'b' })!;
  const half = new HtmlDocument(html).getElementById('b')!;
  // Four seconds at double rate make 8 seconds of media. They go into the loop offset, and the
  // media start stays at 1, because the loop turns round to it; a start of 9 would skip the
  // beginning on each later turn.
  expect(['data-media-start', 'data-loop-offset'].map((name) => half.getAttribute(name))).toEqual(['1', '8']);
});
