import { readMotionBlurSettings, type MotionBlurSettings } from '../../contract/motionBlur.ts';

interface Parts {
  page: Document;
  root: () => HTMLElement | null;
  targets: () => Set<unknown>;
  /** Moves the timelines alone. */
  seek: (time: number, quietly: boolean) => void;
  framesPerSecond: () => number;
  isOff: () => boolean;
}

interface Point {
  x: number;
  y: number;
}
interface Mover {
  element: HTMLElement;
  filter: SVGFilterElement;
  id: string;
  width: number;
  height: number;
  /** On the element now. */
  isBlurred: boolean;
}
/** What moves an element, as its style says it. */
type Pose = Record<(typeof POSED)[number], string>;

const POSED = ['left', 'top', 'translate', 'rotate', 'scale', 'transform', 'transformOrigin'] as const;
const SVG = 'http://www.w3.org/2000/svg';
/** Less is not seen. Pixels. */
const SMALLEST_WAY = 1;
const SMALLEST_SPREAD = 3;

/**
 * Blurs what timelines move along the way that it takes while a frame is open. Previews, stills and films all do it with
 * the same filters, so they look alike.
 */
export function createMotionBlur({ page, root, targets, seek, framesPerSecond, isOff }: Parts) {
  let movers: Mover[] = [];
  let settings: MotionBlurSettings | undefined;
  let drawing: SVGSVGElement | undefined;
  let blurred = 0;
  let ways: { mover: Mover; from: Pose; to: Pose }[] = [];

  const clear = (mover: Mover) => {
    if (!mover.isBlurred) return;
    mover.isBlurred = false;
    unblur(mover.element);
  };
  const isOn = () => settings?.enabled === true && settings.shutterDeg > 0 && !isOff();

  return {
    resolve() {
      for (const mover of movers) clear(mover);
      drawing?.remove();
      movers = [];
      settings = readMotionBlurSettings((name) => root()?.getAttribute(name) ?? null);
      if (!settings.enabled) return;
      drawing = page.createElementNS(SVG, 'svg');
      drawing.style.cssText = 'position: absolute; width: 0; height: 0';
      for (const element of targets()) {
        if (!(element instanceof HTMLElement) || !root()?.contains(element)) continue;
        const filter = page.createElementNS(SVG, 'filter');
        const id = `vna-motion-${movers.length}`;
        // What an element holds may lie far outside its own box.
        const reach = { width: 12000 + element.scrollWidth, height: 12000 + element.scrollHeight };
        const region = { id, filterUnits: 'userSpaceOnUse', x: -4000, y: -4000, ...reach };
        for (const [name, value] of Object.entries(region)) filter.setAttribute(name, String(value));
        filter.setAttribute('color-interpolation-filters', 'sRGB');
        drawing.append(filter);
        const { offsetWidth: width, offsetHeight: height } = element;
        movers.push({ element, filter, id, width, height, isBlurred: false });
      }
      page.body.append(drawing);
    },

    /** Before the timelines are put to `time`: looks where everything is when the frame opens and when it closes. */
    measure(time: number) {
      for (const mover of movers) clear(mover);
      ways = [];
      if (!isOn() || movers.length === 0) return;
      const { shutterDeg, phaseDeg, events } = settings!;
      const opens = time + (phaseDeg ?? -shutterDeg / 2) / 360 / framesPerSecond();
      seek(opens, !events);
      const before = movers.map(({ element }) => poseOf(element));
      seek(opens + shutterDeg / 360 / framesPerSecond(), !events);
      for (const [index, mover] of movers.entries()) {
        const [from, to] = [before[index]!, poseOf(mover.element)];
        if (POSED.some((name) => from[name] !== to[name])) ways.push({ mover, from, to });
      }
    },

    /** After all else of the moment has been drawn. */
    apply() {
      blurred = 0;
      for (const { mover, from, to } of ways) {
        const { element, width, height, id } = mover;
        if (width === 0) Object.assign(mover, { width: element.offsetWidth, height: element.offsetHeight });
        const corners = [0, 1, 2, 3].map((at) => ({ x: at % 2 ? width : 0, y: at > 1 ? height : 0 }));
        const steps = corners.map((corner) => difference(placeOf(corner, to, mover), placeOf(corner, from, mover)));
        const way = { x: mean(steps.map(({ x }) => x)), y: mean(steps.map(({ y }) => y)) };
        const spread = Math.max(...steps.map((step) => lengthOf(difference(step, way))));
        if (lengthOf(way) < SMALLEST_WAY && spread < SMALLEST_SPREAD) continue;
        // Filters are drawn before the element is turned and scaled.
        const turned = matrixOf(poseOf(element), mover);
        const own = new DOMMatrix([turned.a, turned.b, turned.c, turned.d, 0, 0]).inverse();
        const size = Math.sqrt(Math.abs(turned.a * turned.d - turned.b * turned.c)) || 1;
        if (!Number.isFinite(own.a)) continue; // it is not seen at all
        const along = own.transformPoint(way);
        mover.filter.innerHTML = filterFor(along, (spread / size) * 0.18, settings!.samples);
        const written = element.style.filter || getComputedStyle(element).filter;
        element.style.filter = `${written === 'none' ? '' : written} url("#${id}")`.trim();
        mover.isBlurred = true;
        blurred += 1;
      }
    },

    report: () => ({ state: isOn() ? 'on' : 'off', tier: 'filter', movers: blurred }),
    stop() {
      for (const mover of movers) clear(mover);
      drawing?.remove();
    },
  };
}

