/*
 * Runs small HTML texts through lintComposition and compares the codes of the findings, and in one
 * test also their places. The helpers film, animated, styled and scripted build the texts, so that
 * a row can show just the thing it is about. Tables of rows share one check each, which goes
 * through codes. Lists are compared whole, so an extra finding, a lost repeat or another order
 * fails a row. The last table hands texts of the same sort to checkStaticContract, which answers
 * with one reason or null.
 */
import { expect, test } from 'vitest';
import { checkStaticContract } from '../compile/staticContract.ts';
import type { LintOptions } from './finding.ts';
import { lintComposition } from './lintComposition.ts';

/**
 * The root declares an id, a size and data-no-timeline, so a row about something else gets no
 * finding for these. An empty root argument also takes away the duration of 10 seconds. What comes
 * as after stands behind the closing tag, outside of the film.
 */
const film = (body: string, root = 'data-duration="10"', after = '') =>
  `<div id="film" data-composition-id="film" data-width="1920" data-height="1080" data-no-timeline ${root}>\n${body}</div>${after}`;
/**
 * The script runs between the making of tl and its registration under film, the same name as the
 * root's data-composition-id. With the library tag in front, neither gsap_library_missing nor
 * missing_timeline_registry gets in the way of what a row is about.
 */
const animated = (script: string, body = '') =>
  film(
    body,
    'data-duration="10"',
    `<script src="gsap.min.js"></script><script>const tl = gsap.timeline({ paused: true }); ${script}; window.__timelines = { film: tl };</script>`,
  );

async function codes(html: string, options?: LintOptions) {
  const { findings } = await lintComposition(html, options);
  // Repeats and order stay as the linter gave them; the tables rely on both.
  return findings.map(({ code }) => code);
}

interface Row {
  /**
   * Fills $why in the title of the test.
   */
  why: string;
  html: string;
  codes: string[];
  /**
   * Left out, it arrives as undefined, and lintComposition falls back to its empty default.
   */
  options?: LintOptions;
}
/**
 * For pages that another page mounts: such a root may leave out its width and height, which a film
 * may not.
 */
const scene = { isSubComposition: true };

// A timeline counts as registered when the registry is reached through another variable, as in
// all.film, but not when it just sits in tl. Where a root and the element inside it both say
// nothing about a timeline, the code is expected twice.
test.each<Row>([
  { why: 'an empty text', html: '', codes: ['missing_composition_id'] },
  { why: 'a page without a composition', html: '<div id="film"></div>', codes: ['missing_composition_id'] },
  { why: 'something before the film', html: `<p>hello</p>${film('')}`, codes: [] },
  {
    why: 'a film without a height',
    html: '<div data-composition-id="a" data-width="9" data-no-timeline></div>',
    codes: ['missing_composition_dimensions'],
  },
  {
    why: 'a scene takes the size of its mount',
    html: '<template><div data-composition-id="a" data-no-timeline></div></template>',
    options: scene,
    codes: [],
  },
  {
    why: 'no timeline, and nobody says so',
    html: '<div data-composition-id="a" data-width="9" data-height="9"><i data-composition-id="b"></i></div>',
    codes: ['missing_data_no_timeline', 'missing_data_no_timeline'],
  },
  {
    why: 'a timeline that is put into the registry by another name',
    html: film(
      '',
      '',
      '<script src="gsap.js"></script><script>const all = (window.__timelines ??= {}); all.film = gsap.timeline()</script>',
    ),
    codes: [],
  },
  {
    why: 'a timeline that nobody registers',
    html: film('', '', '<script src="gsap.js"></script><script>const tl = gsap.timeline()</script>'),
    codes: ['missing_timeline_registry'],
  },
])('structure: $why', async ({ html, options, codes: expected }) => {
  expect(await codes(html, options)).toEqual(expected);
});

