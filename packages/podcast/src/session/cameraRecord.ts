/*
 * Describes in zod what a project's stored cameras record must look like, and reads that record.
 * `sessionAnalysis` covers the files and their places in time, `cameraLabels` who sits where and
 * how captions look, and `cameraRecord` joins them with the nudges. `readCameraRecord` hands the
 * parser to `readOnce`, so the stored text is checked against all three on its way in.
 */
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readOnce } from '../readOnce.ts';
import { parseRecord } from '../readRecord.ts';

const seconds = z.number();
/**
 * Whole numbers from 0 to 7, so eight seats at most; 8 or 1.5 fails the check.
 */
const seat = z.number().int().min(0).max(7);
/**
 * Keys are strings, as in any JSON object, and are not held to the range of `seat`.
 */
const bySeat = z.record(z.string(), z.string());

/**
 * `runs` is a list of lists: a camera has runs, and a run has files.
 */
export const sessionAnalysis = z.object({
  cameras: z.array(
    z.object({
      name: z.string(),
      fps: z.number(),
      size: z.object({ width: z.number(), height: z.number() }),
      runs: z.array(
        z.array(
          z.object({
            rel: z.string(),
            duration: seconds,
            status: z.enum(['placed', 'doubtful', 'unplaced']),
            s: z.number(),
            maxResidualMs: z.number(),
            segments: z.array(z.object({ start: seconds, mediaStart: seconds, duration: seconds })),
          }),
        ),
      ),
    }),
  ),
  session: z.object({
    duration: seconds,
    clips: z.array(
      z.object({ camera: z.string(), rel: z.string(), start: seconds, mediaStart: seconds, duration: seconds }),
    ),
    audio: z.array(z.object({ rel: z.string(), start: seconds })),
    flags: z.array(z.object({ rel: z.string(), reason: z.string() })),
  }),
  takes: z.array(z.object({ mixes: z.array(z.array(z.string())) })),
  mics: z.array(z.array(z.string())),
  reference: z.string().optional(),
});

/**
 * Null and absent differ for `captionPick`: `editSignals` suggests captions when it is absent, but
 * not when it is null. `wide` and `by` take a single value each, so anything else is said by
 * leaving them out.
 */
export const cameraLabels = z.object({
  wide: z.string().nullable(),
  seats: z.array(seat),
  labels: z.array(
    z.object({
      camera: z.string(),
      seat: seat.nullable(),
      wide: z.literal(true).optional(),
      by: z.literal('person').optional(),
    }),
  ),
  people: z.array(z.string()).optional(),
  captionStyles: bySeat.optional(),
  captionColors: bySeat.optional(),
  captionPick: z
    .object({ style: z.string(), text: z.string().optional(), highlight: z.string().optional() })
    .nullable()
    .optional(),
  voices: z
    .object({ key: z.string(), seats: z.array(seat.nullable()), offCamera: z.array(z.string()).optional() })
    .optional(),
});

/**
 * Any `schema` but 1 fails. Labels and nudges may be missing, the analysis may not.
 */
const cameraRecord = z.object({
  schema: z.literal(1),
  folder: z.string(),
  analysis: sessionAnalysis,
  labels: cameraLabels.optional(),
  nudges: z.record(z.string(), z.number()).optional(),
});

const parseCameras = (text: string): CameraRecord | undefined => parseRecord(text, cameraRecord);

/** Nothing before a recording is lined up. Whoever changes it takes a copy. */
export const readCameraRecord = (project: Folder): Promise<CameraRecord | undefined> =>
  readOnce(project, records.cameras, parseCameras);
