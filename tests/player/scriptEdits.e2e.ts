/** Every tween of every film that we have is edited in every way. */
import { applyGsapMutation, type GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { parseGsapScriptAcornForWrite } from '@vantora/core/gsap/parseScript.ts';
import { hasOnlyFixedValues } from '@vantora/core/gsap/tweenValues.ts';
import type { GsapAnimation, TweenCall } from '@vantora/core/gsap/types.ts';
import { inlineScripts } from '@vantora/core/source/timelineScript.ts';
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { smallFilms } from './compositions.data.ts';
import { pageOfSmall } from './smallFilm.testkit.ts';

/**
 * The folders are read from the working directory each time, so a new film is covered without a
 * change here.
 */
const pages = [
  ...smallFilms.flatMap((film) => [pageOfSmall(film), ...Object.values(film.files ?? {})]),
  ...['app/resources', 'dev/films']
    .flatMap((folder) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => `${folder}/${name}`))
    .filter((file) => file.endsWith('.html'))
    .map((file) => readFileSync(file, 'utf8')),
];
/**
 * Each tween keeps its whole script and its place among the tweens of that script, by which it is
 * found again after an edit. A script that the parser gives nothing for adds no tweens.
 */
const tweens = pages
  .flatMap((html) => inlineScripts(html))
  .flatMap(({ text: script }) =>
    (parseGsapScriptAcornForWrite(script)?.located ?? []).map((tween, at) => ({ script, at, ...tween })),
  );

/**
 * The conditional type goes through the union member by member. Omit on the whole union would keep
 * only the fields that all mutations share. Mutations without an animationId fall out.
 */
type Change = GsapMutation extends infer One
  ? One extends { animationId: string }
    ? Omit<One, 'animationId'>
    : never
  : never;

const all = () => true;
const lasts = ({ method }: GsapAnimation) => method !== 'set';
const isPlain = (tween: GsapAnimation) => lasts(tween) && !tween.keyframes && !tween.arcPath;
/** An entrance whose values are worked out is left as it is: keyframes could not hold them. */
const takesKeyframes = (animation: GsapAnimation, call: TweenCall) =>
  isPlain(animation) && (animation.method === 'to' || hasOnlyFixedValues({ animation, call }));
/** A way that is told from where the thing stands has no points that could be bent. */
const movesBoth = (tween: GsapAnimation) =>
  isPlain(tween) &&
  tween.method === 'to' &&
  [tween.properties.x, tween.properties.y].every((to) => typeof to === 'number');
/**
 * Converting gives the keyframes 0 and 100, and the second change puts one between them. The tests
 * that move or remove a keyframe start from here.
 */
const keyed: Change[] = [
  { type: 'convert-to-keyframes' },
  { type: 'add-keyframe', percentage: 37, properties: { x: 7 } },
];
/**
 * Names percentages only, since toMatchObject passes over fields that are not named. It does
 * compare the length of arrays, so (0, 100) also says that 37 is gone.
 */
const keyedAt = (...percentages: number[]) => ({
  keyframes: { keyframes: percentages.map((percentage) => ({ percentage })) },
});

// Each row holds a name, the changes in their order, the tweens that they suit and what the parser
// should read afterwards.
test.each<[string, Change[], (tween: GsapAnimation, call: TweenCall) => boolean, object]>([
  ['a value', [{ type: 'update-property', property: 'skewY', value: 7 }], all, { properties: { skewY: 7 } }],
  ['a length', [{ type: 'update-meta', updates: { duration: 1.75 } }], lasts, { duration: 1.75 }],
  ['an ease', [{ type: 'update-meta', updates: { ease: 'sine.in' } }], isPlain, { ease: 'sine.in' }],
  ['a start', [{ type: 'update-meta', updates: { position: 0.77 } }], ({ global }) => !global, { position: 0.77 }],
  [
    'a value less',
    [{ type: 'remove-property', property: 'opacity' }],
    ({ properties }) => 'opacity' in properties,
    { properties: expect.not.objectContaining({ opacity: expect.anything() }) },
  ],
  ['a new keyframe', keyed, takesKeyframes, keyedAt(0, 37, 100)],
  ['a moved keyframe', [...keyed, { type: 'move-keyframe', from: 37, to: 60 }], takesKeyframes, keyedAt(0, 60, 100)],
  ['a keyframe less', [...keyed, { type: 'remove-keyframe', percentage: 37 }], takesKeyframes, keyedAt(0, 100)],
  [
    'a bent path',
    [...keyed.slice(0, 1), { type: 'set-arc-path', enabled: true }],
    movesBoth,
    { arcPath: { enabled: true } },
  ],
])('%s reads back, and all that lies outside its call stays', (_, changes, fits, expected) => {
  const tweenAt = (script: string, at: number) => parseGsapScriptAcornForWrite(script)!.located[at]!.animation;
  const fitting = tweens.filter(({ animation, call }) => fits(animation, call));
  // Without this a row whose condition suits no tween would pass with an empty loop.
  expect(fitting).not.toEqual([]);
  for (const { script, at, call } of fitting) {
    // The id is read from the text as it stands before each change, so a series of changes does
    // not depend on an id that outlives an edit.
    const edited = changes.reduce(
      (text, change) => applyGsapMutation(text, { ...change, animationId: tweenAt(text, at).id }),
      script,
    );
    const [before, after] = [script.slice(0, call.node.start), script.slice(call.node.end)];
    // The call itself may grow or shrink. In a script of 100 characters with the call from 40 to
    // 60, the first 40 and the last 40 have to stay. Counting from edited.length also holds when
    // nothing follows the call, where slice(-0) would give the whole text.
    expect([edited.slice(0, before.length), edited.slice(edited.length - after.length)]).toEqual([before, after]);
    expect(tweenAt(edited, at)).toMatchObject(expected);
  }
});
