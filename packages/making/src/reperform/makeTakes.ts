import { probe } from '@vantora/ffmpeg/probe.ts';
import type { LookAlong } from '@vantora/footage/faces/face.ts';
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import { videoModels } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { clipBody } from '../clips/clipBody.ts';
import type { Brought } from '../orders.ts';
import { missingTakes } from './answers.ts';
import { jobFolder, type ReperformJob, type ReperformPiece, type ReperformTake } from './job.ts';
import type { SourceStretch } from './joinTakes.ts';
import { takeSeconds } from './leakTest.ts';
import { type MakeMatte, type MotionGuide, prepareGuide } from './motionGuide.ts';
import { secondsOf } from './planFrames.ts';
import { takePrompt } from './takePrompt.ts';

export interface TakeParts {
  /** Pays for one take and waits for it, or finds it again under the same key. */
  order: (key: string, body: () => Promise<object>) => Promise<Brought>;
  /** Whether another one may be paid for now. */
  canPay: () => Promise<boolean>;
  /** Writes the job down as it is. */
  save: () => Promise<void>;
  lookAlong: LookAlong;
  matte?: MakeMatte | undefined;
  signal: AbortSignal;
}

export interface Pass {
  refusals: string[];
  need: CreationRow['need'];
  /** Some are paid for, and not there after all the time that is waited. */
  isLate: boolean;
}

const atOnce = 4;
const widerBlur = 1.35;

/** Goes after all takes that are under way, and orders those that the pieces still want. */
export async function makeTakes(
  project: Folder,
  job: ReperformJob,
  source: SourceStretch,
  { canPay, lookAlong, matte, order, save, signal }: TakeParts,
): Promise<Pass> {
  const pass: Pass = { refusals: [], need: null, isLate: false };
  const inSlot = createSlots(atOnce);
  const folder = await mkdirInside(project, jobFolder(job.id));
  const { video } = await probe(source.file, signal);
  const guides = new Map<ReperformPiece, Promise<MotionGuide>>();
  const guideOf = (piece: ReperformPiece) => {
    const { end, name, start } = piece;
    const stretch = { file: source.file, start: source.start + secondsOf(start), seconds: secondsOf(end - start) };
    const known = guides.get(piece);
    const how = { name, blur: piece.retried ? widerBlur : 1 };
    const guide = known ?? prepareGuide(stretch, how, { folder, lookAlong, matte, signal });
    guides.set(piece, guide);
    return guide;
  };

  async function bring(piece: ReperformPiece, take: ReperformTake): Promise<void> {
    const key = `reperform ${job.id} ${piece.name} ${take.number}`;
    let unsent: unknown;
    async function body(): Promise<object> {
      try {
        // A take that is noted in the job may be so by somebody else, on another computer.
        if (!(await canPay())) throw new Refusal('No more takes are wanted.');
        return await takeBody(project, job, piece, { frame: video!, guide: await guideOf(piece) });
      } catch (failure) {
        unsent = failure;
        throw failure;
      }
    }
    const brought = await order(key, body).catch((failure: unknown): Brought => {
      if (signal.aborted || !isRefusal(failure)) throw failure;
      // Else it is paid for, and could not be fetched: the next try does.
      return { state: failure === unsent ? 'failed' : 'waiting', message: failure.message };
    });
    if (brought.state === 'done') take.file = brought.files[0]!;
    else if (brought.state === 'waiting') {
      pass.isLate = true;
      if (brought.message !== null) pass.refusals.push(brought.message);
    } else if (brought.job !== undefined) take.failed = true;
    else {
      piece.takes.splice(piece.takes.indexOf(take), 1);
      pass.refusals.push(brought.message ?? 'It was not made.');
      pass.need ??= brought.need ?? null;
    }
    await save();
  }

  async function begin(piece: ReperformPiece): Promise<void> {
    if (!(await canPay())) return;
    await guideOf(piece);
    if (!(await canPay())) return;
    const take = { number: freeNumber(piece), since: Date.now() };
    piece.takes.push(take);
    // Whoever is killed from here on finds it again, and pays for no second one.
    await save();
    await bring(piece, take);
  }

  const ended = await Promise.allSettled(
    job.pieces.flatMap((piece) => [
      ...piece.takes.filter(({ failed, file }) => !failed && !file).map((take) => inSlot(() => bring(piece, take))),
      ...Array.from({ length: missingTakes(piece) }, () => inSlot(() => begin(piece))),
    ]),
  );
  const broken = ended.find((one) => one.status === 'rejected');
  if (broken) throw broken.reason;
  return pass;
}

/** The first that is free: under it an order is found again whose answer never came. */
function freeNumber({ takes }: ReperformPiece): number {
  const taken = new Set(takes.map(({ number }) => number));
  let number = 0;
  while (taken.has(number)) number++;
  return number;
}

/** The shape that the model makes in that size and the source comes closest to. */
function nearestAspect({ height, width }: Size, resolution: string | undefined): string {
  const { aspects, narrow } = videoModels['zentrik-tessel-1'];
  const isNarrow = narrow.resolutions.some((one) => one === resolution);
  const distance = (aspect: string) => {
    const [across, down] = aspect.split(':').map(Number) as [number, number];
    return Math.abs(Math.log((width / height) * (down / across)));
  };
  return [...(isNarrow ? narrow.aspects : aspects)].toSorted((one, other) => distance(one) - distance(other))[0]!;
}

async function takeBody(
  project: Folder,
  { ask, id }: ReperformJob,
  { line, moves }: ReperformPiece,
  { frame, guide }: { frame: Size; guide: MotionGuide },
): Promise<object> {
  const {
    aspect_ratio: aspect = nearestAspect(frame, ask.resolution),
    delivery,
    language,
    person,
    prompt: shot,
    references,
  } = ask;
  const hasSound = guide.audio !== undefined;
  const pictures = references.length;
  const body = await clipBody(
    {
      ...{ kind: 'video', duration: takeSeconds, prompt_enhancement: 'disabled', references, aspect_ratio: aspect },
      prompt: takePrompt({ delivery, hasSound, language, line, moves, person, pictures, shot }),
      ...(ask.resolution !== undefined && { resolution: ask.resolution }),
      ...(hasSound && { reference_audio: [`${jobFolder(id)}/${basename(guide.audio!)}`] }),
    },
    project,
  );
  const motion = { type: 'base64', media_type: 'video/mp4', data: (await readFile(guide.motion)).toString('base64') };
  return { ...body, reference_videos: [motion] };
}
