/*
 * Checks who is matched to which camera: labelCameras with faces that agree with the microphones,
 * contradict them or are absent, and seatsByEar with made-up sound levels.
 */
import { expect, test } from 'vitest';
import { labelCameras, seatsByEar } from './labelCameras.ts';

const seen = (camera: string, seat: number | null, wide = false) => ({ camera, seat, wide, score: 1, second: 0 });
const cameras = ['A', 'B', 'W'];

test.each([
  {
    why: 'a person has the seat of their microphone, wherever they sit',
    faces: [seen('A', 0), seen('B', 1), seen('W', null, true)],
    byEar: { A: 1, B: 0 },
    shown: { A: 1, B: 0, W: 'wide' },
    seats: [1, 0],
  },
  {
    why: 'a neighbour in the picture makes no close camera a wide one',
    faces: [seen('A', null, true), seen('B', 1), seen('W', null, true)],
    byEar: { A: 0, B: 1 },
    shown: { A: 0, B: 1, W: 'wide' },
    seats: [0, 1],
  },
  {
    why: 'without faces it is heard who is close',
    faces: undefined,
    byEar: { A: 0, B: 1 },
    shown: { A: 0, B: 1, W: null },
    seats: [0, 1],
  },
])('$why', ({ byEar, faces, seats, shown }) => {
  // In the second case the first wide label is A, so the faces call A the widest. W is still
  // expected, because A hears a person of its own and drops out of the wide ones.
  const found = faces && {
    wide: faces.find(({ wide }) => wide)!.camera,
    seatsOn: 'W',
    labels: faces,
    seats: [
      { index: 0, x: 1 },
      { index: 1, x: 2 },
    ],
  };
  const labels = labelCameras(cameras, found, new Map(Object.entries(byEar)), 2);
  expect(Object.fromEntries(labels.labels.map(({ camera, seat, wide }) => [camera, wide ? 'wide' : seat]))).toEqual(
    shown,
  );
  expect([labels.wide, labels.seats]).toEqual([faces ? 'W' : null, seats]);
});

test('a camera belongs to whom it hears better than the others do', () => {
  const turns = [
    { seat: 0, start: 0, end: 5 },
    { seat: 1, start: 5, end: 10 },
  ];
  const sound = (camera: string, first: number, second: number) => ({
    ...{ camera, start: 0, hop: 0.1 },
    levels: Array.from({ length: 100 }, (_, at) => (at < 50 ? first : second)),
  });
  // A hears seat 1 at -20 against a mean of -25, a rise of 5, and B the same for seat 0. W rises
  // by 0.1 at most, below the 0.7 needed, so it gets no seat.
  expect(
    Object.fromEntries(seatsByEar([sound('A', -30, -20), sound('B', -20, -30), sound('W', -25, -25.2)], turns)),
  ).toEqual({ A: 1, B: 0 });
});