// The film lasts 10 seconds. A clip from 8 for 2.01 ends at 10.01, which is let pass; one for 3
// ends at 11 and is reported. The start "a + 1" counts from the end of a: 2 + 5 + 1 = 8, and 3
// more make 11 again. Caption tracks 1 and 01 are expected to give the finding although they are
// equal as numbers.
test.each<Row>([
  {
    why: 'old names',
    html: film(
      '<p data-start="1" data-layer="1" data-end="3"></p><p data-start="1" data-duration="2" data-end="3"></p>',
    ),
    codes: ['deprecated_data_layer', 'deprecated_data_end'],
  },
  { why: 'captions on tracks 1 and 01', html: film(caption('1') + caption('01')), codes: ['multiple_caption_tracks'] },
  {
    why: 'captions that do not say so',
    html: film('<i data-composition-id="captions" data-composition-src="c.html" data-start="0"></i>'),
    codes: ['caption_track_kind_missing'],
  },
  {
    why: 'a kind written with capitals and a blank',
    html: film(
      '<i data-composition-id="captions" data-composition-src="c.html" data-start="0" data-track-kind="CAPTIONS "></i>',
    ),
    codes: [],
  },
  {
    why: 'a clip in a clip, both seen',
    html: film(nested(0, 9, 8, 2)),
    codes: ['nested_structure_needs_subcomposition'],
  },
  {
    why: 'a clip that starts when the one around it ends',
    html: film(nested(0, 5, 5, 2)),
    codes: ['nested_structure_needs_subcomposition', 'nested_clip_never_visible'],
  },
  {
    why: 'a clip without a length',
    html: film('<p data-start="1"></p><video muted data-start="1"></video>'),
    codes: ['timeline_element_missing_timing'],
  },
  { why: 'a clip up to the end of the film', html: film('<p data-start="8" data-duration="2.01"></p>'), codes: [] },
  {
    why: 'a clip past it',
    html: film('<p data-start="8" data-duration="3"></p>'),
    codes: ['clip_ends_past_root_duration'],
  },
  {
    why: 'a clip that follows another past it, in a template',
    html: `<template>${film('<p id="a" data-start="2" data-duration="5"></p><p data-start="a + 1" data-duration="3"></p>')}</template>`,
    codes: ['clip_ends_past_root_duration'],
  },
])('timing: $why', async ({ html, codes: expected }) => {
  // This check passes no options on, so an options field in a row above would have no effect.
  expect(await codes(html)).toEqual(expected);
});

function caption(track: string) {
  return `<p data-track-kind="captions" data-start="0" data-duration="1" data-track-index="${track}"></p>`;
}
/**
 * Both rows start the outer clip at 0, so its length is also its end. An inner start of 8 lies
 * before the end at 9 and can be seen; a start of 5 with an end at 5 leaves nothing to see.
 */
function nested(start: number, length: number, innerStart: number, innerLength: number) {
  return `<section data-start="${start}" data-duration="${length}"><p data-start="${innerStart}" data-duration="${innerLength}"></p></section>`;
}

