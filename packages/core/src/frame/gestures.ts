import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { GestureChange, GestureEnd } from '@vantora/studio-contracts/preview/requests.ts';
import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';
import { insetClipPath, parseInsetClipPath } from '../contract/crop.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { isVisible, layoutOf, readRotateDegrees, seenBox, seenPart, type Geometry } from './geometry.ts';
import type { Handles } from './handles.ts';
import { readInline, writeInline } from './inlineStyle.ts';
import { animatedProperties, libraryOf, ownsTransform, valuesOf } from './library.ts';
import { measureMovement, readTranslate, round, translateText, type Translate } from './movement.ts';
import type { Answers } from './reading.ts';

interface Parts {
  page: Document;
  runtime: Runtime;
  handles: Handles;
  geometry: Geometry;
}

/** All that a gesture may touch, in the order in which it is written. */
const TOUCHED = [
  'position', 'left', 'top', 'right', 'bottom', 'margin-left', 'margin-top', 'margin-right', 'margin-bottom', 'translate', 'rotate', 'scale', 'display', 'width', 'height', 'min-width', 'min-height', 'max-width', 'max-height',
  'flex-basis', 'flex-grow', 'flex-shrink', 'clip-path',
]; // prettier-ignore
const MOVED_BY = ['x', 'y', 'xPercent', 'yPercent', 'left', 'top', 'translate', 'transform', 'motionPath'];
const TURNED_BY = ['rotation', 'rotate', 'rotationZ', 'transform', 'motionPath'];
const MOST_SNAP_BOXES = 64;

interface Held {
  element: HTMLElement;
  /** What the hand is seen to have hold of; it is the element itself, or lies in it. */
  part: HTMLElement;
  inline: [string, string | null][];
  /** Composition pixels that one pixel of `translate` moves the element by, along each axis. */
  perPixel: DOMMatrix;
  translate: Translate;
  /** Pixels of the sides that place it, where its transform is the animation's own. */
  sides?: { side: Side; property: string; pixels: number }[];
  /** Degrees by which the animation's own transform turns it, where it has one. */
  turn?: number;
  scale: number;
  /** Where its middle was, how large the layout has it, and how large it is seen, at which angle. */
  middle: Point;
  layout: Size;
  size: Size;
  angle: number;
  /** What `rotate` says now; the element's parents and transform may turn it further. */
  rotate: number;
  crop: ReturnType<typeof parseInsetClipPath>;
  isInline: boolean;
  /** The side that its parent stretches or squeezes, where it stands in a row or a column of others. */
  flexSide: 'width' | 'height' | null;
  /** Padding and border that a length of its own says nothing of. */
  frame: Size;
  /** What the hand has done to it so far. */
  by: GestureEnd['by'];
}

type Side = (typeof SIDES)[number];
const SIDES = ['left', 'top', 'right', 'bottom'] as const;

/**
 * The element follows the hand at once; the file is written by the page when the gesture has ended.
 *
 * `x` and `y` are pixels of the composition from where the gesture began, `width` and `height` the wanted size there,
 * `angle` the wanted angle, `insets` pixels of the element's own box, `scale` a factor to its size at the start.
 */