const ownFilter = /\s*url\("?#vna-motion-\d+"?\)/;

/** Leaves the filter that the film itself has given to the element. */
export function unblur({ style }: HTMLElement): void {
  if (ownFilter.test(style.filter)) style.filter = style.filter.replace(ownFilter, '').trim();
}

function poseOf({ style }: HTMLElement): Pose {
  return Object.fromEntries(POSED.map((name) => [name, style[name]])) as Pose;
}

function matrixOf({ translate, rotate, scale, transform }: Pose, { width, height }: Mover): DOMMatrix {
  const written = [
    given(translate) && `translate(${translate.split(' ').slice(0, 2).join()})`,
    given(rotate) && `rotate(${rotate})`,
    given(scale) && `scale(${scale.split(' ').slice(0, 2).join()})`,
    given(transform) && transform,
  ].filter(Boolean);
  // A matrix knows no box whose parts it could take.
  const inPixels = written.join(' ').replaceAll(/translate(?:3d)?\(([^)]*)\)/g, (_, parts: string) => {
    const [x = '0', y = '0'] = parts.split(',');
    return `translate(${pixels(x, width)}px, ${pixels(y, height)}px)`;
  });
  try {
    return new DOMMatrix(inPixels || 'none');
  } catch {
    return new DOMMatrix(); // calc() and other units: such a move stays sharp
  }
}

const given = (value: string) => value !== '' && value !== 'none';
const pixels = (text: string, whole: number) =>
  text.trim().endsWith('%') ? (parseFloat(text) / 100) * whole : parseFloat(text) || 0;

function placeOf(corner: Point, pose: Pose, mover: Mover): Point {
  const [originX = '50%', originY = '50%'] = pose.transformOrigin.split(' ').filter(Boolean);
  const origin = { x: pixels(originX, mover.width), y: pixels(originY, mover.height) };
  const { x, y } = matrixOf(pose, mover).transformPoint(difference(corner, origin));
  return { x: x + origin.x + (parseFloat(pose.left) || 0), y: y + origin.y + (parseFloat(pose.top) || 0) };
}

/**
 * The mean of many copies along the way, made by halves: each step lays two copies of the one before over each other, so
 * four steps are sixteen copies.
 */
function filterFor(way: Point, softness: number, samples: number | null): string {
  const steps = Math.ceil(Math.log2(samples ?? Math.min(32, Math.max(2, lengthOf(way)))));
  const parts: string[] = [];
  let from = 'SourceGraphic';
  if (softness > 0.3) {
    parts.push(`<feGaussianBlur in="${from}" stdDeviation="${softness.toFixed(2)}" result="soft"/>`);
    from = 'soft';
  }
  if (lengthOf(way) >= SMALLEST_WAY) {
    for (let step = 1; step <= steps; step += 1) {
      const [dx, dy] = [way.x, way.y].map((part) => part / 2 ** (step + 1)) as [number, number];
      parts.push(
        `<feOffset in="${from}" dx="${dx.toFixed(2)}" dy="${dy.toFixed(2)}" result="ahead${step}"/>`,
        `<feOffset in="${from}" dx="${(-dx).toFixed(2)}" dy="${(-dy).toFixed(2)}" result="behind${step}"/>`,
        `<feComposite in="ahead${step}" in2="behind${step}" operator="arithmetic" k2="0.5" k3="0.5" result="mean${step}"/>`,
      );
      from = `mean${step}`;
    }
  }
  return parts.join('');
}

const difference = (one: Point, other: Point): Point => ({ x: one.x - other.x, y: one.y - other.y });
const lengthOf = ({ x, y }: Point) => Math.hypot(x, y);
const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