// The kind of a file is read from the path, in any case and with escapes decoded: a.PNG?x=1.mp4 is
// a picture and b%2Emp4?v=c.png a video. A blob address and a name without an ending are not
// judged. The fourth start in the scene row closes its own quote to smuggle in a second attribute.
// Linked times compare as numbers, so 1 equals 1.0, and a missing media start equals 0. HTML
// ignores the slash that seems to close the first audio group, so the elements after it land
// inside.
test.each<Row>([
  {
    why: 'files of the wrong kind',
    html: film(
      '<video muted src="a.PNG?x=1.mp4"></video><img src="https://a.example/b%2Emp4?v=c.png"><video muted src="blob:x.png"></video><img src="photo">',
    ),
    codes: ['media_src_kind_mismatch', 'media_src_kind_mismatch'],
  },
  {
    why: 'times in a scene that may count from the film',
    html: film(
      ['0', '2.5', 'intro + 1', '2.5" data-vna-media-start-basis="local']
        .map((start) => `<audio data-start="${start}"></audio>`)
        .join(''),
    ),
    options: scene,
    codes: ['nested_media_start_basis_ambiguous'],
  },
  {
    why: 'videos that do not tell whether they are heard, or tell it twice',
    html: film(
      '<video data-start="0"></video><video data-start="" ></video><video muted data-start="0" data-has-audio="true"></video>',
    ),
    codes: ['video_missing_muted', 'video_muted_with_declared_audio'],
  },
  {
    why: 'a script that changes the file of a clip',
    html: film(
      '<video muted id="v"></video><img id="p">',
      '',
      '<script>const v = document.getElementById("v"); v.src = "b.mp4"; document.querySelector("#p").src = "c.png";</script>',
    ),
    codes: ['media_runtime_src_mutation'],
  },
  {
    why: 'sound documents that cannot be read',
    html: film(
      `<audio data-automation="{}"></audio><audio data-fx-chain='{"version":1,"nodes":[{"type":"echo"}]}'></audio><audio data-fx-chain=""></audio>`,
    ),
    codes: ['audio_attribute_unreadable', 'audio_attribute_unreadable'],
  },
  {
    why: 'a gain that a tween replaces',
    html: animated(
      'tl.to("#a", { volume: 1, duration: 2 }, 0); tl.to("#ab", { x: 1 }, 0)',
      '<audio id="a" data-volume="2"></audio><audio id="ab" data-volume="2"></audio>',
    ),
    codes: ['audio_volume_tween_overrides_gain'],
  },
  {
    why: 'a speed ramp on a picture',
    html: film(`<p data-automation='{"version":1,"lanes":[{"target":"rate","points":[]}]}'></p>`),
    codes: ['speed_ramp_on_non_media'],
  },
  {
    why: 'linked clips: one alone, two apart, two alike',
    html: film(
      '<p data-link="a"></p><p data-link="b" data-start="1" data-duration="1"></p><p data-link="b" data-start="2" data-duration="1"></p><p data-link="c" data-start="1" data-duration="1"></p><p data-link="c" data-start="1.0" data-duration="1" data-media-start="0"></p>',
    ),
    codes: ['linked_clip_orphan', 'linked_clips_out_of_sync'],
  },
  {
    why: 'a bus that swallows the page, and one that nobody is on',
    html: film(
      '<vna-audio-group id="used" data-start="1" /><audio data-audio-group="used"></audio><vna-audio-group id="idle"></vna-audio-group>',
    ),
    codes: ['audio_group_no_members', 'audio_group_timing_attrs', 'audio_group_holds_elements'],
  },
  {
    why: 'a carve against single clips',
    html: film(
      `<vna-audio-group id="g"></vna-audio-group><audio data-fx-carve='{"sources":["a","b","g"]}'></audio><audio data-fx-carve='{"sources":["a","g"]}'></audio>`,
    ),
    codes: ['audio_carve_ungrouped_sources'],
  },
  {
    why: 'visual effects that nothing can have',
    html: film(
      `<p data-vfx='{"version":1,"nodes":[]}'></p><img data-vfx='{"version":1,"nodes":[{"type":"glow"}]}'><img data-vfx='{"version":1,"nodes":[{"type":"bloom"}]}'>`,
    ),
    codes: ['visual_effects_unreadable', 'visual_effects_unreadable'],
  },
  {
    why: 'grades',
    html: film(
      `<p data-color-grading="soft"></p><img data-color-grading="soft"><img data-color-grading="{"><img data-color-grading='{"adjust":{"exposure":3,"contrast":0.2},"palette":["#fff"]}'>`,
    ),
    codes: [
      'color_grading_non_media',
      'color_grading_invalid_json',
      'color_grading_invalid_structure',
      'color_grading_invalid_structure',
    ],
  },
])('media and sound: $why', async ({ html, options, codes: expected }) => {
  expect(await codes(html, options)).toEqual(expected);
});

/**
 * The style stands before the root, so its rules can reach html and body as well as the film.
 */
const styled = (css: string, body = '') => `<style>${css}</style>${film(body)}`;

