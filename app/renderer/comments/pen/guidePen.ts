import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { flyGuide } from '../../guide/flight.ts';
import { forFrames } from '../../guide/frames.ts';
import { claimGuide, type Guide } from '../../guide/guideHand.ts';
import { inks } from '../../composer/comments/penStroke.ts';
import { guideAngle, halfTurn } from './guideAngle.ts';
import { inkDroplet, sprayInk } from './inkDroplet.ts';
import type { StrokeShape } from './strokeShape.ts';
import { usePen } from './usePen.ts';

/** Degrees: as over a right hand. */
const USUAL = 150;
/** Pixels from the tip to his middle. */
const REACH = 18;
/** Milliseconds without a movement after which he goes. */
const STAYS = { hovering: 1500, drawn: 700 };

/** One pen, so one visit. */
let hand: Guide | undefined;
let stroke: Points = [];
let leaving: ReturnType<typeof setTimeout> | undefined;
let ended = new AbortController();

function leaveAfter(milliseconds: number) {
  clearTimeout(leaving);
  leaving = setTimeout(letGoOfPen, milliseconds);
}

export function letGoOfPen(): void {
  clearTimeout(leaving);
  ended.abort();
  hand?.release();
  hand = undefined;
  stroke = [];
}

/** Zibbo holds the pen at its tip, and keeps off what is drawn. In the window's pixels. */
export function guideFollowsPen(tip: Point, isDown: boolean): void {
  if (reducedMotion()) return;
  if (!hand?.holds()) {
    ended.abort();
    ended = new AbortController();
    stroke = [];
    hand = claimGuide(tip);
  }
  if (isDown) {
    if (stroke.length === 0) {
      hand.squeeze(0.5);
      hand.look('draws');
    }
    stroke.push([tip.x, tip.y]);
  }
  const from = hand.angle();
  const wanted = isDown ? guideAngle(tip, stroke, { want: USUAL, base: USUAL, from }, REACH) : USUAL;
  hand.steer(tip, { angle: from + halfTurn(wanted - from) * 0.18 });
  if (isDown) clearTimeout(leaving);
  else leaveAfter(STAYS.hovering);
}

/** The pen is lifted. */
export function guideReactsToStroke(shape: StrokeShape, isKept: boolean): void {
  const { kind } = shape;
  const own = hand;
  const points = stroke.length;
  stroke = [];
  if (!own?.holds()) return;
  own.squeeze(0);
  leaveAfter(STAYS.drawn);
  if (!isKept || points < 2 || kind === 'line') return;
  const [tip, angle] = [own.at(), own.angle()];
  own.look(kind === 'loop' ? 'sleepy' : 'winks', { loop: 620, scribble: 760, flick: 320 }[kind]);
  const ink = inks[usePen.getState().ink];
  if (kind === 'scribble') sprayInk(tip, { x: 0, y: -120 }, 7, ink);
  if (kind === 'flick') {
    const slower = Math.min(240, shape.speed / 7) / shape.speed;
    sprayInk(tip, { x: shape.vx * slower, y: shape.vy * slower }, 5, ink);
  }
  // Once round after a scribble; a nod after a loop and a flick.
  const turn = (progress: number) => (kind === 'scribble' ? 360 * progress : 24 * Math.sin(Math.PI * progress));
  void forFrames(
    320,
    ended.signal,
    (progress) => own.at() === tip && own.steer(tip, { angle: angle + turn(progress) }),
  );
}

/** He dips the pen into the colour that was chosen. */
export async function guideDipsPen(button: Element): Promise<void> {
  if (reducedMotion()) return;
  letGoOfPen();
  ended = new AbortController();
  const { signal } = ended;
  const { left, top, width } = button.getBoundingClientRect();
  const target = { x: left + width / 2, y: top + 4 };
  const own = (hand = claimGuide(target));
  const holds = (angle: number, down: number) => own.steer({ x: target.x, y: target.y + down }, { angle });
  if (!(await flyGuide(own, () => target, signal))) return;
  own.look('sleepy', 300);
  await forFrames(150, signal, (progress) => holds(-135 + halfTurn(90 + 135) * progress, 5 * progress));
  if (signal.aborted || !own.holds()) return;
  const colour = inks[usePen.getState().ink];
  inkDroplet({ x: target.x + 6, y: target.y }, { x: target.x + 16, y: target.y + 34 }, colour);
  await forFrames(320, signal, (progress) => holds(90, 5 - 11 * progress));
  if (hand === own) letGoOfPen();
}

/** A finished drawing goes to its line beside the message, and he takes it there. */
export async function guideCarries(rowId: string): Promise<void> {
  if (reducedMotion() || !hand?.holds()) return;
  const own = hand;
  clearTimeout(leaving);
  const row = () => document.querySelector(`[data-edit-row="${CSS.escape(rowId)}"]`)?.getBoundingClientRect();
  // The line is there with the next picture of the page.
  await new Promise(requestAnimationFrame);
  if (row()) await flyGuide(own, () => ({ x: (row()?.left ?? 0) + 20, y: (row()?.bottom ?? 0) - 4 }), ended.signal);
  if (hand === own) letGoOfPen();
}
