/*
 * Orders a lip-synced copy of a project's video from the paid service and brings it into the
 * project. `lipsync` turns away what can't work before anything is uploaded: no payer, refused
 * references, an unreadable picture, an unlisted kind of sound. It then hands `bringUploaded` a
 * key made from the files' contents and a body that joins the new sound to the video and uploads
 * both. What comes back becomes a path, a `processing` answer to call again on, or a refusal. A
 * temporary folder holds the joined video and is removed in the end.
 */
import type { Payer } from '@vantora/account/paying/payer.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join, posix } from 'node:path';
import type { MakingRoute } from '../orders.ts';
import { refuseReference } from '../references/referenceGuard.ts';
import type { Refused } from '../reply.ts';
import { soundTypes } from '../uploads/soundTypes.data.ts';
import { uploadAsset } from '../uploads/uploadAsset.ts';
import { bringUploaded } from '../uploads/uploadedOrder.ts';

export interface LipsyncWish {
  video: ProjectPath;
  audio: ProjectPath;
  /** What else the service takes for it. */
  [option: string]: unknown;
}

interface LipsyncParts {
  payer: () => Payer | undefined;
  serviceAddress: () => Promise<string | undefined>;
  importFile: (project: Folder, file: string, name: string, signal: AbortSignal) => Promise<ProjectPath>;
  pollMs?: number;
  pausesMs?: readonly number[];
}

/**
 * `processing` is no failure: the order stands, and the same input goes on with it.
 */
export type Lipsynced = { path: ProjectPath; seconds?: Seconds } | { status: 'processing'; answer: string };

const lipsyncs: MakingRoute = {
  route: paidRoutes.lipsync.path,
  timeoutMs: 60_000,
  ending: '.mp4',
  endings: ['.mp4', '.webm', '.mov'],
  links: ({ video_url: link }) => [link],
};
/**
 * The wait is cut into pauses of this length, rounded up: 60,000 ms makes 12 pauses, 12,000 ms
 * makes 3, and 0 makes none.
 */
const usualPollMs = 5000;
const stillMade =
  'Zentrik is still matching the lips. Call this tool again with the same input to keep waiting; it is not paid twice.';

/** A copy of a video whose lips say what is heard in another recording. The same two files are paid for once. */
export async function lipsync(
  project: Folder,
  { audio, video, ...options }: LipsyncWish,
  { signal, waitMs }: { signal: AbortSignal; waitMs: number },
  { importFile, pausesMs, payer, pollMs = usualPollMs, serviceAddress }: LipsyncParts,
): Promise<Lipsynced | Refused> {
  const paying = payer();
  if (!paying) return { answer: 'Matching lips needs a Zentrik account. Sign in, then try again.', need: 'key' };
  for (const path of [video, audio]) await refuseReference(project, path);
  const [picture, sound] = [await insideProject(project, video), await insideProject(project, audio)];
  // Looked at before the upload, so that a file with no usable picture is answered here and not
  // ordered.
  const unreadable = await whyUnreadable(picture, video, signal);
  if (unreadable !== undefined) return { answer: unreadable };
  // The ending alone decides, in lower case, so `line.WAV` is looked up as `.wav`. The type found
  // is also sent with the upload.
  const type = soundTypes[extname(audio).toLowerCase()];
  if (!type) return { answer: `${audio} is not one of: ${Object.keys(soundTypes).join(', ')}.` };
  // Hashes of the contents, video first. A renamed file keeps its order, while a changed one makes
  // a new order.
  const contents = await Promise.all(
    [picture, sound].map(async (file) => hashFile(file, await stat(file).then(({ size }) => size))),
  );
  const folder = await mkdtemp(join(tmpdir(), 'vna-lipsync-'));
  try {
    const brought = await bringUploaded(
      project,
      {
        key: JSON.stringify(['lipsync', ...contents, options]),
        from: lipsyncs,
        late: stillMade,
        // `assets/Talk.WEBM` becomes `Talk lipsync`; the ending is added later.
        name: () => `${posix.parse(video).name} lipsync`,
        async body(by) {
          const upload = async (file: string, name: string, of: string) => ({
            type: 'asset_id',
            asset_id: await uploadAsset(file, { by, name, type: of, serviceAddress, signal, pausesMs }, paying),
          });
          // A cancelled call goes on as cancelled. Otherwise only the first line of the failure is
          // shown, and the whole is kept as the `cause`.
          const spoken = await withSound(picture, sound, folder, signal).catch((cause: unknown) => {
            signal.throwIfAborted();
            const [why] = String(cause instanceof Error ? cause.message : cause).split('\n');
            throw new Refusal(`${video} could not be given the audio's sound: ${why}`, { cause });
          });
          // `withSound` writes either WebM or MP4, so two types are enough: a `.mov` has become an
          // MP4 by now.
          const isWebm = extname(spoken) === '.webm';
          return {
            ...options,
            video: await upload(spoken, video, isWebm ? 'video/webm' : 'video/mp4'),
            audio: await upload(sound, audio, type),
          };
        },
      },
      paying,
      {
        ...{ serviceAddress, signal, pausesMs },
        importFile: async (file, name) => importFile(project, file, name, signal),
        between: Array.from({ length: Math.ceil(waitMs / pollMs) }, () => pollMs).values(),
      },
    );
    if (brought.state === 'done') {
      // `lipsyncs` names one link for a job, so there is one file to take.
      const { path, seconds } = brought.files[0]!;
      return { path, ...(seconds !== undefined && { seconds }) };
    }
    const { cause, message, need, state } = brought;
    if (state === 'waiting') return { status: 'processing', answer: message! };
    // `need` may be null and is then left out of the answer.
    return { answer: message ?? 'This was not made.', ...(need && { need }), ...(cause !== undefined && { cause }) };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * Gives the sentence to answer with, or undefined if the video can be read. A file without a frame
 * rate, such as a sound, doesn't pass. A `MediaFailure` asks for another try and loses its last
 * full stop, because one is added here.
 */
async function whyUnreadable(file: string, name: ProjectPath, signal: AbortSignal): Promise<string | undefined> {
  try {
    const { video } = await probe(file, signal);
    return video?.frameRate ? undefined : `${name} is not a video this computer can read.`;
  } catch (failure) {
    signal.throwIfAborted();
    return failure instanceof MediaFailure
      ? `${name}: ${failure.message.replace(/\.$/, '')}. Try again.`
      : `${name} is not a video this computer can read.`;
  }
}

/** The video as it is, with the other sound: silence after its end, and nothing after the picture's. */
async function withSound(video: string, audio: string, folder: string, signal: AbortSignal): Promise<string> {
  // The picture is copied, not coded again, so WebM has to stay WebM; the sound is coded to suit
  // the container.
  const isWebm = extname(video).toLowerCase() === '.webm';
  const output = join(folder, isWebm ? 'source.webm' : 'source.mp4');
  const { video: picture } = await probe(video, signal);
  // `apad` adds silence without end, so something must stop it: the picture's length where it is
  // known, or else `-shortest`. One second of sound under a picture of three gets two seconds of
  // silence. The capital `V` passes over cover images.
  await runFfmpeg(
    [
      ...[...fileInput(video), ...fileInput(audio), '-map', '0:V:0', '-map', '1:a:0', '-c:v', 'copy', '-af', 'apad'],
      ...['-c:a', isWebm ? 'libopus' : 'aac', '-map_metadata', '-1', '-map_chapters', '-1'],
      ...(picture?.seconds ? ['-t', picture.seconds.toFixed(3)] : ['-shortest']),
      output,
    ],
    { signal },
  );
  return output;
}
