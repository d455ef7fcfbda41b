import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { between, easeInOut } from '../../guide/easings.ts';
import { forFrames } from '../../guide/frames.ts';
import { useStageView, wholeView, type StageView } from '../../stage/zoom/stageView.ts';

/** Of the picture, in the direction in which they need most of it: what has changed comes to fill so much. */
const FILLED = 0.7;
/** Per cent. A smaller step is not worth the way. */
const [LEAST, MOST] = [120, 170];
const LASTS = 400;
/** On its way the picture steps back by this share, as a camera that is carried. */
const LIFT = 0.03;

const around = (boxes: readonly Box[]): Box => {
  const [x, y] = [Math.min(...boxes.map((box) => box.x)), Math.min(...boxes.map((box) => box.y))];
  const right = Math.max(...boxes.map((box) => box.x + box.width));
  const bottom = Math.max(...boxes.map((box) => box.y + box.height));
  return { x, y, width: right - x, height: bottom - y };
};

/** The way back of the latest show. What comes next measures the picture where it will stay. */
let wayBack = Promise.resolve();

/**
 * Brings the picture nearer to small things that change. A person who has chosen a view, before or meanwhile, keeps it.
 * `film`: its size in its own pixels. Answers the way back.
 */
export async function comeNear(boxes: readonly Box[], film: Size, picture: Element, signal: AbortSignal) {
  const { height, width, x, y } = around(boxes);
  const zoomPercent = Math.min(MOST, (100 * FILLED) / Math.max(width / film.width, height / film.height));
  await wayBack;
  const shown = picture.getBoundingClientRect();
  const before = useStageView.getState();
  if (zoomPercent < LEAST || before.zoomPercent !== wholeView.zoomPercent) return () => {};
  const pan = (middle: number, pixels: number) => ((0.5 - middle) * pixels * zoomPercent) / 100;
  const near: StageView = {
    zoomPercent,
    panX: pan((x + width / 2) / film.width, shown.width),
    panY: pan((y + height / 2) / film.height, shown.height),
  };
  let own = before;
  const show = (view: StageView) => {
    if (useStageView.getState() === own) useStageView.setState((own = view), true);
  };
  const go = (from: StageView, to: StageView, over: AbortSignal) =>
    forFrames(LASTS, over, (progress) => {
      const way = easeInOut(progress);
      const along = (name: keyof StageView) => between(from[name], to[name], way);
      const lifted = along('zoomPercent') * (1 - LIFT * Math.sin(Math.PI * progress));
      show(progress === 1 ? to : { zoomPercent: lifted, panX: along('panX'), panY: along('panY') });
    });
  await go(wholeView, near, signal);
  return () => {
    if (signal.aborted) show(wholeView);
    else wayBack = go(near, wholeView, new AbortController().signal);
  };
}
