/*
 * Plays changes on the picture: it picks the acts to show, plans the guide's path over them, then
 * on each frame moves the guide, places the change frames and sends the film how far each act has
 * come. Acts are measured in the film's own pixels, the guide and the frames in window pixels. An
 * abort ends the show early, and the view and the dimming are put back either way.
 */
import type { StageAct } from '@vantora/studio-contracts/stage/stageElement.ts';
import type { Box, Point } from '@vantora/studio-contracts/units.ts';
import { pathAt, planChoreography, type Act } from '../../guide/choreography.ts';
import { between, easeInOut, within } from '../../guide/easings.ts';
import { forFrames } from '../../guide/frames.ts';
import type { Guide } from '../../guide/guideHand.ts';
import type { Player } from '../../player/player.ts';
import { markChangeRow } from './changeRow.ts';
import { createFrames } from './changeFrames.ts';
import { comeNear } from './comeNear.ts';
import { dimAround } from './dimAround.ts';

interface Parts {
  player: Player;
  acts: readonly StageAct[];
  /** The others are given back at once. */
  isActed: (place: number) => boolean;
  guide: Guide;
  runId: string | undefined;
  signal: AbortSignal;
}

/** How long a frame is seen again at the end. Milliseconds. */
const RIPPLE = 260;
/**
 * For acts that are not played: progress 1 is the finished change.
 */
const WHOLE = { progress: 1, heading: { x: 1, y: 0 } };

/** Zibbo goes from one changed thing to the next; as he touches it, it becomes what it is. */
export async function actOnStage({ acts, guide, isActed, player, runId, signal }: Parts): Promise<void> {
  const picture = document.querySelector('[data-film-box]');
  const { height, width } = player.store.getState().size;
  const link = player.link();
  if (!picture || !link) return;
  // Both boxes must overlap the picture. One that only touches the edge does not count: in a film
  // 1920 wide, x = 1920 is outside.
  const isSeen = ({ to, from }: StageAct) =>
    [from, to].every((box) => box.x < width && box.y < height && box.x + box.width > 0 && box.y + box.height > 0);
  // The place in acts is kept because draws is indexed by it, while the plan counts within shown.
  // If the second of three acts is left out, input 1 writes to draws[2].
  const shown = acts.flatMap((act, place) => (isActed(place) && isSeen(act) ? [{ act, place }] : []));
  if (shown.length === 0) return;
  const boxes = shown.flatMap(({ act: { from, to } }) => [from, to]);
  const lighten = dimAround('[data-stage]');
  const goBack = await comeNear(boxes, { width, height }, picture, signal);

  const play = async () => {
    if (signal.aborted) return;
    // Measured after comeNear has finished, so that positions fit the picture as it stands now. A
    // film 1920 wide shown at 960 has scale 0.5, and x = 400 lies 200 pixels from its left edge.
    const film = picture.getBoundingClientRect();
    const scale = film.width / width;
    const onScreen = (box: Box): Box => ({
      x: film.left + box.x * scale,
      y: film.top + box.y * scale,
      width: box.width * scale,
      height: box.height * scale,
    });
    const draws = acts.map(() => WHOLE);

    const plan = planChoreography(
      shown.map(({ act }): Act => {
        const [touch, end] = [act.from, act.to].map((box) => touchPoint(onScreen(box))) as [Point, Point];
        return { kind: act.kind, chars: act.chars, touch, end };
      }),
      guide.at(),
      { unit: film.height / 1080, bounds: film },
    );
    const frames = createFrames(shown.length);
    // On abort the frames go at once; removing them again below does no harm.
    signal.addEventListener('abort', frames.remove);
    const marks = shown.map(({ act: { id, keys } }) => markChangeRow(runId, [id, keys[0]]));
    let told = 0;
    await forFrames(plan.total, signal, (progress) => {
      const time = progress * plan.total;
      const reached = plan.acts.filter(({ tTouch }) => time > tTouch).length;
      if (reached !== told) guide.say(shown.length > 1 ? `${reached} of ${shown.length}` : null);
      told = reached;
      guide.steer(pathAt(plan, time));
      const press = plan.presses.find(({ t0, t1 }) => time >= t0 && time < t1);
      // Half a sine wave: for a press from 100 to 300 the squeeze is 0 at 100, 1 at 200 and back
      // near 0 at 300.
      guide.squeeze(press ? Math.sin((Math.PI * (time - press.t0)) / (press.t1 - press.t0)) : 0);
      for (const { frameEnd, heading, input, plays, ripple, tTouch } of plan.acts) {
        const { act, place } = shown[input]!;
        const done = easeInOut(within((time - tTouch) / plays));
        draws[place] = { progress: done, heading };
        const isNow = time >= tTouch && time < frameEnd;
        const isFramed = isNow || (time >= ripple && time < ripple + RIPPLE);
        frames.show(input, isFramed && act.kind !== 'removed' ? onScreen(partWay(act, done)) : null, isNow);
      }
      // A copy is sent, as draws is written again on the next frame. It holds every act, also
      // those not shown.
      void link.requestNewest('acting', 'act-draw', [...draws]);
    });
    for (const unmark of marks) unmark();
    frames.remove();
  };
  try {
    await play();
  } finally {
    goBack();
    lighten();
  }
}

/**
 * Only the position travels; the size is that of the end from the start.
 */
const partWay = ({ from, to }: StageAct, progress: number): Box => ({
  ...to,
  x: between(from.x, to.x, progress),
  y: between(from.y, to.y, progress),
});

/** Low at its right side, so that he hides little of it. */
const touchPoint = ({ height, width, x, y }: Box): Point => ({ x: x + width * 0.82, y: y + height * 0.72 });
