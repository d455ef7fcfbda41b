/*
 * Feeds lists of paths to classifySession and compares the cameras, recordings and reasons that
 * come out; no files are needed, as paths are all it looks at.
 */
import { expect, test } from 'vitest';
import { classifySession } from './sessionLayout.ts';

// In the first case `Shoot/` is taken off for naming but stays in the paths. In the second `DCIM`
// is a card folder, so its camera is called `video`, and numbers sort by value: cam2 before cam10.
// In the third `-2` marks part 2, while a name without it is part 0.
test.each([
  {
    why: 'one more folder around the session is looked through',
    rels: ['Shoot/CamB/C002.mp4', 'Shoot/CamA/C001.mp4', 'Shoot/Zoom/Show_Tr1.wav', 'Shoot/Zoom/Show_LR.wav'],
    cameras: ['CamA', 'CamB'],
    recorder: [{ stem: 'Show', part: 0, mix: 'Shoot/Zoom/Show_LR.wav', tracks: ['Shoot/Zoom/Show_Tr1.wav'] }],
    ignored: [],
  },
  {
    why: "a card's folders are no names, and its small copies and sounds are no recordings",
    rels: ['DCIM/100/C001.MP4', 'cam10/C1.mp4', 'cam2/C1.mp4', 'cam2/C1.wav', 'cam2/SUB/C1.mp4'],
    cameras: ['cam2', 'cam10', 'video'],
    recorder: [],
    ignored: ["cam2/C1.wav: a camera's own sound", "cam2/SUB/C1.mp4: a camera's own small copy"],
  },
  {
    why: 'parts and second mixes are told apart',
    rels: ['a.mp4', 'Z/Show_LR.wav', 'Z/Show_MIX.wav', 'Z/Show_Tr1-2.wav', 'Z/Show_Tr2-2.wav', 'Music/song.mp3'],
    cameras: ['video'],
    recorder: [
      { stem: 'Show', part: 0, mix: 'Z/Show_LR.wav', tracks: [] },
      { stem: 'Show', part: 2, mix: null, tracks: ['Z/Show_Tr1-2.wav', 'Z/Show_Tr2-2.wav'] },
    ],
    ignored: [
      "Music/song.mp3: audio outside the recorder's folder",
      'Z/Show_MIX.wav: a second mix of the same recording',
    ],
  },
])('$why', ({ cameras, ignored, recorder, rels }) => {
  const layout = classifySession(rels);
  expect(layout.cameras.map(({ name }) => name)).toEqual(cameras);
  expect(layout.recorder).toEqual(recorder);
  expect(layout.ignored.map(({ rel, why }) => `${rel}: ${why}`)).toEqual(ignored);
});

test('folders that could be the recorder alike are told', () => {
  // Both folders rank the same, with one track-named file each, so the name decides: A is taken
  // and B stays as spare.
  const { ambiguous, micTracks, spare } = classifySession(['cam/a.mp4', 'B/x_Tr1.wav', 'A/x_Tr1.wav']);
  expect({ ambiguous, micTracks, spare: spare.map(({ rel }) => rel) }).toEqual({
    ambiguous: ['A', 'B'],
    micTracks: ['A/x_Tr1.wav'],
    spare: ['B/x_Tr1.wav'],
  });
});
