import { COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as names } from '../../contract/names.ts';
import { resolveVnaColorGradingVariables } from '../../grading/gradeText.ts';
import type { EffectKey } from '../../grading/gradingKeys.data.ts';
import { isVnaColorGradingActive, normalizeVnaColorGrading } from '../../grading/normalizeGrading.ts';
import { addVisualEffects } from '../../grading/visualEffects.ts';
import { GRADED } from '../contract.ts';
import { createOverlay, type Overlay, type Picture } from './overlay.ts';
import { sizeOf } from './cardPainter.ts';
import { loadLut, type Look } from './look.ts';
import { createPainter, type Painter } from './painter.ts';
import { groupNamed } from '../groups.ts';
import { tooLate } from '../readiness.ts';
import { realTime } from '../realTime.ts';

interface Parts {
  page: Document;
  /** Whether the element's clip is on screen at that time. */
  isOn: (element: Element, time: number) => boolean;
  /** Screen pixels to one of the page. */
  scale: () => number;
  tell: (sentence: string) => void;
  redraw: () => void;
}

interface Graded {
  overlay: Overlay;
  look: Look;
  late: Promise<void>;
  /** What its canvas holds, where that can be told. */
  drawn?: string;
}

/** An effect that is tried out comes and goes once in this many milliseconds. */
const TRIAL_MS = 1_800;

/**
 * Grades videos, pictures and canvases. Each is drawn anew in a canvas that lies in its place, after all else of a moment
 * has been put in order; in a render, after the pictures of its footage have been.
 */