export function gestureRequests({ page, runtime, handles, geometry }: Parts) {
  const gestures = new Map<string, Held[]>();
  let count = 0;

  const { middleOf } = geometry;
  const setTurn = (element: Element, rotation: number) => libraryOf(page)?.set(element, { rotation, overwrite: false });

  /** A sentence where it would be written with numbers that mean nothing. */
  const hold = (element: HTMLElement): Held | string => {
    const part = seenPart(element);
    if (!part || part.getClientRects().length === 0) return 'Element has no measurable box.';
    const styles = getComputedStyle(element);
    const translate = readTranslate(styles.translate);
    const perPixel = measureMovement(element, geometry, translate);
    if (!perPixel) return 'Element movement response is too small to measure.';
    const { width, height } = layoutOf(part);
    return {
      element,
      part,
      inline: readInline(element, TOUCHED),
      perPixel,
      translate,
      ...(ownsTransform(page, element) && {
        sides: sidesOf(element, styles, animatedProperties(page, element)),
        turn: valuesOf(page, element, ['rotation']).rotation ?? 0,
      }),
      middle: middleOf(part),
      layout: { width, height },
      ...seenBox(part),
      scale: styles.scale === 'none' ? 1 : Number.parseFloat(styles.scale),
      rotate: readRotateDegrees(styles.rotate),
      crop: parseInsetClipPath(styles.clipPath, { width, height }),
      isInline: styles.display === 'inline',
      flexSide: flexSideOf(element),
      frame: frameOf(styles),
      by: { x: 0, y: 0, angle: 0, width: 0, height: 0 },
    };
  };

  /** What grows elsewhere than to its lower right, or turns about another point than its middle, is put where the hand wants it. */
  const settle = (held: Held, { x = 0, y = 0, width, height }: GestureChange) => {
    const { middle, size, by, perPixel, element, part, layout, angle } = held;
    const now = middleOf(part);
    // Words that wrap anew make their box higher by themselves: its upper edge stays.
    const grown = (side: 'width' | 'height') => ((layoutOf(part)[side] / layout[side] || 1) - 1) * size[side];
    const [across, down] = [
      width === undefined && height !== undefined ? grown('width') / 2 : 0,
      height === undefined && width !== undefined ? grown('height') / 2 : 0,
    ];
    const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
    const off = perPixel.inverse().transformPoint({
      x: middle.x + x + ((width ?? size.width) - size.width) / 2 + across * cos - down * sin - now.x,
      y: middle.y + y + ((height ?? size.height) - size.height) / 2 + across * sin + down * cos - now.y,
    });
    if (Math.hypot(off.x, off.y) >= 0.1) writeInline(element, movedBy(held, { x: by.x + off.x, y: by.y + off.y }));
  };

  return {
    'gesture-begin'(given) {
      const elements = given.flatMap((handle) => handles.element(handle) ?? []);
      if (elements.length === 0) return null;
      runtime.pause();
      const tried = elements.map(hold);
      const refusal = tried.find((one) => typeof one === 'string');
      if (refusal !== undefined) return { token: '', elements: [], snap: [], refusal };
      const held = tried as Held[];
      count += 1;
      const token = `gesture-${count}`;
      gestures.set(token, held);
      return {
        token,
        elements: held.map(({ element, layout, translate, angle, scale }) => {
          const animated = animatedProperties(page, element);
          return {
            layout: { ...layout, angle, scale },
            move: { x: translate.x.pixels, y: translate.y.pixels },
            gsap: MOVED_BY.some((name) => animated.has(name)),
            gsapRotation: TURNED_BY.some((name) => animated.has(name)),
          };
        }),
        snap: neighbours(elements, runtime, geometry),
      };
    },

    'gesture-move'(token, to) {
      const held = gestures.get(token);
      if (!held) return null;
      for (const one of held) {
        follow(one, to);
        // The library turns it about the point that its script names.
        if (one.turn !== undefined && to.angle !== undefined) setTurn(one.element, one.turn + one.by.angle);
        else if ((to.width ?? to.height ?? to.angle) !== undefined) settle(one, to);
      }
      return true as const;
    },

    'gesture-end'(token, keep) {
      const held = gestures.get(token);
      gestures.delete(token);
      if (!held) return null;
      return held.map(({ element, inline, by, turn }) => {
        if (!keep) writeInline(element, inline);
        if (!keep && turn !== undefined && by.angle !== 0) setTurn(element, turn);
        const now = readInline(element, TOUCHED);
        const changes = now
          .filter(([, value], index) => value !== inline[index]![1])
          .map(([property, value]): DomEditChange => ({ type: 'inline-style', property, value }));
        return { handle: handles.of(element), changes, by };
      });
    },
  } satisfies Partial<Answers>;
}

function follow(held: Held, wanted: GestureChange) {
  const { element, part, perPixel, layout, size } = held;
  const { width, height, ...others } = wanted;
  // What is only a part of the element has the size that its script gives it: all of it grows.
  const grown = width !== undefined ? width / size.width : height !== undefined && height / size.height;
  const to = part !== element && grown ? { scale: grown, ...others } : wanted;
  const styles: [string, string | null][] = [];
  if (to.x !== undefined || to.y !== undefined) {
    const own = perPixel.inverse().transformPoint({ x: to.x ?? 0, y: to.y ?? 0 });
    styles.push(...movedBy(held, own));
  }
  if (to.angle !== undefined) {
    held.by = { ...held.by, angle: ownTurn(held, to.angle) };
    if (held.turn === undefined) styles.push(['rotate', `${round(held.rotate + held.by.angle)}deg`]);
  }
  if (to.scale !== undefined) styles.push(['scale', String(round(held.scale * Math.max(0.01, to.scale)))]);
  if (held.isInline && styles.some(([name]) => name === 'translate' || name === 'rotate' || name === 'scale'))
    styles.push(['display', 'inline-block']); // inline boxes do not transform
  for (const side of ['width', 'height'] as const) {
    if (to[side] === undefined) continue;
    const pixels = Math.max(1, size[side] > 0 ? (layout[side] * to[side]) / size[side] : to[side]);
    held.by = { ...held.by, [side]: pixels - layout[side] };
    styles.push(...sized(held, side, pixels));
  }
  styles.push(...cropped(held, to));
  writeInline(element, styles);
}

/** Degrees of its own that turn it to an angle at which it is seen: its parents may be mirrored, or squeezed. */
function ownTurn({ perPixel, angle }: Held, wanted: number): number {
  const within = perPixel.inverse();
  const own = (degrees: number) => {
    const radians = (degrees * Math.PI) / 180;
    const { x, y } = within.transformPoint({ x: Math.cos(radians), y: Math.sin(radians) });
    return (Math.atan2(y, x) * 180) / Math.PI;
  };
  const isMirrored = perPixel.a * perPixel.d < perPixel.b * perPixel.c;
  const [about, exact] = [isMirrored ? angle - wanted : wanted - angle, own(wanted) - own(angle)];
  return exact + Math.round((about - exact) / 360) * 360;
}

