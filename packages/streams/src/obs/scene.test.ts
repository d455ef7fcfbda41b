/*
 * Checks that a scene's camera item becomes the rectangle it covers in the picture, or null where
 * it cannot serve as an inset. The cases start from one base item, with canvas and output of the
 * same size.
 */
import { expect, test } from 'vitest';
import { cameraIn } from './readScene.ts';

const canvas = { width: 1920, height: 1080 };
const camera = {
  ...{ sourceWidth: 1280, sourceHeight: 720, scaleX: 0.25, scaleY: 0.25, rotation: 0, alignment: 5 },
  ...{ positionX: 100, positionY: 50, boundsType: 'OBS_BOUNDS_NONE' },
};
// The crop leaves (1280 - 640) * 0.25 = 160 pixels centred on x 0, of which 80 lie inside. The box
// scales by 400 / 1280, and 50 + (400 - 225) / 2 = 137.5 becomes 138.
test.each([
  { why: 'as it stands', items: [camera], found: { left: 100, top: 50, width: 320, height: 180 } },
  {
    why: 'placed by its middle, cropped, and partly outside',
    items: [{ ...camera, alignment: 0, positionX: 0, positionY: 540, cropLeft: 320, cropRight: 320 }],
    found: { left: 0, top: 450, width: 80, height: 180 },
  },
  {
    why: 'fitted into a box',
    items: [{ ...camera, boundsType: 'OBS_BOUNDS_SCALE_INNER', boundsWidth: 400, boundsHeight: 400 }],
    found: { left: 100, top: 138, width: 400, height: 225 },
  },
  { why: 'one that fills the picture is no inset', items: [{ ...camera, scaleX: 1.4, scaleY: 1.4 }], found: null },
  { why: 'a turned one cannot be cut out', items: [{ ...camera, rotation: 12 }], found: null },
  {
    why: 'the first of two that are equally large',
    items: [camera, { ...camera, positionX: 900 }],
    found: { left: 100, top: 50, width: 320, height: 180 },
  },
])('the camera in the picture: $why', ({ found, items }) => {
  expect(cameraIn(items, { canvas, output: canvas })).toEqual(found);
});
