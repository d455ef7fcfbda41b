import { between, easeInOut, within } from '../../guide/easings.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { REST, type ForgeBody, type Goal } from './forgeBody.ts';

/** Seconds after the end of a scan at which he dives onto the logo, and becomes one with it. */
const DIVE = { from: 2, to: 2.35 };
const FUSE = 3.75;
const [NORMAL, PERCHED] = [72, 46];
const FORGE = 'var(--accent)';

/** One frame of the scene, in its own pixels. */
export interface ForgeLayout {
  home: Point;
  logo: Point & { half: number };
  /** Since the scan was done, -1 before. */
  since: number;
}

interface Ring extends Partial<Point> {
  begun: number;
  lasts: number;
  size: number;
  color: string;
  width: number;
}

export interface ForgeScene {
  clock: number;
  body: ForgeBody;
  rings: Ring[];
  /** What happens once has happened. */
  fired: Set<string>;
}

/** 0 is cold, 1 glows. */
interface Moves {
  goal: Goal;
  heat: number;
}

const cornerOf = ({ half, x, y }: ForgeLayout['logo']) => ({ x: x + half - 3, y: y - 0.42 * half });
const perchOf = (layout: ForgeLayout) => {
  const corner = cornerOf(layout.logo);
  return { x: corner.x, y: corner.y - PERCHED / 2 };
};

/** He hovers over his work, and gets warmer with each thing that arrives. */
export function workingMoves({ clock }: ForgeScene, { home }: ForgeLayout, landed: number): Moves {
  const goal = { x: home.x + 5 * Math.sin(1.1 * clock), y: home.y + 3 * Math.sin(1.7 * clock), size: NORMAL };
  return { goal, heat: within(landed / 14) };
}

function once(scene: ForgeScene, name: string, due: boolean, act: () => void) {
  if (!due || scene.fired.has(name)) return;
  scene.fired.add(name);
  act();
}

export function finishMoves(scene: ForgeScene, layout: ForgeLayout): Moves {
  const { body, clock, rings } = scene;
  const { logo, since } = layout;
  const perch = perchOf(layout);
  const ring = (size: number, lasts: number, width: number, at: Partial<Point> = {}) =>
    rings.push({ begun: clock, lasts, size, width, color: FORGE, ...at });
  once(scene, 'brace', since >= DIVE.from - 0.2, () => (body.bounce += 7));
  once(scene, 'land', since >= DIVE.to, () => {
    body.bounce += 12;
    ring(130, 0.45, 3, cornerOf(logo));
  });
  once(scene, 'fuse', since >= FUSE, () => {
    body.flash = 1;
    body.bounce += 10;
    ring(320, 0.7, 4);
    ring(190, 0.5, 3);
  });
  const heat = 1 - within((since - FUSE) / 0.6);
  const hover = { x: logo.x, y: logo.y - logo.half - 46 + 3 * Math.sin(1.7 * clock) };
  if (since < DIVE.from) return { goal: { ...hover, size: NORMAL, angle: REST }, heat };
  if (since >= DIVE.to) return { goal: { ...perch, size: PERCHED }, heat };
  const way = (since - DIVE.from) / (DIVE.to - DIVE.from);
  const share = way ** 2;
  const toward = (Math.atan2(perch.y - hover.y, perch.x - hover.x) * 180) / Math.PI;
  const goal = {
    x: between(hover.x, perch.x, share),
    y: between(hover.y, perch.y, share),
    size: between(NORMAL, PERCHED, share),
    angle: REST + (toward - REST) * easeInOut(Math.min(1, 2.5 * way)),
    pinned: true,
  };
  return { goal, heat };
}

/** For those who want nothing to move: he is at his work, and then on the logo. */
export function stillMoves(layout: ForgeLayout): Goal & { opacity: number } {
  const { home, since } = layout;
  const isThere = since >= 0.45;
  const opacity = since < 0 ? 1 : within(Math.abs(since - 0.45) / 0.15);
  return { ...(isThere ? perchOf(layout) : home), size: isThere ? PERCHED : NORMAL, opacity };
}

export interface Spark {
  begun: number;
  from: Point;
  side: 1 | -1;
  color: string;
  hit: boolean;
}

const FLIES = 0.7;

export const sparkProgress = ({ begun }: Spark, now: number): number => (now - begun) / FLIES;

/** On its way to Zibbo, in a bow. */
export function sparkPlace(spark: Spark, progress: number, { x, y }: Point): Point {
  const share = progress ** 2;
  const bow = spark.side * 46 * Math.sin(Math.PI * progress);
  const away = Math.hypot(x - spark.from.x, y - spark.from.y) || 1;
  return {
    x: between(spark.from.x, x, share) - (bow * (y - spark.from.y)) / away,
    y: between(spark.from.y, y, share) + (bow * (x - spark.from.x)) / away,
  };
}

/** Each one that arrives knocks him a little, now to this side, now to that. */
export function landSpark({ body, clock, rings }: ForgeScene, spark: Spark): void {
  spark.hit = true;
  const kick = Math.atan2(spark.from.y - body.y, spark.from.x - body.x) + spark.side * 1.3 * Math.PI;
  body.bounce += 4.5;
  body.vx -= Math.cos(kick) * 110;
  body.vy -= Math.sin(kick) * 110;
  rings.push({ begun: clock, lasts: 0.35, size: 0.95 * NORMAL, width: 2, color: spark.color });
}
