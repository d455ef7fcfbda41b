/** Animations in plain words. */
import type { TweenValue, TweenValues } from '@vantora/core/gsap/types.ts';
import type { LayerAnimation } from '../../studio/animation/layerAnimations.ts';
import { easePresets } from '../../timeline/lanes/eases.data.ts';

/**
 * Keys are the names used in the script. A name that is not here is shown as it is written there.
 * Both opacity and autoAlpha read as Opacity, since GSAP's autoAlpha is opacity that also switches
 * visibility.
 */
const PROPERTIES: Readonly<Record<string, string>> = {
  x: 'Across',
  y: 'Down',
  z: 'Depth',
  xPercent: 'Across, in its own widths',
  yPercent: 'Down, in its own heights',
  opacity: 'Opacity',
  autoAlpha: 'Opacity',
  rotation: 'Turn',
  rotationX: 'Turn about X',
  rotationY: 'Turn about Y',
  scale: 'Scale',
  scaleX: 'Width scale',
  scaleY: 'Height scale',
  width: 'Width',
  height: 'Height',
  color: 'Colour',
  backgroundColor: 'Fill colour',
  borderRadius: 'Corners',
  letterSpacing: 'Letter spacing',
  fontSize: 'Size',
  filter: 'Filter',
  clipPath: 'Mask',
};
/** What can be added to an animation, with the value it then has. */
export const ADDABLE: Readonly<Record<string, TweenValue>> = {
  x: 0,
  y: 0,
  opacity: 1,
  rotation: 0,
  scale: 1,
  width: 400,
  height: 300,
  borderRadius: 0,
  letterSpacing: 0,
};

export const propertyLabel = (name: string): string => PROPERTIES[name] ?? name;
/**
 * Only the exact text matches. When it finds nothing, easeLabel asks again within the power2
 * family, so power3.out can be found as power2.out.
 */
const presetOf = (ease: string) => easePresets.find((preset) => preset.ease === ease);
/** What is a little softer or harder than one of the choices goes by its name. */
export const easeLabel = (ease: string): string =>
  (presetOf(ease) ?? presetOf(ease.replace(/^(?:power[13]|sine)\./, 'power2.')))?.label ?? ease;

/**
 * At most three decimals, and Number drops the zeros at the end: 0.12345 becomes 0.123s, and 2
 * becomes 2s and not 2.000s.
 */
const seconds = (time: number | null) => (time === null ? 'an unknown time' : `${Number(time.toFixed(3))}s`);
/**
 * No values give an empty string, which is falsy, so a caller can put other words in its place
 * with ||.
 */
const list = (values: TweenValues, between: string) =>
  Object.entries(values)
    .map(([name, value]) => `${propertyLabel(name).toLowerCase()}${between}${value}`)
    .join(', ');

/** A whole sentence, for whoever wants to know exactly. */
export function describeAnimation(animation: LayerAnimation, target: string): string {
  const { method, start, duration, keyframes, usualEase, isKeyframed } = animation;
  // The first keyframe is read as the start and the last as the end. With a single keyframe both
  // are the same one.
  const from = keyframes[0]?.properties ?? {};
  const to = keyframes.at(-1)?.properties ?? {};
  const ease = easeLabel(usualEase).toLowerCase();
  const begins = `Starting at ${seconds(start)}, over ${seconds(duration)},`;
  // This has to come before the switch. A tween with keyframes has a method too, and its branch
  // would tell only the first or last values and pass over those between.
  if (isKeyframed) return `${begins} ${describeKeyframes(animation, target)}`;
  switch (method) {
    // A set takes no time, so its sentence has neither a duration nor a curve.
    case 'set':
      return `At ${seconds(start)}, instantly set ${target}'s ${list(to, ' to ') || 'no properties yet'}.`;
    case 'from':
      return `${begins} ${target} enters from ${list(from, ' ') || 'no properties yet'} using a ${ease} curve.`;
    case 'fromTo':
      return `${begins} ${target} animates from [${list(from, ' ') || 'none'}] to [${list(to, ' to ')}] using a ${ease} curve.`;
    case 'to':
      return `${begins} animate ${target}'s ${list(to, ' to ') || 'no properties yet'} using a ${ease} curve.`;
  }
}

function describeKeyframes({ keyframes, values, ease, usualEase }: LayerAnimation, target: string): string {
  const properties = values.map((name) => propertyLabel(name).toLowerCase()).join(', ') || 'no properties yet';
  const count = `${keyframes.length} keyframe${keyframes.length === 1 ? '' : 's'}`;
  // An ease belongs to the stretch that leads to its keyframe, so the first one is left out: three
  // keyframes have two segments. A frame without an ease takes the usual one. If all agree, the
  // ease is named.
  const eases = new Set(keyframes.slice(1).map((frame) => frame.ease ?? usualEase));
  const [only] = eases;
  const segments =
    keyframes.length < 2
      ? ''
      : eases.size === 1
        ? `, each segment eased ${easeLabel(only!)}`
        : ', with per-keyframe easing';
  // The ease over the whole run is told apart from that of the segments, and left out when it is
  // none, as an even run changes nothing.
  const run = ease && ease !== 'none' ? `, across a ${easeLabel(ease)} run` : '';
  return `animate ${target}'s ${properties} through ${count}${segments}${run}.`;
}

/** What it looks like, in two words. */
export function nameAnimation({ method, keyframes, values, isKeyframed }: LayerAnimation): string {
  // The first test that fits gives the name, so the order of these lines matters: something that
  // enters with both y and opacity rises in, and does not fade in.
  if (isKeyframed) return `Moves through ${keyframes.length} keyframes`;
  if (method === 'set') return 'Is placed';
  const from = keyframes[0]?.properties ?? {};
  const to = keyframes.at(-1)?.properties ?? {};
  const by = (name: string) => Number((method === 'from' ? from : to)[name] ?? 0);
  if (method === 'from') {
    // On screen y grows downwards. A start at y 40 lies below the final place, so it rises; one at
    // -40 drops. A start of 0 is no move and goes on to the next test.
    if (by('y') !== 0) return by('y') > 0 ? 'Rises in' : 'Drops in';
    if (by('x') !== 0) return 'Slides in';
    if ('scale' in from) return Number(from.scale) < 1 ? 'Grows in' : 'Shrinks in';
    return 'opacity' in from || 'autoAlpha' in from ? 'Fades in' : 'Comes in';
  }
  // Fading out goes before moving: something that slides away while its opacity goes to 0 is named
  // for the fade.
  if (to.opacity === 0 || to.autoAlpha === 0) return 'Fades out';
  // A start that says nothing about opacity counts as fully visible, and so is no fade in.
  if (Number(from.opacity ?? from.autoAlpha ?? 1) === 0) return 'Fades in';
  // Only the first letter is tested, so xPercent and yPercent count as moving too.
  if (values.some((name) => /^[xyz]/.test(name))) return 'Moves';
  if (values.some((name) => name.startsWith('scale'))) return Number(to.scale ?? 1) < 1 ? 'Shrinks' : 'Grows';
  if (values.some((name) => name.startsWith('rotation'))) return 'Turns';
  // A single property is named, as in "Changes corners" for borderRadius. Several would make the
  // name too long, and leave just the verb.
  return values.length === 1 ? `Changes ${propertyLabel(values[0]!).toLowerCase()}` : 'Changes';
}
