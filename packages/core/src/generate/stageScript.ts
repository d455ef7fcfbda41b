/*
 * Writes the script that moves a film. Resting places, visibility and zoom are written as finished
 * statements and go ahead as the preamble, in that order; the elements' keyframes become tweens,
 * which the serializer sorts by start and writes after them. All of them share the variable tl,
 * which the preamble declares and the last line registers under the composition's id.
 */
import { idSelector } from '../contract/idSelector.ts';
import { CANVAS_DIMENSIONS } from '../facts/outputResolution.ts';
import type { TweenValues } from '../gsap/types.ts';
import { textLiteral, tweenStatementText } from '../gsap/writtenForms.ts';
import { keyframesToGsapAnimations, type ElementKeyframe } from './elementKeyframes.ts';
import { INDENT, serializeGsapAnimations } from './serializeTweens.ts';
import { ZOOM_CONTAINER_ID, type StageElement, type StageFilm } from './stageModel.ts';

/**
 * Four decimals, so that sums such as 0.1 + 0.2 are written as 0.3.
 */
const round = (value: number) => Math.round(value * 1e4) / 1e4;
const set = (id: string, properties: TweenValues, position: number) =>
  tweenStatementText(
    'tl',
    { targetSelector: idSelector(id), method: 'set', properties, position: round(position) },
    false,
  );

/** Lets the elements come, move and go, and the stage zoom. */
export function generateGsapTimelineScript(film: StageFilm): string {
  const framesOf = ({ id }: StageElement) => film.keyframes?.[id] ?? [];
  const before = [
    'const tl = gsap.timeline({ paused: true });',
    ...film.elements.flatMap((element) => initialTransform(element, framesOf(element))),
    ...film.elements.flatMap((element) => visibility(element, framesOf(element))),
    ...stageZoom(film),
  ];
  // The base must match the resting place set above, hence the same scale: keyframes are offsets
  // from x and y and factors of the scale.
  const tweens = film.elements.flatMap((element) =>
    keyframesToGsapAnimations(element.id, framesOf(element), element.startTime, {
      ...element,
      scale: scaleOf(element),
    }),
  );
  return serializeGsapAnimations(tweens, 'tl', {
    preamble: before.join(`\n${INDENT}`),
    postamble: `(window.__timelines ??= {})[${textLiteral(film.compositionId)}] = tl;`,
  });
}

/** A text is made larger by its font. */
const scaleOf = ({ type, scale = 1 }: StageElement) => (type === 'text' ? 1 : scale);

function initialTransform(element: StageElement, keyframes: readonly ElementKeyframe[]): string[] {
  const { id, type, x = 0, y = 0 } = element;
  const scale = scaleOf(element);
  // A keyframe within a millisecond of the element's start already places it, so no resting place
  // is written.
  const isPlaced = keyframes.some(
    ({ time, properties }) => Math.abs(time) <= 0.001 && ['x', 'y', 'scale'].some((name) => name in properties),
  );
  if (type === 'audio' || isPlaced) return [];
  if (scale !== 1) return [set(id, { x, y, scale }, 0)];
  return x !== 0 || y !== 0 ? [set(id, { x, y }, 0)] : [];
}

function visibility(
  { id, startTime, duration, opacity = 1 }: StageElement,
  keyframes: readonly ElementKeyframe[],
): string[] {
  // The earliest keyframe with an opacity counts even if it comes later than the start: the
  // element appears with that value, ahead of its own opacity.
  const [first] = keyframes.filter(({ properties }) => 'opacity' in properties).toSorted((a, b) => a.time - b.time);
  const seen: TweenValues = first || opacity !== 1 ? { opacity: first?.properties.opacity ?? opacity } : {};
  // The order matters for an element that starts at 0, where hiding and showing fall on the same
  // time and the later statement has to win.
  return [
    '// Element visibility',
    set(id, { visibility: 'hidden' }, 0),
    set(id, { visibility: 'visible', ...seen }, startTime),
    set(id, { visibility: 'hidden' }, startTime + duration),
  ];
}

function stageZoom({ zoomKeyframes = [], resolution }: StageFilm): string[] {
  const { width, height } = CANVAS_DIMENSIONS[resolution];
  const moves = zoomKeyframes
    .toSorted((a, b) => a.time - b.time)
    .map(({ time, zoom: { scale, focusX, focusY }, ease }, at, sorted) => {
      // Scaled from the top left corner, the focus lies at focus * scale; the shift brings it to
      // the middle. With a width of 1920, scale 2 and focus 100, x is 960 - 200 = 760.
      const properties = { scale, x: round(width / 2 - focusX * scale), y: round(height / 2 - focusY * scale) };
      // Each move starts at the keyframe before and ends at its own: times 0 and 2 give a set at 0
      // and a tween from 0 that lasts 2.
      const position = sorted[at - 1]?.time;
      if (position === undefined) return set(ZOOM_CONTAINER_ID, properties, time);
      const targetSelector = idSelector(ZOOM_CONTAINER_ID);
      return tweenStatementText('tl', {
        targetSelector,
        method: 'to',
        properties,
        duration: round(time - position),
        ease,
        position,
      });
    });
  return moves.length === 0 ? [] : ['// Stage zoom animations', ...moves];
}
