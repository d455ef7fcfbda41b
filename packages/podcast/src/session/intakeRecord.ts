import type { SessionAnalysis } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { cameraLabels, sessionAnalysis } from './cameraRecord.ts';

/** In the order in which they are done. */
export const intakeSteps = ['analyze', 'proxies', 'labels', 'write'] as const;
export type IntakeStep = (typeof intakeSteps)[number];

const state = z.enum(['pending', 'done', 'skipped', 'failed']);

const intakeRecord = z.object({
  schema: z.literal(1),
  folder: z.string(),
  steps: z.record(z.enum(intakeSteps), state),
  error: z.string().optional(),
  /** These files of the folder, and no others. */
  only: z.array(z.string()).optional(),
  analysis: sessionAnalysis.optional(),
  labels: cameraLabels.optional(),
});

/** How far a recording has come in. It is there while that goes on, or could go on. */
export type IntakeRecord = Omit<z.infer<typeof intakeRecord>, 'analysis'> & { analysis?: SessionAnalysis };

export const readIntake = (project: Folder): Promise<IntakeRecord | undefined> =>
  readRecord(project, records.intake, intakeRecord);

export const writeIntake = (project: Folder, intake: IntakeRecord) => writeJsonInside(project, records.intake, intake);

export const firstStep = (intake: IntakeRecord, stands: z.infer<typeof state>): IntakeStep | undefined =>
  intakeSteps.find((step) => intake.steps[step] === stands);
