/*
 * Cuts a thing out of a video in two steps that the page joins. Grabbing a frame gives a still
 * picture to choose on, together with its frame index and the span that the clip plays. Cutting
 * out takes such an index, a mask and a span, follows the thing through the video and puts the
 * result in the clip's place. `running` holds the work in progress by project and clip, so that it
 * can be cancelled and is not begun twice.
 */
import { cutOutVideo, onFrames, seenPicture, type VideoCut } from '@vantora/pictures/cutOutVideo.ts';
import type { PictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import { clipAt, type CutClip, placeClip, playsNoMore, readClip } from '@vantora/pictures/placeClip.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { PlayedSpan, videoBridge } from '@vantora/studio-contracts/bridge/areas/video.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject, mkdirInside } from '@vantora/system/files/insideProject.ts';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { randomUUID } from 'node:crypto';
import { join, posix } from 'node:path';
import type { Host } from '../host.ts';
import type { ProjectService } from '../projects/projectService.ts';
import type { StudioService } from '../studio/studioService.ts';
import { isMask } from './selectionHandlers.ts';

export interface ClipParts {
  emit: Host['emit'];
  engine: PictureEngine;
  projects: Pick<ProjectService, 'open'>;
  studio: Pick<StudioService, 'assertProjectWritable' | 'writes'>;
}

/** Following one thing takes the whole computer for a while: nobody should begin what ends tomorrow. */
const mostFrames = 900;

