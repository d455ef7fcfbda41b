import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { readInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';
import { madeFile } from '../madeFile.ts';
import { mostOffset } from './headTrack.ts';
import { planRate } from './planFrames.ts';

export const jobsFolder: ProjectPath = `${sideFolder}/zentrik-reperform`;
export const mostPieces = 24;
const mostTakes = 8;

const frame = z
  .int()
  .min(0)
  .max(planRate * 3600);
const text = z.string().max(5000);
const path = z.string().min(1).max(1000);
export const stretch = z.object({ start: frame, end: frame });
export const pieceCut = stretch.extend({
  name: z.string().regex(/^P\d{1,3}[a-z]$/),
  shot: z.int().min(0).max(999),
  use: frame.min(1),
});

/** What the agent has asked for. Its takes are fixed by it. */
const reperformAsk = z.object({
  reference_video: path,
  references: z.array(path).min(1).max(9),
  person: text.exactOptional(),
  prompt: text.exactOptional(),
  delivery: z.enum(['says', 'sings']).exactOptional(),
  language: z.string().max(40).exactOptional(),
  resolution: z.string().max(20).exactOptional(),
  aspect_ratio: z.string().max(20).exactOptional(),
  takes: z.int().min(1).max(mostTakes),
});
export type ReperformAsk = z.infer<typeof reperformAsk>;

const track = z.array(z.tuple([z.number(), z.number(), z.number().positive()]).nullable()).max(1000);
const take = z.object({
  /** Which of its piece: with the job and the piece it names the paid call. */
  number: z.int().min(0).max(99),
  /** When it was asked for. */
  since: z.number(),
  /** Once it is in the project. */
  file: (madeFile as z.ZodType<MadeFile>).exactOptional(),
  /** The service could not make it. */
  failed: z.literal(true).exactOptional(),
  read: z
    .object({
      track,
      /** Why it cannot be used; goes on after its name. */
      leakWhy: z.string().nullable(),
      scene: z.number(),
    })
    .exactOptional(),
});
export type ReperformTake = z.infer<typeof take>;

const piece = pieceCut.extend({
  takes: z.array(take).max(100),
  /** What is said or sung in it. */
  line: text.exactOptional(),
  moves: text.exactOptional(),
  /** How the head moves in the source. */
  filmed: track.exactOptional(),
  /** How many takes it should have now. */
  want: z
    .int()
    .min(1)
    .max(2 * mostTakes),
  /** Its faces are blurred wider than at first. */
  retried: z.literal(true).exactOptional(),
  pick: z.object({ number: z.int(), drift: z.number(), offset: z.int().min(0).max(mostOffset) }).exactOptional(),
});
export type ReperformPiece = z.infer<typeof piece>;

const lipsShot = stretch.extend({
  state: z.enum(['todo', 'skipped', 'retry', 'done']),
  gain: z.number().positive().max(10).exactOptional(),
  /** The pass that counts; nothing where the shot stays as it is. */
  out: z
    .string()
    .regex(/^o\d+b?\.mp4$/)
    .exactOptional(),
});
export type LipsShot = z.infer<typeof lipsShot>;

/** A person put in the place of another one. It lives in the project, so that no take is ever paid for twice. */
const reperformJob = z.object({
  id: z.string().regex(/^[\da-f]{12}$/),
  ask: reperformAsk,
  /** Seconds of the source at which its frames begin. */
  start: z.number().min(0),
  seconds: z.number().positive(),
  shots: z.array(stretch).min(1).max(1000),
  kept: z.array(stretch).max(1000),
  pieces: z.array(piece).min(1).max(mostPieces),
  name: z.string().max(100).exactOptional(),
  done: z.object({ file: madeFile, seconds: z.number() }).exactOptional(),
  lips: z
    .object({
      shots: z.array(lipsShot).max(1000),
      file: (madeFile as z.ZodType<MadeFile>).exactOptional(),
      kept: z.int().exactOptional(),
      replay: z.boolean().exactOptional(),
      pace: z.number().positive().max(100).exactOptional(),
    })
    .exactOptional(),
});
export type ReperformJob = z.infer<typeof reperformJob>;

export const jobFolder = (id: string): ProjectPath => `${jobsFolder}/${id}`;
const isJobId = (id: string) => /^[\da-f]{12}$/.test(id);

/** The project may be a stranger's, and so may its records: one that cannot be read is none. */
export async function readJob(project: Folder, id: string): Promise<ReperformJob | undefined> {
  if (!isJobId(id)) return undefined;
  const text = await unlessMissing(readInside(project, `${jobFolder(id)}/job.json`));
  if (!text) return undefined;
  const job = reperformJob.parse(JSON.parse(String(text)));
  return job.id === id ? job : undefined;
}

export const saveJob = (project: Folder, job: ReperformJob): Promise<unknown> =>
  writeJsonInside(project, `${jobFolder(job.id)}/job.json`, job);

export const noJob = (id: string): string => `There is no re-performance ${id} in this project.`;
