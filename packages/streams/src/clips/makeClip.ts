import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { StreamClip } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { Bounds, Folder, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { rm } from 'node:fs/promises';
import type { Moment } from '../moments/pickMoments.ts';
import { layOutClip } from './clipLayout.ts';
import { type ClipPlan, planClip } from './clipPlan.ts';
import { cutArguments } from './cutArguments.ts';

/** A file that clips are cut from. */
export interface Material {
  file: string;
  size: Size;
  seconds: Seconds;
  hasSound: boolean;
}

export function materialOf(file: string, { audio, seconds, video }: MediaFacts): Material {
  if (!video || !seconds) throw new Error('ffprobe found no video frame or length in the recording');
  return { file, seconds, hasSound: audio !== null, size: { width: video.width, height: video.height } };
}

export interface DecorationRequest {
  plan: ClipPlan & { camH: number };
  why: string;
  index: number;
  channel: string | null;
  overlay: string;
}

export interface Decoration {
  hook: string | null;
  punchline: string | null;
}

export interface ClipMakerParts {
  /** Makes a project that plays the cut, and answers its folder. The cut may go then. */
  makeProject: (cut: string, title: string) => Promise<Folder>;
  /** Gives a clip its words. */
  decorate: (project: Folder, request: DecorationRequest, signal: AbortSignal) => Promise<Decoration>;
}

interface Wish {
  material: Material;
  /** Its times are those of the material. */
  moment: Moment;
  /** When it comes in the recording. */
  peak: Seconds;
  index: number;
  camera: Bounds | null;
  /** Where the cut lies until its project is made. */
  out: string;
  channel: string | null;
  overlay: string;
  templates: boolean;
  signal: AbortSignal;
  /** The person is live: few threads, and the clip's words wait for this. */
  liveUntil?: Promise<unknown>;
  /** The clip has got its hook. */
  onNamed: () => void;
}

export interface CutClip {
  clip: StreamClip;
  /** Its words, once it has them; never fails. */
  decorated: Promise<Decoration>;
  /** Where the moment is in the clip, where it was edited. */
  peakOut?: Seconds;
}

const undecorated: Decoration = { hook: null, punchline: null };
const liveThreads = 2;

/** Cuts moments, each into a project of its own. */
export function createClipMaker({ decorate, makeProject }: ClipMakerParts) {
  const inTurn = createSlots(1);

  return async function makeClip(wish: Wish): Promise<CutClip> {
    const { camera, channel, index, liveUntil, material, moment, out, overlay, peak, signal, templates } = wish;
    const { db, end, ratio, start, views, why } = moment;
    const plan = templates ? planClip({ ...moment, index }) : null;
    const layout = layOutClip(camera, material.size, plan?.camRatio);
    const args = cutArguments({
      file: material.file,
      start,
      duration: end - start,
      layout,
      out,
      edit: plan && { at: moment.peak - start, teaserLen: plan.teaserLen },
      hasAudio: material.hasSound,
      ...(liveUntil && { threads: liveThreads }),
    });
    try {
      await runFfmpeg(args, { signal, background: true });
      const title = titleOf(channel, peak);
      const path = await makeProject(out, title);
      const clip: StreamClip = {
        ...{ path, title, why, peak },
        ...(ratio !== undefined && { ratio }),
        ...(db !== undefined && { db }),
        ...(views !== undefined && { views }),
      };
      // Its post waits for this, and is exported no earlier than the others.
      if (!plan) return { clip, decorated: Promise.resolve(liveUntil).then(() => undecorated) };
      const request = { plan: { ...plan, camH: layout.camH }, why, index, channel, overlay };
      return { clip, decorated: addWords(clip, request), peakOut: plan.peakOut };
    } finally {
      await rm(out, { force: true });
    }

    async function addWords(clip: StreamClip, request: DecorationRequest): Promise<Decoration> {
      try {
        await liveUntil;
        const words = await inTurn(() => decorate(clip.path, request, signal), { signal });
        if (words.hook !== null && !signal.aborted) {
          clip.title = words.hook;
          wish.onNamed();
        }
        return words;
      } catch (failure) {
        if (!signal.aborted) noteError(failure, 'streamClipsDecorate');
        return undecorated;
      }
    }
  };
}

export type MakeClip = ReturnType<typeof createClipMaker>;

/** "holmferries at 1 h 12 min": no two moments of a stream are in the same minute, as a rule. */
function titleOf(channel: string | null, peak: Seconds): string {
  const minutes = Math.floor(peak / 60);
  const time =
    minutes >= 60
      ? `${Math.floor(minutes / 60)} h ${minutes % 60} min`
      : minutes > 0
        ? `${minutes} min`
        : `${Math.floor(peak)} s`;
  return `${channel ?? 'Stream'} at ${time}`;
}
