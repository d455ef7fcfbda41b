/*
 * Runs the animation loop that places the pieces, the logo, Zibbo, his sparks and rings, and the
 * words, by writing styles straight to elements found by their data attributes. Each frame
 * advances one clock, measures and places the pieces, then hands the resulting layout to the
 * drawing of Zibbo, and last fades the words. That order matters, because placing also gives new
 * pieces their slot and spark and finds where the logo is. The clock, body, rings and births live
 * in the closure for as long as the scene runs.
 */
import type { Point } from '@vantora/studio-contracts/units.ts';
import { easeOut, within } from '../../guide/easings.ts';
import { captionShown, finishPlace, logoPlace, READY, stillLogoPlace, stillPlace } from './finish.ts';
import { bodyAt, stepForgeBody } from './forgeBody.ts';
import {
  finishMoves,
  landSpark,
  sparkPlace,
  sparkProgress,
  stillMoves,
  workingMoves,
  type ForgeLayout,
  type ForgeScene,
  type Spark,
} from './forgeMoves.ts';
import { idlePlace, put, type Place } from './sphere.ts';

/** As many places as there can be pieces: one that comes later takes none from those that are there. */
const SLOTS = 19;
/**
 * Shares no factor with 19, so each slot gets its own index: slots 0, 1, 2, 3 lie at 0, 7, 14, 2,
 * and pieces that come in a row do not crowd together.
 */
const STRIDE = 7;
/**
 * Radians a second, so a full turn takes about 39 seconds.
 */
const SPIN = 0.16;
const SPARK_DELAY = 0.25;
const BLINKS_EVERY = 3.7;

interface SceneParts {
  still: boolean;
  /** The scan was seen to its end. */
  isDone: () => boolean;
}

interface Born {
  /**
   * Order of birth. Births are not deleted, so a slot is not given out twice.
   */
  slot: number;
  at: number;
  /**
   * Null until the piece is first placed, since the spark starts from that place.
   */
  spark: Spark | null;
}

