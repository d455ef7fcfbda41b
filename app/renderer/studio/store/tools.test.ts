/*
 * Checks which tool is in hand after a series of tool changes on the shared studio store. Each row
 * lists steps that call the store's actions, then the expected tools over the picture, over the
 * timeline and for a press on a clip.
 */
import { beforeEach, expect, test } from 'vitest';
import { resetStudio, useStudio } from './studioStore.ts';
import { toolOverTimeline } from './toolsSlice.ts';

// This leaves `toolsOff` as it is, so a row that switches a tool off must also switch it on again
// before it ends.
beforeEach(resetStudio);

type Studio = ReturnType<typeof useStudio.getState>;
const draw = ({ takeTool }: Studio) => takeTool('draw', 'timeline');

test.each<{ why: string; steps: ((studio: Studio) => void)[]; inHand: string[] }>([
  { why: 'the pen taken over the timeline stays there', steps: [draw], inHand: ['select', 'draw', 'select'] },
  {
    why: 'a comment can be about anything',
    steps: [draw, ({ takeTool }) => takeTool('comment', 'timeline')],
    inHand: ['comment', 'comment', 'select'],
  },
  {
    why: 'clips are cut, not drawn on, once the razor is taken',
    steps: [({ takeTool }) => takeTool('draw'), ({ setTool }) => setTool('razor')],
    inHand: ['draw', 'select', 'razor'],
  },
  {
    why: 'the select tool lays all of them down',
    steps: [({ setTool }) => setTool('razor'), ({ takeTool }) => takeTool('select')],
    inHand: ['select', 'select', 'select'],
  },
  {
    why: 'a tool that is switched off is laid down, and does not come back by itself',
    steps: [
      ({ takeTool }) => takeTool('draw'),
      ({ setToolOff }) => setToolOff('draw', 'The folder is gone.'),
      ({ takeTool }) => takeTool('draw'),
      ({ setToolOff }) => setToolOff('draw', null),
    ],
    inHand: ['select', 'select', 'select'],
  },
])('$why', ({ inHand, steps }) => {
  for (const step of steps) step(useStudio.getState());
  const studio = useStudio.getState();
  // After the razor, `draw` stays over the picture, while `timelineTool` becomes `select` and
  // hides it from the timeline: `draw`, `select`, `razor`.
  expect([studio.previewTool, toolOverTimeline(studio), studio.activeTool]).toEqual(inHand);
});