// Two :where(#a) rules give one finding; the !important rule and the selector that also holds a
// real #c give none. Of the transitions, none and 0s do not count, while .3s in the style and 1s
// on the element give one finding each. The root has the id film but no such class, so .film does
// not mean it. The body of 1080 by 1920 clashes with the root's 1920 by 1080.
test.each<Row>([
  {
    why: 'an id without the weight of an id, once however often',
    html: styled(':where(#a) { left: 0 } :where(#a) { top: 0 } [id="b"] { top: 0 !important } #c[id="c"] { top: 0 }'),
    codes: ['id_override_reduced_specificity'],
  },
  {
    why: 'transitions',
    html: styled(
      'p { transition: all .3s } b { transition: none } i { transition: opacity 0s }',
      '<p style="transition-duration: 1s"></p>',
    ),
    codes: ['css_transition_used', 'css_transition_used'],
  },
  { why: 'behind everything', html: styled('p { z-index: -1 } b { z-index: 0 }'), codes: ['negative_z_index'] },
  {
    why: 'zoom of the whole film',
    html: styled('html > body:nth-child(2) { zoom: 150% }'),
    codes: ['root_zoom_rescales_a_fixed_canvas'],
  },
  { why: 'zoom of something in it', html: styled('#film .card, .film { zoom: 2 } #film { zoom: 1 }'), codes: [] },
  {
    why: 'a canvas larger than tools look at',
    html: '<div data-composition-id="a" data-width="5000px" data-height="4096" data-no-timeline></div>',
    options: scene,
    codes: ['composition_exceeds_inspection_viewport_cap'],
  },
  {
    why: 'a scene that is styled by its own class',
    html: '<style>.card .title { top: 0 } .title .card { top: 0 }</style><div class="card" data-composition-id="a" data-no-timeline></div>',
    options: scene,
    codes: ['subcomposition_root_styled_by_class'],
  },
  {
    why: 'a body of another size',
    html: styled('html, body { width: 1080px; height: 1920px }'),
    codes: ['root_size_differs_from_page'],
  },
  {
    why: 'a dash hidden right at the end of its path',
    html: film(
      ['round', 'butt']
        .map(
          (cap) =>
            `<svg><path pathLength="100" stroke-dasharray="100" stroke-dashoffset="100" stroke-linecap="${cap}"/></svg>`,
        )
        .join(''),
    ),
    codes: ['svg_round_cap_hidden_dash'],
  },
])('styles: $why', async ({ html, options, codes: expected }) => {
  expect(await codes(html, options)).toEqual(expected);
});

/**
 * The attributes go into the script tag, where a type such as text/template or importmap decides
 * how the content is read.
 */
const scripted = (script: string, attributes = '') =>
  film('', 'data-duration="9"', `<script ${attributes}>${script}</script>`);
/**
 * Has what findPastedLibraries looks for: a comment with GSAP, then a call with this and a
 * function whose wrapper asks for define.amd. The random call sits in the second function and so
 * within the range of that call.
 */
const library =
  '/*! GSAP 3 */ (function (global, factory) { define.amd; })(this, function (exports) { crypto.randomUUID(); });';