/** A crop in pixels grows with its element, so that it goes on cutting off the same part. */
function cropped(
  { crop, inline, size }: Held,
  { insets, width = size.width, height = size.height }: GestureChange,
): [string, string | null][] {
  const written = inline.find(([name]) => name === 'clip-path')?.[1] ?? '';
  const [across, down] = [width / size.width, height / size.height];
  const grows = crop && /\dpx/.test(written) && (across !== 1 || down !== 1);
  const wanted =
    insets ??
    (grows && {
      top: crop.top * down,
      right: crop.right * across,
      bottom: crop.bottom * down,
      left: crop.left * across,
    });
  if (!wanted) return [];
  // A crop of the style sheet's has to be said away.
  const path = insetClipPath(wanted, crop?.round) ?? (crop && written === '' ? 'none' : null);
  return [['clip-path', path && written.endsWith('!important') ? `${path} !important` : path]];
}

/**
 * The library takes a `translate` into its own transform once, and forgets it with the next value that a tween sets. The
 * place in the layout lies beneath every tween, at all times.
 */
function movedBy(held: Held, { x, y }: Point): [string, string][] {
  const { element, sides, translate } = held;
  held.by = { ...held.by, x, y };
  if (!sides) return [['translate', translateText(translate, { x, y })]];
  const by = { left: x, top: y, right: -x, bottom: -y };
  const moved = sides.map(({ side, property, pixels }): [string, string] => [
    property,
    `${round(pixels + by[side])}px`,
  ]);
  return getComputedStyle(element).position === 'static' ? [['position', 'relative'], ...moved] : moved;
}

function sidesOf(element: HTMLElement, styles: CSSStyleDeclaration, animated: ReadonlySet<string>): Held['sides'] & {} {
  const isFree = styles.position === 'absolute' || styles.position === 'fixed';
  const written = element.computedStyleMap();
  const isSet = (side: Side) => isFree && String(written.get(side)) !== 'auto';
  // What hangs on its right or lower side goes on doing so.
  const kept = SIDES.filter(
    (side) => isSet(side) || (side === 'left' && !isSet('right')) || (side === 'top' && !isSet('bottom')),
  );
  return kept.map((side) => {
    // Where a tween writes the side itself, the margin lies beneath it.
    const property = animated.has(side) ? `margin-${side}` : side;
    const isIgnored = styles.position === 'static' && property === side;
    return { side, property, pixels: (!isIgnored && Number.parseFloat(styles.getPropertyValue(property))) || 0 };
  });
}

/** Whatever in the layout would keep the element from having exactly this size is set aside; the other side stays as it is. */
function sized(
  { frame, flexSide, isInline }: Held,
  side: 'width' | 'height',
  pixels: number,
): [string, string | null][] {
  return [
    [side, `${round(Math.max(0, pixels - frame[side]))}px`],
    [`min-${side}`, '0px'],
    [`max-${side}`, 'none'],
    ...(side === flexSide
      ? ([
          ['flex-basis', 'auto'],
          ['flex-grow', '0'],
          ['flex-shrink', '0'],
        ] as [string, string][])
      : []),
    ...(isInline ? ([['display', 'inline-block']] as [string, string][]) : []),
  ];
}

function flexSideOf({ parentElement }: HTMLElement): Held['flexSide'] {
  const { display, flexDirection } = parentElement
    ? getComputedStyle(parentElement)
    : { display: '', flexDirection: '' };
  if (!display.endsWith('flex')) return null;
  return flexDirection.startsWith('column') ? 'height' : 'width';
}

function frameOf(styles: CSSStyleDeclaration): Size {
  const along = (...sides: Side[]) =>
    sides
      .flatMap((side) => [`padding-${side}`, `border-${side}-width`])
      .reduce((sum, name) => sum + (Number.parseFloat(styles.getPropertyValue(name)) || 0), 0);
  return styles.boxSizing === 'border-box'
    ? { width: 0, height: 0 }
    : { width: along('left', 'right'), height: along('top', 'bottom') };
}

/** What the moving elements may line up with: the film's frame, and everything seen that is neither in nor around them. */
function neighbours(moving: HTMLElement[], runtime: Runtime, geometry: Geometry): Box[] {
  const root = runtime.stage.root();
  if (!root) return [];
  const others = new Set([
    ...root.children,
    ...moving.flatMap((element) => [...(element.parentElement?.children ?? [])]),
  ]);
  for (const { element } of runtime.stage.windows()) others.add(element);
  const boxes = [...others]
    .filter(
      (other) => !moving.some((element) => other.contains(element) || element.contains(other)) && isVisible(other),
    )
    .map((other) => geometry.boxOf(other))
    .filter(({ width, height }) => width > 1 && height > 1);
  return [geometry.boxOf(root), ...boxes.slice(0, MOST_SNAP_BOXES)];
}