export function buildClipHandlers({ emit, engine, projects, studio }: ClipParts): Handlers<typeof videoBridge> {
  const running = new Map<string, AbortController>();

  async function work(
    key: string,
    { project, ...clip }: Omit<CutClip, 'file' | 'covers'> & { project: Folder },
    /** `played`: by the clip, when the work was asked for. */
    { played, ...cut }: Pick<VideoCut, 'span' | 'chosen' | 'onProgress'> & { played: PlayedSpan },
    page: AbortSignal,
  ) {
    studio.assertProjectWritable(project);
    // Nothing is awaited between this look and the entry in `running`, so two requests for the
    // same clip cannot both get past it.
    if (running.has(key)) throw new Refusal('This clip is being worked on already.');
    const stop = new AbortController();
    running.set(key, stop);
    // The random name keeps the working files of several clips apart.
    const folder = join(await mkdirInside(project, `${sideFolder}/incoming`), randomUUID());
    try {
      await mkdir(folder);
      const signal = AbortSignal.any([stop.signal, page]);
      const file = await insideProject(project, clip.asset);
      const made = await cutOutVideo({ ...cut, engine, file, folder, signal });
      // Asked again, because the cutting takes long and the project may have stopped being
      // writable since it began.
      studio.assertProjectWritable(project);
      // If the clip no longer plays what it did when the work was asked for, the result would not
      // fit it. It is then stored without a place, and only afterwards is the refusal thrown: the
      // working folder is removed at the end, and the finished work would go with it.
      if (clip.place && !(await playsNoMore(project, clip.place, played))) {
        await placeClip(studio.writes, project, { ...clip, ...made, place: undefined });
        throw new Refusal('The clip was changed meanwhile and stays as it is. What was cut out is with your media.');
      }
      return await placeClip(studio.writes, project, { ...clip, ...made });
    } catch (failure) {
      // Whatever is thrown after a cancel is told as the cancel, since stopping the tools can
      // surface as all kinds of errors. When only the page went away, the error stays as it was.
      if (stop.signal.aborted) throw new Refusal('The cut out was cancelled.');
      throw failure;
    } finally {
      running.delete(key);
      await rm(folder, { recursive: true, force: true });
    }
  }

  // The line break keeps the parts from running together: without it, project 'a' with clip 'bc'
  // and project 'ab' with clip 'c' would share a key. Starting and cancelling both have to build
  // it here.
  const cutOutKey = (project: Folder, vnaId: string) => `cut out\n${project}\n${vnaId}`;

  return {
    async 'video:grabFrame'(_event, folder, asset, clickTime, range, element) {
      const project = await projects.open.check(folder);
      const { span: played } = await readClip(project, clipAt(element));
      const file = await insideProject(project, asset);
      const { frames, rate, size, start, video } = await framesOf(file, range);
      // The limit counts frames, so the time it allows depends on the rate: 900 frames are 30
      // seconds at 30 a second, and 36 seconds at 25.
      if (frames > mostFrames)
        throw new Refusal(
          `A cut-out may last ${Math.floor(mostFrames / rate)} seconds. Trim the clip, then try again.`,
        );
      // Counts the whole frames between the span's start and the click; a click before the start
      // counts as 0. The small addition makes up for rounding: 0.58 seconds at 50 frames a second
      // comes out as 28.999999999999996, which would be floored to 28 and show the frame before
      // the right one.
      const passed = Math.max(0, Math.floor((clickTime - start) * rate + 1e-6));
      // A clip that loops shows its first frames again after its last.
      const frameIndex = !played && passed > frames ? passed % frames : Math.min(frames - 1, passed);
      // Back from a frame to a time in the file, to the microsecond: frame 30 at 25 a second, in a
      // span that starts at 2, lies at 3.200000.
      const at = (start + frameIndex / rate).toFixed(6);
      const { output } = await runFfmpeg([
        ...fileInput(file, ...pictureDecoder(video), '-ss', at),
        ...['-vf', [...(await seenPicture(file, video)), 'format=rgb24'].join(',')],
        ...['-an', '-frames:v', '1', '-c:v', 'png', '-f', 'image2pipe', 'pipe:1'],
      ]);
      // Whoever brings media in next clears away what has lain there for long.
      const room = `${sideFolder}/incoming/${randomUUID()}`;
      // Named after the asset, so 'media/dog.mp4' gives dog.png; the random folder keeps pictures
      // of the same name apart.
      const framePath = `${room}/${posix.parse(asset).name}.png`;
      await mkdirInside(project, room);
      await writeFile(join(project, framePath), output);
      return {
        ...{ framePath, png: new Uint8Array(output), frameIndex, ...size, played },
      };
    },
    async 'video:cutOut'({ signal }, what) {
      const project = await projects.open.check(what.projectId);
      // An empty mask is well formed but gives nothing to follow, so it is refused before the long
      // work begins.
      if (!isMask(what.mask) || what.mask.area === 0) throw new Refusal('Nothing is selected yet.');
      const place = clipAt({ vnaId: what.targetVnaId, file: what.targetFile });
      // A blank name would leave a gap in the label, which then reads 'Cut out the subject'.
      const object = String(what.object).trim() || 'subject';
      // The frame index comes from the page, so it is rounded to a whole number and kept from
      // going below 0.
      const { historyEntryId } = await work(
        cutOutKey(project, what.targetVnaId),
        { project, asset: what.assetPath, place, edit: 'cut-out', label: `Cut out the ${object}` },
        {
          span: what.range,
          played: what.played,
          chosen: { frameIndex: Math.max(0, Math.round(what.frameIndex)), mask: what.mask },
          onProgress: (stage, done, total) =>
            emit('video:cutOutProgress', { projectId: project, vnaId: what.targetVnaId, stage, done, total }),
        },
        signal,
      );
      return { historyEntryId };
    },
    'video:cancelCutOut': async (_event, folder, vnaId) =>
      running.get(cutOutKey(await projects.open.check(folder), vnaId))?.abort(),
  };
}

/**
 * Fits the wanted range to what the file holds, and tells its frames and rate. With no end it runs
 * to the file's end: a start of -1 and an end of null in a file of 10 seconds become 0 to 10.
 */
async function framesOf(file: string, { end, start }: { start: Seconds; end: Seconds | null }) {
  const { seconds, video } = await probe(file);
  // Sound alone has no video stream, and without a rate or a length no frames could be counted.
  if (!video?.frameRate || seconds === null) throw new Refusal('This file holds no video that could be cut out.');
  // The rate is a fraction, as many are not whole: 30000/1001 is about 29.97.
  const rate = video.frameRate.num / video.frameRate.den;
  const span: Span = { start: Math.max(0, start), end: Math.min(end ?? seconds, seconds) };
  return { ...onFrames(span, rate), rate, video, size: { width: video.width, height: video.height } };
}