/** Moves all that floats in the making of a kit, past React. Answers the stop. */
export function runMakingScene(root: HTMLElement, { isDone, still }: SceneParts): () => void {
  // Looked up anew at each use, so elements that React adds or replaces are found. The ones asked
  // for here must exist inside `root`.
  const one = (mark: string) => root.querySelector<HTMLElement>(`[${mark}]`)!;
  const all = (mark: string) => [...root.querySelectorAll<HTMLElement>(`[${mark}]`)];
  const born = new Map<string, Born>();
  const scene: ForgeScene = { clock: 0, body: bodyAt({ x: 0, y: 0, size: 72 }), rings: [], fired: new Set() };
  let doneAt: number | undefined;
  let last = performance.now();
  // `step` runs only after this function has returned, when `placeAt` further down has its value
  // too.
  let frame = requestAnimationFrame(step);

  function step(now: number) {
    // The first frame may have begun before this was called.
    const passed = within((now - last) / 1000, 0, 0.05);
    // A long pause counts as 0.05 seconds at most, so the scene goes on where it was instead of
    // jumping ahead.
    last = now;
    scene.clock += passed;
    // The end is noted once. `since` is 0 in that same frame, and `isDone` is not asked again.
    if (doneAt === undefined && isDone()) doneAt = scene.clock;
    const since = doneAt === undefined ? -1 : scene.clock - doneAt;
    const layout = placeAll(since);
    drawForge(layout, passed);
    showWords(since);
    // Once all is said and he rests, nothing moves any more.
    const isOver = since > READY + 1.2 && scene.rings.length === 0;
    // By then the caption's fade (0.35 seconds) and Zibbo's hop (0.42), which both start at
    // `READY`, are over.
    if (!isOver) frame = requestAnimationFrame(step);
  }

  function placeAll(since: number): ForgeLayout {
    const [box, words] = [root.getBoundingClientRect(), one('data-scan-checklist').getBoundingClientRect()];
    // Sizes are all read before the loop below writes styles, which spares a new layout for each
    // piece. `offsetWidth` ignores transforms, so it stays the unscaled size that `idlePlace`
    // expects.
    const pieces = all('data-sphere-piece').map((element) => ({
      element,
      own: bornAs(element),
      size: { width: element.offsetWidth, height: element.offsetHeight },
    }));
    const middle = { x: box.width / 2, y: box.height / 2 };
    // In pixels from the root's upper left corner. This logo place holds only until a logo piece
    // is placed.
    const layout = { home: { x: middle.x, y: words.top - box.top - 46 }, logo: { ...middle, half: 69 }, since };
    for (const { element, own, size } of pieces) {
      if (!own) continue;
      const sphere = { index: (own.slot * STRIDE) % SLOTS, count: SLOTS, spin: still ? 0 : SPIN * scene.clock, size };
      // Switches off the staggered entry in `idlePlace`, as its share becomes 1; the fade from
      // `own.at` below takes over.
      const clock = Infinity;
      const resting = idlePlace({ ...sphere, clock, still }, box, since < 0.6 ? [words] : []);
      resting.opacity *= within((scene.clock - own.at) / 0.4);
      if (element.dataset.pieceKind === 'logo') layout.logo = placeLogo(element, size.width, resting, since, box);
      else put(element, (still ? stillPlace : placeAt(own.slot, box))(since, resting));
      // Made once, so the spark keeps the place its piece had in that frame, even as the piece
      // drifts on. The tone is read again each frame.
      own.spark ??= { begun: own.at + SPARK_DELAY, from: resting, side: born.size % 2 ? 1 : -1, hit: false, color: '' };
      own.spark.color = element.dataset.forgeTone!;
    }
    return layout;
  }

  const placeAt = (slot: number, box: DOMRect) => (since: number, resting: Place) =>
    finishPlace(slot, since, resting, box);

  /** What still waits for its picture is not there yet. */
  function bornAs(element: HTMLElement): Born | undefined {
    const id = element.dataset.spherePiece!;
    const known = born.get(id);
    // A piece already born stays in the scene even if it is marked as waiting again.
    if (known || element.dataset.waiting !== undefined) return known;
    // They come one after the other, also when many are found at once.
    const latest = Math.max(-1, ...[...born.values()].map(({ at }) => at));
    // Five pieces found at clock 2 are born at 2, 2.12, 2.24, 2.36 and 2.48. With none before, -1
    // lets the first start at once.
    const own = { slot: born.size, at: Math.max(scene.clock, latest + 0.12), spark: null };
    born.set(id, own);
    return own;
  }

  function placeLogo(element: HTMLElement, width: number, resting: Place, since: number, box: DOMRect) {
    const { check, mark, place } = (still ? stillLogoPlace : logoPlace)(since, resting, box);
    put(element, place);
    const inner = element.querySelector<HTMLElement>('[data-finish-mark]')!;
    inner.style.opacity = mark.opacity.toFixed(3);
    inner.style.scale = mark.scale.toFixed(3);
    element.querySelector<SVGPathElement>('[data-finish-check]')!.style.strokeDashoffset = (1 - check).toFixed(3);
    return { x: place.x, y: place.y, half: (width / 2) * place.scale };
  }

  function drawForge(layout: ForgeLayout, passed: number) {
    const zibbo = one('data-forge-zibbo');
    if (still) {
      const { opacity, size, x, y } = stillMoves(layout);
      // A fresh body at rest each frame, so no speed or squash builds up; sparks and rings are not
      // drawn.
      return drawZibbo(zibbo, { ...bodyAt({ x, y, size }), opacity, heat: 0 });
    }
    // His home is known only once the page is measured; without this he would fly in from the
    // corner.
    if (!scene.fired.has('begun')) {
      scene.fired.add('begun');
      scene.body = bodyAt({ ...layout.home, size: 72 });
    }
    // Before the body's step, so that the knock of a landing spark already counts in this frame.
    const landed = drawSparks();
    const { goal, heat } = layout.since < 0 ? workingMoves(scene, layout, landed) : finishMoves(scene, layout);
    stepForgeBody(scene.body, passed, goal);
    const isReady = layout.since >= READY;
    const isBlinking = scene.clock % BLINKS_EVERY < 0.12;
    zibbo.dataset.face = isReady || isBlinking ? 'sleepy' : '';
    // Up to 14 pixels, reached 0.21 seconds after `READY`. It is taken off the drawn height only,
    // so the springs do not pull against it.
    const hop = isReady ? 14 * Math.sin(Math.PI * within((layout.since - READY) / 0.42)) : 0;
    drawZibbo(zibbo, { ...scene.body, y: scene.body.y - hop, opacity: within(scene.clock / 0.2), heat });
    drawRings();
  }

  /** Answers how many have arrived. */
  function drawSparks(): number {
    const sparks = [...born.values()].flatMap(({ spark }) => spark ?? []);
    const free = all('data-forge-spark');
    for (const element of free) element.style.opacity = '0';
    for (const spark of sparks) {
      const progress = sparkProgress(spark, scene.clock);
      if (progress < 0) continue;
      if (progress >= 1) {
        if (!spark.hit) landSpark(scene, spark);
        continue;
      }
      // When more sparks fly than there are elements, the rest stay unseen but still land and
      // count.
      const element = free.pop();
      if (!element) continue;
      const { x, y } = sparkPlace(spark, progress, scene.body);
      element.style.cssText = `opacity:1;background:${spark.color};box-shadow:0 0 10px 3px ${spark.color};transform:translate(${x.toFixed(1)}px,${y.toFixed(1)}px) scale(${(1 - 0.4 * progress).toFixed(2)})`;
    }
    return sparks.filter(({ hit }) => hit).length;
  }

  function drawRings() {
    // Keeps progress below 1 for the drawing below; past it, the fractional power in the opacity
    // would give NaN.
    scene.rings = scene.rings.filter(({ begun, lasts }) => scene.clock - begun < lasts);
    // Newest first, so that the oldest rings go without when elements run short. The copy leaves
    // the scene's order alone.
    const newest = scene.rings.toReversed();
    all('data-forge-ring').forEach((element, place) => {
      const ring = newest[place];
      if (!ring) return void (element.style.opacity = '0');
      const progress = (scene.clock - ring.begun) / ring.lasts;
      // A ring without a place of its own follows Zibbo.
      const { x, y }: Point = { x: ring.x ?? scene.body.x, y: ring.y ?? scene.body.y };
      element.style.cssText = `width:${ring.size}px;height:${ring.size}px;border:${ring.width}px solid ${ring.color};opacity:${(0.85 * (1 - progress) ** 1.6).toFixed(3)};transform:translate(${x}px,${y}px) translate(-50%,-50%) scale(${(0.3 + 0.9 * easeOut(progress)).toFixed(3)})`;
    });
  }

  function showWords(since: number) {
    const gone = since < 0 ? 0 : within(since / 0.35);
    one('data-scan-checklist').style.opacity = String(1 - gone);
    const caption = one('data-finish-caption');
    const shown = since < 0 ? 0 : captionShown(since, still);
    caption.style.opacity = shown.toFixed(3);
    // While unseen, the caption can be neither clicked nor focused.
    caption.inert = shown === 0;
  }

  return () => cancelAnimationFrame(frame);
}

interface Drawn extends Point {
  angle: number;
  squash: number;
  size: number;
  flash: number;
  opacity: number;
  heat: number;
}

function drawZibbo(element: HTMLElement, { angle, flash, heat, opacity, size, squash, x, y }: Drawn) {
  // Height is divided by what width is multiplied with, so the area stays: a squash of 1 gives
  // 1.06 wide and 0.943 high.
  const wide = 1 + 0.06 * squash;
  // His resting angle of -90 draws him unrotated, and a size of 72 is a scale of 0.72.
  element.style.transform = `translate(${x.toFixed(1)}px, ${y.toFixed(1)}px) translate(-50%, -50%) rotate(${(angle + 90).toFixed(1)}deg) scale(${((size / 100) * wide).toFixed(3)}, ${(size / 100 / wide).toFixed(3)})`;
  element.style.opacity = opacity.toFixed(3);
  element.style.filter = `brightness(${(1 + 0.9 * flash).toFixed(2)}) drop-shadow(0 0 ${(22 * heat).toFixed(0)}px var(--accent))`;
}
