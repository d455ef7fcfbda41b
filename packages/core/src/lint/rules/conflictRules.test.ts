/*
 * Runs the whole linter on one small page per table row and compares the codes found as an exact,
 * ordered list. A row therefore also fails when an unrelated rule reports something, so the shared
 * page has to stay free of other findings.
 */
import { expect, test } from 'vitest';
import { lintComposition } from '../lintComposition.ts';

const CENTRED = '#a { transform: translate(-50%, -50%) }';

// Near misses sit beside the hits: #a#a repeats the id on one element, and :is(#a, b) can match
// without it.
test.each([
  ['#a p :is(#a, #a.big) {}', '', ['selector_repeats_id']],
  ['#a#a, #a :is(#a, b) {}', '', []],
  ['[style*="visibility: hidden"] p {}', '', ['selector_uses_runtime_mark']],
  ['[style*="overflow: hidden"] p {}', '', []],
  ['p { mask-image: url(a.png) } #a { filter: drop-shadow(0 0 2px) }', '', ['drop_shadow_on_masked_element']],
  ['p { mask-image: url(a.png) } div { filter: drop-shadow(0 0 2px) }', '', []],
  [CENTRED, 'tl.to("#a", { xPercent: 20 })', ['gsap_replaces_css_centering']],
  [CENTRED, 'tl.to("#a", { x: 20 })', []],
  ['', 'const clip = document.querySelector("video"); clip.currentTime = 2', ['script_controls_timed_media']],
  ['', 'tl.pause()', []],
])('%s %s', async (css, script, codes) => {
  const { findings } = await lintComposition(`<style>${css}</style>
    <div data-composition-id="film" data-width="9" data-height="9"><p id="a"></p><video src="a.mp4" data-start="0" muted></video></div>
    <script src="gsap.js"></script><script>const tl = gsap.timeline(); ${script}; window.__timelines = { film: tl };</script>`);
  expect(findings.map(({ code }) => code)).toEqual(codes);
});
