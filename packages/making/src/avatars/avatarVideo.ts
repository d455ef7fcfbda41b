/*
 * Orders a paid presenter video, waits for it and saves it into the project. The order is kept
 * under `callKey`, so a repeated call finds it again and goes on from there. Its record is cleared
 * when the order can bring nothing more, and is given the saved file when it succeeds. The caller
 * gets the finished video, word that it is still being made, or a refusal. Other failures are
 * thrown.
 */
import type { Payer } from '@vantora/account/paying/payer.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { followJob, readJob, readJobFile } from '../followJob.ts';
import { findSaved } from '../relocateFiles.ts';
import type { Refused } from '../reply.ts';
import { saveResult } from '../saveResult.ts';
import { elsewhere, submitByKey } from '../submitByKey.ts';
import { type AvatarLibrary, orientationOf } from './avatarLibrary.ts';

/**
 * All but the group and the engine is spread into the request body as it stands, so a field added
 * here is also sent.
 */
export interface AvatarWish {
  script: string;
  avatar_group_id: string;
  voice_id?: string | undefined;
  aspect_ratio: string;
  engine?: string | undefined;
  /** The person stands free, on a transparent ground. */
  remove_background?: boolean | undefined;
}

export interface AvatarParts {
  payer: () => Payer | undefined;
  library: Pick<AvatarLibrary, 'chooseLook'>;
  serviceAddress: () => Promise<string | undefined>;
  importFile: (project: Folder, file: string, name: string, signal: AbortSignal) => Promise<ProjectPath>;
  pollMs?: number;
  /**
   * Pauses for submitting and saving only; the wait for the video itself goes by `pollMs`.
   */
  pausesMs?: readonly number[];
}

export type AvatarVideo = { video_id: string; path: ProjectPath; seconds: Seconds | null };
/** Paid for, and not there yet. */
export interface AvatarWorking {
  video_id: string;
  status: 'processing';
  answer: string;
}

const usualPollMs = 10_000;
/**
 * The advice to repeat the same input matters, since that is what leads back to the order already
 * paid for.
 */
const stillMade = (id: string) =>
  `Zentrik is still making this video (${id}). Call this tool again with the same input to keep waiting; it is not paid twice.`;

/** A presenter speaks a script into a video of the project. Asked again with the same `callKey`, it is paid once. */
export async function makeAvatarVideo(
  project: Folder,
  { avatar_group_id: group, engine, ...wish }: AvatarWish,
  { callKey, signal, waitMs }: { callKey: string; signal: AbortSignal; waitMs: number },
  { importFile, library, pausesMs, payer, pollMs = usualPollMs, serviceAddress }: AvatarParts,
): Promise<AvatarVideo | AvatarWorking | Refused> {
  const paying = payer();
  if (!paying) return { answer: 'A presenter needs a Zentrik account. Sign in, then try again.', need: 'key' };
  const route = paidRoutes.avatarVideo.path;
  // There are three ways on: a refusal, an order whose file was saved before, or an order whose
  // job has still to be followed.
  const order = await submitByKey(project, callKey, {
    ...{ payer: paying, route, signal, pausesMs },
    // Only for a new order: one that is paid for comes also when the avatar is gone.
    async body() {
      const look = await library.chooseLook(group, { aspect: wish.aspect_ratio, engine }, signal);
      if ('answer' in look) throw new Refusal(look.answer);
      // A look made for another shape is fitted in whole, and black fills what is left around it.
      // With `remove_background` no ground may be added, as the person is to stand free.
      const isOther = look.preferred_orientation && look.preferred_orientation !== orientationOf(wish.aspect_ratio);
      return {
        type: 'avatar',
        avatar_id: look.id,
        fit: 'contain',
        ...(isOther && !wish.remove_background && { background: { type: 'color', value: '#000000' } }),
        ...wish,
        ...(engine && { engine: { type: engine } }),
      };
    },
  });
  if ('answer' in order) return order;
  if ('saved' in order) {
    // This is the entry `keepSaved` stored at the end of an earlier call: the facts of the file
    // together with `video_id` and `seconds`.
    const { seconds, video_id, ...file } = order.saved[0] as unknown as AvatarVideo & MadeFile;
    // Returns the path where the file is found now and not the stored one, so a video that has
    // been moved is not made twice.
    const path = await findSaved(project, file);
    if (path !== undefined) return { video_id, path, seconds };
    // The person has thrown it away, and it is wanted again.
    await order.record.clear();
    // The record has to be cleared before this. Otherwise the second round would find the same
    // saved entry and come back here without end.
    return makeAvatarVideo(
      project,
      { avatar_group_id: group, engine, ...wish },
      { callKey, signal, waitMs },
      { importFile, library, pausesMs, payer, pollMs, serviceAddress },
    );
  }

  const job = { route, id: order.id, by: order.by };
  // A `waitMs` of 25,000 with polls of 10,000 gives three waits, as the last part is rounded up. A
  // `waitMs` of 0 gives none.
  const waits = Array.from({ length: Math.ceil(waitMs / pollMs) }, () => pollMs);
  const answer = await followJob(paying, job, { pausesMs: waits, signal });
  if (answer === 'elsewhere') return elsewhere;
  if (answer === 'gone') {
    // If the record stayed, the same `callKey` would lead back to a job the service no longer has.
    await order.record.clear();
    return { answer: 'Zentrik no longer has this video. Make it again.' };
  }
  // The time is up but the job is not over. The record is left in place, so the next call takes up
  // this order and does not place a new one.
  if (typeof answer !== 'object') return { video_id: order.id, status: 'processing', answer: stillMade(order.id) };
  const { duration, status } = answer.data;
  if (status !== 'completed') {
    // A job that ended without a video is over for good; clearing it lets another try under the
    // same key place a new order.
    await order.record.clear();
    return { answer: 'Zentrik could not make this video. Change the script or the avatar, then try again.' };
  }
  const file = await saveResult(
    {
      name: `Zentrik avatar ${order.id.slice(-8)}`,
      ending: '.mp4',
      endings: ['.mp4', '.webm', '.mov'],
      askService: (from) => readJobFile(paying, job, 0, { from, signal }),
      async link() {
        // Reads the job again whenever a link is wanted, instead of using the one that came with
        // `answer`. Where the job cannot be read there is no link.
        const now = await readJob(paying, job, signal);
        return typeof now === 'object' ? now.data.video_url : undefined;
      },
    },
    { serviceAddress, signal, pausesMs, importFile: (...file) => importFile(project, ...file) },
  );
  // A duration that is not a number becomes null, so callers must be ready for a video of unknown
  // length.
  const made = { video_id: order.id, path: file.path, seconds: typeof duration === 'number' ? duration : null };
  // Runs only once the file is in the project. If saving throws before this, the order is still on
  // record and the next call can fetch the same video.
  await order.record.keepSaved([{ ...file, ...made }]);
  return made;
}
