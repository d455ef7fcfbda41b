import type { Point } from '@vantora/studio-contracts/units.ts';

/** Degrees from the right, clockwise: where his tip points. */
export const REST_ANGLE = -135;

/** Pixels that his longest words take beside him. */
const ROOM = 290;

export interface GuidePose {
  angle?: number;
  /** Along and across his way. */
  stretch?: number;
}

type GuideFace = 'draws' | 'sleepy' | 'winks';

/** What `GuideHand` has put into the page; none while no project is open. */
interface Drawing {
  body: HTMLElement;
  words: HTMLElement;
}

let drawing: Drawing | undefined;
let holder: symbol | undefined;
/** Where he was last, so that the next way begins there. */
let lastSeen: Point | undefined;

/** Returns its stop. */
export function showGuideIn(given: Drawing): () => void {
  drawing = given;
  return () => {
    drawing = holder = lastSeen = undefined;
  };
}

/**
 * Zibbo as a small hand over the window. One holds him at a time, the newest; whoever has lost him moves nothing more. He is
 * seen only while he is held.
 */
export function claimGuide(start: Point) {
  const own = Symbol('guide');
  holder = own;
  let at = lastSeen ?? start;
  let pose: Required<GuidePose> = { angle: REST_ANGLE, stretch: 1 };
  let pressed = 0;
  let facing: ReturnType<typeof setTimeout> | undefined;

  function draw() {
    if (holder !== own || !drawing) return;
    const { body, words } = drawing;
    // His words stay in the window.
    words.toggleAttribute('data-before', at.x > window.innerWidth - ROOM);
    const size = 1 - 0.14 * pressed;
    body.style.translate = words.style.translate = `${at.x}px ${at.y}px`;
    body.style.rotate = `${pose.angle + 90}deg`;
    body.style.scale = `${size / Math.sqrt(pose.stretch)} ${size * pose.stretch}`;
  }
  function lookAsAlways() {
    clearTimeout(facing);
    if (holder === own) delete drawing?.body.dataset.face;
  }
  draw();
  lookAsAlways();
  drawing?.body.parentElement?.toggleAttribute('data-out', true);

  return {
    holds: () => holder === own && drawing !== undefined,
    at: () => at,
    angle: () => pose.angle,
    steer(point: Point, { angle = REST_ANGLE, stretch = 1 }: GuidePose = {}) {
      at = point;
      pose = { angle, stretch };
      draw();
    },
    /** 0 to 1. */
    squeeze(how: number) {
      pressed = how;
      draw();
    },
    /** For so many milliseconds, or until he looks another way. */
    look(face: GuideFace, lasts?: number) {
      if (holder !== own || !drawing) return;
      clearTimeout(facing);
      drawing.body.dataset.face = face;
      if (lasts !== undefined) facing = setTimeout(lookAsAlways, lasts);
    },
    /** `more` stands below, whole. */
    say(words: string | null, more?: string) {
      if (holder !== own || !drawing) return;
      drawing.words.textContent = words;
      if (more === undefined) return;
      const [first, line] = [document.createElement('b'), document.createElement('span')];
      first.className = 'block truncate font-strong';
      first.textContent = words;
      line.className = 'block whitespace-normal text-ink-2';
      line.textContent = more;
      drawing.words.replaceChildren(first, line);
    },
    release() {
      if (holder !== own) return;
      lookAsAlways();
      holder = undefined;
      lastSeen = at;
      if (!drawing) return;
      drawing.words.textContent = null;
      drawing.body.parentElement?.toggleAttribute('data-out', false);
    },
  };
}

export type Guide = ReturnType<typeof claimGuide>;