// In the overlap row the first tween plays three times, from 0 to 3, so the one at 2.5 meets it on
// x. That one ends at 3.5, just when the last begins, which is no overlap, and y is another
// property. In the repeat row floor(a / b) - 1 can reach -1, which GSAP takes as endless;
// Math.max(0, ...) prevents that. For the missing library only the function called on the spot
// counts, not later, which nobody calls.
test.each<Row>([
  { why: 'a slip of the pen', html: scripted('const a = ;'), codes: ['invalid_inline_script_syntax'] },
  { why: 'text that is no script', html: scripted('const a = ;', 'type="text/template"'), codes: [] },
  {
    why: 'chance that the film has no hold of, beside clocks and numbers that follow its time',
    html: scripted('Math.random(); new Date(); performance.now(); self.crypto.getRandomValues(new Uint8Array(4))'),
    codes: ['non_deterministic_code'],
  },
  { why: 'those of a pasted library', html: scripted(library), codes: [] },
  {
    why: 'an import map with a comma too many',
    html: scripted('{"imports": {},}', 'type="importmap"'),
    codes: ['import_map_invalid'],
  },
  {
    why: 'an address from the root',
    html: film('<img src="/a.png"><img src="//b.example/a.png">'),
    codes: ['root_path_missing_in_preview'],
  },
  {
    why: 'a power of a wave',
    html: scripted('const shader = `void main() { float a = pow(cos(x * (y)), 2.0) + pow(abs(cos(x)), 2.0); }`'),
    codes: ['shader_unbounded_cosine_pow'],
  },
  {
    why: 'no library',
    html: scripted('function later() { gsap.to("p", {}) } (() => gsap.set("p", { x: 1 }))()'),
    codes: ['gsap_library_missing'],
  },
  {
    why: 'repeats that may go on for ever',
    html: animated(
      'tl.to("p", { x: 1, repeat: Math.floor(a / b) - 1 }).to("p", { x: 2, repeat: Math.max(0, Math.floor(a / b) - 1) }).to("b", { x: 2, repeat: Math.ceil(a / b) })',
    ),
    codes: ['gsap_repeat_ceil_overshoot', 'gsap_repeat_floor_unclamped'],
  },
  {
    why: 'two hands on one property',
    html: animated(
      'tl.to("#a", { x: 1, duration: 1, repeat: 2 }, 0).to("#a", { x: 5, duration: 1 }, 2.5).to("#a", { y: 5, duration: 1 }, 0).to("#a", { x: 9, duration: 1 }, 3.5)',
    ),
    codes: ['gsap_overlapping_tweens'],
  },
  {
    why: 'from nothing to nothing',
    html: animated(
      'tl.from("#a", { opacity: 0 }).from("#b", { opacity: 0 }).fromTo("#a2", { opacity: 0 }, { opacity: 1 })',
      '<p id="a" style="opacity: 0.0"></p><p id="a2" style="opacity: 0"></p>',
    ),
    codes: ['gsap_from_hidden_element'],
  },
])('scripts: $why', async ({ html, options, codes: expected }) => {
  expect(await codes(html, options)).toEqual(expected);
});

// Places count in the whole file, not within the style or the template, and a linked style counts
// from its own first line.
test('findings point at their place in the file, also in a template and in linked files', async () => {
  const html = `<!-- <p id="a" data-layer="1"> -->\r\n<template>\n <style>\n/* é */ b { z-index: -2 }</style><div data-composition-id="a" data-no-timeline>\n  <p id="a" data-layer="1"></p></div></template>`;
  const externalStyles = [{ href: 'a.css', content: 'p {}\np { z-index: -1 }' }];
  const { findings } = await lintComposition(html, {
    filePath: 'scenes/a.html',
    isSubComposition: true,
    externalStyles,
  });
  expect(findings.map(({ code, file, line, column, elementId }) => [code, file, line, column, elementId])).toEqual([
    ['deprecated_data_layer', 'scenes/a.html', 5, 3, 'a'],
    ['negative_z_index', 'scenes/a.html', 4, 13, undefined],
    ['negative_z_index', 'a.css', 2, 5, undefined],
  ]);
});

// Each text but the last lacks or breaks one thing that playing needs; film('') alone passes and
// gives null. The reasons are a vocabulary of their own: a script that cannot be parsed is
// invalid_script_syntax here and invalid_inline_script_syntax in the linter.
test.each([
  ['<p></p>', 'missing_composition_id'],
  ['<p data-composition-id="a" data-no-timeline></p>', 'missing_composition_dimensions'],
  [
    film('', '', '<script src="gsap.js"></script><script>const tl = gsap.timeline()</script>'),
    'missing_timeline_registry',
  ],
  [scripted('const a = ;'), 'invalid_script_syntax'],
  [film('<video data-start="0"></video>'), 'invalid_static_vantora_contract'],
  [film(''), null],
])('why %s cannot be played', async (html, reason) => {
  expect((await checkStaticContract(html)).failureReason).toBe(reason);
});
