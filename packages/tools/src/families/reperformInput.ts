/*
 * Holds the input fields for putting another person into a filmed video, and carries such a call
 * out. It runs in two steps tied together by a job: a call without `reperform_job` checks the wish
 * and returns a free plan; a call with it stores the words and notes, then orders the video and
 * reports on it. The caller must send only calls that have a `reference_video` or a
 * `reperform_job`; for other clips, withoutReperform takes these fields away again.
 */
import type { PieceNotes, Word } from '@vantora/making/reperform/withWords.ts';
import type { ReperformWish } from '@vantora/making/reperform/planReperformance.ts';
import type { VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { defaultVideoModel } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { checkVideoOptions } from '@vantora/studio-contracts/making/videoOptions.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import type { ToolAnswer, ToolCall } from '../tool.ts';

/** Puts a person in the place of somebody who was filmed. */
export interface Reperformances {
  /** Free: who is there, or what will be made. */
  plan: (project: Folder, wish: ReperformWish, signal: AbortSignal) => Promise<object>;
  /** Free: what is said and done in the pieces that have no takes yet. */
  note: (project: Folder, job: string, said: { words: Word[]; notes: PieceNotes }) => Promise<void>;
  /** Where it has got to, in words. */
  progress: (project: Folder, job: string) => Promise<string>;
}

const file = z.string().min(1).max(1000);
const words = z.string().max(5000);

/**
 * A plain record of fields, so it can be joined to the input of another tool. Its keys are also
 * the list that withoutReperform removes, so a field added here disappears from ordinary clip
 * requests as well.
 */
export const reperformInput = {
  reference_video: file
    .optional()
    .describe(
      'Video of the project in which another person takes the place of the one who was filmed; cuts, movement and sound stay. Needs face_clip or references. The first call plans and is free',
    ),
  reference_start: z.number().min(0).optional().describe('Second of it to begin at; `duration` is how much of it'),
  face_clip: file.optional().describe('A few seconds of the new person looking at the camera; better than photos'),
  performer: z.string().length(1).optional().describe('Letter of who is replaced, where several people are seen'),
  person: words.optional().describe('What the new person looks like and wears'),
  delivery: z.enum(['says', 'sings']).optional(),
  takes: z.int().min(1).max(8).optional().describe('The most for each piece, 4 unless said'),
  reperform_job: z.string().max(40).optional().describe('Makes what was planned, or goes on with it'),
  words: z
    .array(z.object({ text: z.string().max(200), start: z.number() }))
    .max(5000)
    .optional()
    .describe("With reperform_job: what the plan's audio says, with seconds"),
  notes: z
    .record(z.string(), z.object({ moves: words.optional(), line: words.optional() }))
    .optional()
    .describe('With reperform_job, by piece: how the person moves in it, and what they say'),
};

/**
 * The fields above plus those that any clip has. The `unknown` ones are only tested for being
 * present, so their shape doesn't matter here.
 */
type Input = z.output<z.ZodObject<typeof reperformInput>> &
  Pick<VideoRequest, 'aspect_ratio' | 'duration' | 'language' | 'model' | 'name' | 'resolution'> & {
    prompt?: string | undefined;
    references: string[];
    segments?: unknown;
    continue_from?: unknown;
    camera?: unknown;
  };

interface ReperformCall {
  reperformances: Reperformances;
  make: (call: ToolCall, action: string, request: VideoRequest, id: string) => Promise<ToolAnswer>;
}

/** The same in whatever conversation: it is one order. */
const rowOf = (job: string) => `${job.slice(0, 8)}-${job.slice(8)}-4000-8000-${job}`;

/**
 * Drops the keys whose value is undefined, so that an option nobody gave is absent instead of
 * present and empty. Other falsy values stay: a `reference_start` of 0 is kept.
 */
const known = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as {
    [Name in keyof Fields]?: Exclude<Fields[Name], undefined>;
  };

/** What is left for any other clip. */
export function withoutReperform<Asked extends object>(asked: Asked): Omit<Asked, keyof typeof reperformInput> {
  // Goes by name, not by value: a listed field is removed even if it is undefined, and shared ones
  // such as `prompt` or `duration` stay.
  const names = new Set(Object.keys(reperformInput));
  return Object.fromEntries(Object.entries(asked).filter(([name]) => !names.has(name))) as never;
}

export async function callReperform(
  { notes = {}, reperform_job: job, words: said = [], ...wish }: Input,
  call: ToolCall,
  { make, reperformances }: ReperformCall,
): Promise<ToolAnswer> {
  const { project, signal } = call;
  // The job decides the step. Once there is one, the rest of `wish` is not read: the plan already
  // holds it, and new options given along with the job change nothing.
  if (job === undefined) {
    const { camera, continue_from, model, reference_video: video, references, segments, ...rest } = wish;
    // These are refused instead of dropped, so the agent learns that they have no effect here. All
    // of the checks come before `plan`.
    if (segments !== undefined || continue_from !== undefined)
      throw new Refusal("reference_video can't be combined with segments or continue_from.");
    if (camera !== undefined) throw new Refusal("A re-performance follows the source's own camera; leave camera out.");
    // Naming the default model is allowed, but it isn't passed on, since there is no choice to
    // make.
    if (model !== undefined && model !== defaultVideoModel)
      throw new Refusal(`Only ${defaultVideoModel} puts another person into a video; leave model out.`);
    // Only shape and resolution are checked as video options. `duration` is left out because it
    // means how much of the source to take, not the length of a generated clip.
    const refused = checkVideoOptions(known({ aspect_ratio: rest.aspect_ratio, resolution: rest.resolution }));
    if (refused) throw new Refusal(refused.answer);
    const { aspect_ratio, delivery, duration, face_clip, language, name, performer } = rest;
    const { person, prompt, reference_start, resolution, takes } = rest;
    // `video!` rests on the caller: without a job there must be a `reference_video`, which isn't
    // checked again here.
    return reperformances.plan(
      project,
      {
        ...{ reference_video: video!, references },
        ...known({ aspect_ratio, delivery, duration, face_clip, language, name, performer }),
        ...known({ person, prompt, reference_start, resolution, takes }),
      },
      signal,
    );
  }
  // Must come before `make`, so that the order starts with what was just said about its pieces.
  // Without words or notes it still runs, with an empty list and an empty record.
  await reperformances.note(project, job, { words: said, notes });
  const request = { kind: 'video', prompt: 'Another person in the same video', reperform_job: job } as const;
  // The id is worked out from the job, so asking again names the same row and not a second order.
  // A job of 12 characters gives the form of a UUID: abcdef012345 becomes
  // abcdef01-2345-4000-8000-abcdef012345.
  const answer = await make(call, 'put another person into a video', request, rowOf(job));
  // A text or an answer in parts has no place for a job id and goes back unchanged.
  if (typeof answer !== 'object' || 'parts' in answer) return answer;
  if (!('status' in answer)) return { ...answer, job_id: job };
  // An answer with a status is replaced: the agent gets the progress of the pieces in words, and
  // the job id to ask again with.
  return { job_id: job, status: 'processing', answer: await reperformances.progress(project, job) };
}
