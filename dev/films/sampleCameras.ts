/*
 * Builds the camera record of the sample session from the same `sessionDevices` that `makeSession`
 * films with, so times, names and seats agree without any measuring.
 */
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { sessionDevices } from './makeSession.ts';

/** What lining up the sample session finds, for work that begins behind it. */
export const sampleCameras = (folder: Folder): CameraRecord => ({
  schema: 1,
  folder,
  analysis: {
    cameras: sessionDevices.map(({ name, file, began, ppm }) => {
      // A camera that began late has less film: 60 - 0.84 = 59.16 s for CAM A, as `makeSession`
      // cuts it.
      const of = { rel: `${name}/${file}`, duration: 60 - began, status: 'placed' as const, maxResidualMs: 0 };
      // The rate of the clock: 60 ppm gives 1.00006, -40 gives 0.99996.
      const runs = [[{ ...of, s: 1 + ppm / 1e6, segments: [] }]];
      return { name, fps: 25, size: { width: 640, height: 360 }, runs };
    }),
    session: {
      duration: 60,
      clips: sessionDevices.map(({ name, file, began }) => {
        const rel = `${name}/${file}`;
        // On the session's time CAM B lies from 2.36 to 60.
        return { camera: name, rel, start: began, mediaStart: 0, duration: 60 - began };
      }),
      audio: [{ rel: 'RECORDER/TALK_LR.WAV', start: 0 }],
      flags: [],
    },
    takes: [{ mixes: [['RECORDER/TALK_LR.WAV']] }],
    mics: [['RECORDER/TALK_Tr1.WAV', 'RECORDER/TALK_Tr2.WAV']],
  },
  labels: {
    wide: 'WIDE',
    seats: [0, 1],
    labels: sessionDevices.map(({ name, near }) =>
      near === undefined ? { camera: name, seat: null, wide: true } : { camera: name, seat: near },
    ),
  },
});