export function createGrading({ page, isOn, scale, tell, redraw }: Parts) {
  const graded = new Map<Picture, Graded>();
  const tried = new Map<Element, unknown>();
  const looks = new Map<string, Look | null>();
  const luts = new Map<string, Promise<void>>();
  let painter: Painter | undefined;
  let trial = 0;

  const lookOf = (element: Element): Look | null => {
    const group = groupNamed(element, COLOR_GROUP_TAG, element.getAttribute(names.colorGroup));
    const source = element.hasAttribute(names.colorGrading) ? element : group;
    const given = tried.get(element);
    const text = given !== undefined ? JSON.stringify(given) : source && withVariables(source);
    const effects = element.getAttribute(names.visualEffects);
    const key = `${text}\n${effects}`;
    let look = looks.get(key);
    if (look === undefined) {
      const grade = addVisualEffects(normalizeVnaColorGrading(text), effects);
      look = grade && isVnaColorGradingActive(grade) ? { grade, lut: null } : null;
      looks.set(key, look);
      if (look?.grade.lut && look.grade.lut.intensity > 0) addLut(key, look, look.grade.lut.src);
    }
    return look;
  };
  const addLut = (key: string, look: Look, src: string) => {
    const loaded = loadLut(new URL(src, page.baseURI).href).then(
      (lut) => {
        looks.set(key, { ...look, lut });
        redraw();
      },
      (failure: unknown) => tell(`The colour table "${src}" is not applied: ${(failure as Error).message}`),
    );
    luts.set(key, Promise.race([loaded, tooLate(page)]));
  };

  const drop = (element: Picture) => {
    graded.get(element)?.overlay.remove();
    graded.delete(element);
  };

  const paint = (element: Picture, own: Graded, time: number) => {
    const size = sizeOf(element);
    const isThere = !(element instanceof HTMLVideoElement) || element.readyState >= 2;
    if (!isThere || size.width * size.height === 0) return;
    const shown = element.getBoundingClientRect().width / Math.max(1, element.offsetWidth);
    // In steps, so that a picture that grows does not need a new canvas with every frame.
    const grown = 2 ** (Math.ceil(Math.log2(Math.max(1, shown)) * 2) / 2);
    own.overlay.follow((box) => {
      const share = Math.min(1, Math.max(box.width / size.width, box.height / size.height) * grown * scale());
      return {
        width: Math.max(1, Math.round(size.width * share)),
        height: Math.max(1, Math.round(size.height * share)),
      };
    });
    const { canvas } = own.overlay;
    const seed = seedOf(own.look, time);
    const drawn =
      element instanceof HTMLImageElement ? [element.currentSrc, canvas.width, canvas.height, seed].join() : undefined;
    if (drawn !== undefined && own.drawn === drawn) return;
    own.drawn = drawn;
    painter!.paint(element, canvas, own.look, seed);
  };

  /** Pictures may arrive long after the film has gone on without them. */
  const arrived = ({ target }: Event) => {
    if (graded.has(target as Picture)) redraw();
  };
  for (const name of ['load', 'loadeddata']) page.addEventListener(name, arrived, true);

  return {
    /** Reads anew what is graded, and how. */
    resolve() {
      const found = new Set<Picture>();
      for (const element of new Set([...page.querySelectorAll(GRADED), ...tried.keys()])) {
        const look = lookOf(element);
        if (!look || !isPicture(element)) continue;
        painter ??= createPainter();
        found.add(element);
        if (element instanceof HTMLImageElement) letRead(element);
        const own = graded.get(element);
        if (!own) graded.set(element, { overlay: createOverlay(element), look, late: tooLate(page) });
        else if (own.look !== look) Object.assign(own, { look, drawn: undefined });
      }
      for (const element of graded.keys()) if (!found.has(element)) drop(element);
    },
    /** Draws what is graded as it is now. */
    draw(time: number, which?: 'footage' | 'canvases') {
      if (graded.size === 0) return;
      if (painter?.isLost()) {
        painter = createPainter();
        for (const own of graded.values()) own.drawn = undefined;
      }
      for (const [element, own] of graded) {
        const isCanvas = element instanceof HTMLCanvasElement;
        if (which && isCanvas !== (which === 'canvases')) continue;
        if (!isOn(element, time)) {
          own.overlay.hide();
          continue;
        }
        try {
          paint(element, own, time);
        } catch (failure) {
          drop(element);
          const why =
            (failure as Error).name === 'SecurityError'
              ? 'Its server does not let the film read it.'
              : (failure as Error).message;
          tell(`A ${element.localName} is shown without its colour grade. ${why}`);
        }
      }
    },
    /** Grades a picture that a render is about to show in the place of a video. */
    gradePixels(element: Element, image: ImageData, time: number) {
      const look = element.matches(GRADED) ? lookOf(element) : null;
      if (!look) return;
      painter ??= createPainter();
      painter.paintPixels(image, look, seedOf(look, time));
    },
    isIdle: () => graded.size === 0,
    /** Resolves when colour tables, and pictures that are loaded anew to be read, are there or could not be had. */
    async settled() {
      await Promise.all(luts.values());
      const images = [...graded].flatMap(([element, { late }]) =>
        element instanceof HTMLImageElement ? [Promise.race([element.decode(), late])] : [],
      );
      await Promise.allSettled(images);
    },
    /** Shows another grade until the next call; null: the written one again. `effect` comes and goes meanwhile. */
    tryOut(element: Element, grade: Record<string, unknown> | null, effect?: string) {
      realTime.cancelAnimationFrame(trial);
      const show = (given: unknown) => {
        if (given === null) tried.delete(element);
        else tried.set(element, given);
        redraw();
      };
      show(grade);
      const full = normalizeVnaColorGrading(grade)?.effects[effect as EffectKey];
      if (!grade || !full) return;
      const began = realTime.now();
      const step = (now: number) => {
        const amount = (1 - Math.cos(((now - began) / TRIAL_MS) * 2 * Math.PI)) / 2;
        const effects = { ...(grade.effects as object), [effect!]: Math.round(amount * full * 50) / 50 };
        show({ ...grade, effects });
        trial = realTime.requestAnimationFrame(step);
      };
      trial = realTime.requestAnimationFrame(step);
    },
    stop() {
      realTime.cancelAnimationFrame(trial);
      for (const name of ['load', 'loadeddata']) page.removeEventListener(name, arrived, true);
      for (const element of [...graded.keys()]) drop(element);
      painter?.stop();
    },
  };
}

/** Grains a second, whatever the film's rate is: a moment has the same ones on the stage and in every export. */
const GRAIN_RATE = 24;

/** Moves the grain; all other looks stand still. */
const seedOf = ({ grade }: Look, time: number) =>
  grade.details.grain > 0 ? Math.floor(time * GRAIN_RATE + 0.001) % 977 : 0;

function isPicture(element: Element): element is Picture {
  return (
    element instanceof HTMLVideoElement || element instanceof HTMLImageElement || element instanceof HTMLCanvasElement
  );
}

/** A sealed frame may only read pictures that were asked for with this. Changing it loads the picture anew. */
function letRead(image: HTMLImageElement) {
  const address = image.getAttribute('src');
  if (address === null || image.crossOrigin !== null) return;
  const { host, protocol } = new URL(address, image.baseURI);
  if (host === location.host && protocol !== 'data:') image.crossOrigin = 'anonymous';
}

/** Variables stand in the page as custom properties, texts among them in quotes. */
function withVariables(element: Element): string {
  const text = element.getAttribute(names.colorGrading) ?? '';
  if (!/\$|var/.test(text)) return text;
  const styles = getComputedStyle(element);
  return resolveVnaColorGradingVariables(text, (name) =>
    styles
      .getPropertyValue(`--${name}`)
      .trim()
      .replaceAll(/^"|"$/g, '')
      .replaceAll(/\\([\da-f]+) /g, (_, code: string) => String.fromCodePoint(Number.parseInt(code, 16))),
  );
}
