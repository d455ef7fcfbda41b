/*
 * Checks the way from speaker turns to pieces of video. The table gives planShots short texts of
 * who speaks when and compares the shots, also written as text; the last test hands ready-made
 * shots to shotsToPieces. Turns, pauses, laughs and kept spans are in seconds of the recording,
 * while the expected shots are in seconds of the episode.
 */
import { expect, test } from 'vitest';
import { planShots, type ShotOrder } from './planShots.ts';
import type { SpeakerTurn } from './shots.ts';
import { shotsToPieces } from './shotsToPieces.ts';

/**
 * The expected times follow from these numbers: a shot under 2 seconds is absorbed, and one of 20
 * or more is left for 3 seconds if a cut point allows it.
 */
const style = { speakerCuts: true, maxShot: 20, awayShot: 3, minShot: 2 };
const cameras = {
  wide: 'W',
  labels: [
    { camera: 'A', seat: 0 },
    { camera: 'B', seat: 1 },
    { camera: 'W', seat: null, wide: true as const },
  ],
};
/** "0 0-10, 1 10-20": who speaks when. */
const turnsOf = (text: string): SpeakerTurn[] =>
  text.split(', ').flatMap((turn) => {
    // A text that does not match, such as the empty default, gives no turns. Seats have a single
    // digit.
    const [, seat, start, end] = /(\d) ([\d.]+)-([\d.]+)/.exec(turn) ?? [];
    return seat ? [{ seat: Number(seat), start: Number(start), end: Number(end) }] : [];
  });
/**
 * The zoom follows the camera's letter only where it is not 1, as in "A1.2 21-24". Rounding to two
 * places keeps float noise out of the comparison.
 */
const shown = (order: Partial<ShotOrder>) =>
  planShots({ turns: [], keep: [{ start: 0, end: 30 }], cameras, style, ...order })
    .map(({ camera, end, start, zoom }) => `${camera}${zoom === 1 ? '' : zoom} ${+start.toFixed(2)}-${+end.toFixed(2)}`)
    .join(', ');

// Some cases sit close to a limit. The overlap from 11 would leave B only 10 to 11, so W takes
// that second and starts at 10. In a shot of 0 to 30 a cut may come no later than 30 - 3 - 2 = 25,
// so the pause ending at 21 is used and the one ending at 25.5 is not. With 5 to 15 cut out,
// second 18 of the recording is second 8 of the episode.
test.each<{ why: string; talk?: string; order?: Partial<ShotOrder>; shots: string }>([
  { why: 'whoever speaks is shown until somebody else begins', talk: '0 1-9, 1 11-30', shots: 'A 0-11, B 11-30' },
  { why: 'nothing is kept', order: { keep: [] }, talk: '0 1-9', shots: '' },
  {
    why: 'a style without cuts to speakers',
    order: { style: { ...style, speakerCuts: false } },
    talk: '0 1-9, 1 11-30',
    shots: 'W 0-30',
  },
  { why: 'a word thrown in changes no picture', talk: '0 0-9, 1 9-10, 0 10-19', shots: 'A 0-30' },
  {
    why: 'a quick exchange shows both',
    talk: '0 0-9, 1 9-10, 0 10-11, 1 11-12, 0 12-30',
    shots: 'A 0-9, W 9-12, A 12-30',
  },
  {
    why: 'what others say briefly is heard, not seen, in a style for one lead',
    order: { style: { ...style, favorLead: true } },
    talk: '0 0-9, 1 9-12, 0 12-20, 1 20-30',
    shots: 'A 0-20, B 20-30',
  },
  {
    why: 'both talk: a long shot ends there, one that would be left too short goes',
    order: { overlaps: [{ start: 11, end: 14 }] },
    talk: '0 0-10, 1 10-30',
    shots: 'A 0-10, W 10-14, B 14-30',
  },
  {
    why: 'a laugh shows all, and long enough',
    order: { laughs: [{ start: 10, end: 11 }] },
    talk: '0 0-30',
    shots: 'A 0-10, W 10-12, A 12-30',
  },
  {
    why: 'a long shot is left at a pause, for a moment',
    order: {
      pauses: [
        { start: 12, end: 13 },
        { start: 20.5, end: 21 },
      ],
    },
    talk: '0 0-30',
    shots: 'A 0-21, W 21-24, A 24-30',
  },
  {
    why: 'one that would leave too little behind is not',
    order: { pauses: [{ start: 25, end: 25.5 }] },
    talk: '0 0-30',
    shots: 'A 0-30',
  },
  {
    why: 'the only camera comes closer in place of another one',
    order: { cameras: { wide: null, labels: [{ camera: 'A', seat: 0 }] }, pauses: [{ start: 20.5, end: 21 }] },
    talk: '0 0-30',
    shots: 'A 0-21, A1.2 21-24, A 24-30',
  },
  {
    why: 'one camera that shows everybody stays as it is',
    order: { cameras: { wide: 'W', labels: [] }, pauses: [{ start: 20.5, end: 21 }] },
    talk: '0 0-30',
    shots: 'W 0-30',
  },
  {
    why: 'times are the episode’s',
    order: {
      keep: [
        { start: 0, end: 5 },
        { start: 15, end: 25 },
      ],
    },
    talk: '0 0-18, 1 18-30',
    shots: 'A 0-8, B 8-15',
  },
])('$why', ({ order, shots, talk = '' }) => {
  expect(shown({ turns: turnsOf(talk), ...order })).toBe(shots);
});

test('pieces go on where the recording is cut, and the camera of everybody needs none', () => {
  // Both files begin at second 1 of the recording, so there is no picture for the first second and
  // A's first piece starts at 1 rather than 0.
  const clips = ['A', 'W'].map((camera) => ({ camera, rel: `${camera}.mp4`, start: 1, mediaStart: 0, duration: 30 }));
  const shots = [
    { start: 0, end: 8, camera: 'A', seat: 0, zoom: 1.2 },
    { start: 8, end: 15, camera: 'W', seat: null, zoom: 1 },
  ];
  const keep = [
    { start: 0, end: 5 },
    { start: 15, end: 25 },
  ];
  const piece = { camera: 'A', rel: 'A.mp4', seat: 0, zoom: 1.2 };
  const pieces = shotsToPieces({ shots, wide: 'W', clips, keep });
  // The cut at episode second 5 splits A's shot in two. Recording second 15 is second 14 of the
  // file, hence the jump in mediaStart from 4 to 14.
  expect(pieces).toEqual([
    { ...piece, start: 1, duration: 4, mediaStart: 0 },
    { ...piece, start: 5, duration: 3, mediaStart: 14 },
  ]);
  // W's shot lies within the second kept span, so it adds just one piece.
  expect(shotsToPieces({ shots, wide: 'W', clips, keep, includeWide: true })).toHaveLength(3);
});
