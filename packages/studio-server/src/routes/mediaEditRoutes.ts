/*
 * Freezes a video's picture into a page, and proposes a volume for a clip from its measured
 * loudness. The freeze finds the moment in the page's text, follows the source to a project file,
 * takes the still, works out the new text and only then writes still and page together. The
 * loudness route checks its input, measures the named file and returns a plan without writing.
 * Both resolve a written source to a path inside the project before touching media.
 */
import { type EaseCurve, easeCurveOf } from '@vantora/core/gsap/eases.ts';
import {
  decodePath,
  folderOf,
  isRelativeReference,
  resolveProjectPath,
} from '@vantora/core/references/projectPaths.ts';
import { findFrozenMoment, holdFrame } from '@vantora/core/source/freezeFrame.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentVersion } from '@vantora/system/files/contentVersion.ts';
import { readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import type { Hono } from 'hono';
import { randomUUID } from 'node:crypto';
import { basename, join } from 'node:path';
import { z } from 'zod';
import { readFacts } from '../files/projectFiles.ts';
import { writeTogether } from '../files/writeTogether.ts';
import { measureLoudness, planLoudness, USUAL_LUFS } from '../media/loudness.ts';
import type { ProjectMediaFacts } from '../media/mediaFacts.ts';
import { readVideoPicture } from '../media/videoPicture.ts';
import type { ServedProject, StudioParts } from './parts.ts';
import {
  checkPath,
  elementTarget,
  projectOf,
  readBody,
  readStep,
  Refused,
  tokenOf,
  writableProjectOf,
} from './projectRequest.ts';

const stillsFolder = 'assets/freeze-frames';
const holdSeconds = 2;

export interface MediaEditParts extends StudioParts {
  media: Pick<ProjectMediaFacts, 'factsOf'>;
}

export function installMediaEditRoutes(routes: Hono, parts: MediaEditParts): void {
  /** What a page names: from its own folder, or as many write it, from the project's. */
  async function findMedia(project: ServedProject, page: ProjectPath, src: string): Promise<ProjectPath | undefined> {
    if (!isRelativeReference(src)) throw new Refused(403, `forbidden media path: ${src}`);
    // The query and fragment are cut before decoding, so that an encoded `%23` in a file's name is
    // not taken for the start of a fragment.
    const written = decodePath(src.replace(/[?#].*$/, ''));
    // For page `scenes/a.html` and source `img/b.mp4` the places are `scenes/img/b.mp4`, then
    // `img/b.mp4`. Their order matters: the page's own folder wins when both files exist.
    const places = [folderOf(page), ''].map((folder) => resolveProjectPath(folder, written));
    // Refused only if neither place lies in the project; a path that climbs out from one folder
    // may still be good from the other. A good path without a file gives undefined, which the
    // caller answers with 404.
    if (places.every((place) => place === null)) throw new Refused(403, `forbidden media path: ${src}`);
    for (const place of places) if (place && (await readFacts(project.dir, place))) return checkPath(project, place);
    return undefined;
  }

  /** Holds a video's picture for a while: a still of it, and room for it on the timeline, as one step. */
  routes.post('/projects/:id/file-mutations/freeze-frame', async (context) => {
    const project = await writableProjectOf(context, parts);
    const body = z.object({
      path: z.string(),
      expectedVersion: z.string().optional(),
      target: z.union([
        z
          .string()
          .min(1)
          .transform((id) => ({ id })),
        elementTarget,
      ]),
      playhead: z.number().finite(),
    });
    const request = await readBody(context, body, 'path, target and playhead required');
    const path = await checkPath(project, request.path, { mustExist: true, write: true });
    const before = (await readInside(project.dir, path)).toString('utf8');
    // The version is optional, but one that no longer fits ends the request before any video is
    // read.
    if (request.expectedVersion !== undefined && request.expectedVersion !== contentVersion(before))
      throw new Refused(409, `file conflict: ${path}`, { path, currentVersion: contentVersion(before) });

    const target = request.target as PatchTarget;
    // Made once for two uses: no moment at the playhead, and no room that `holdFrame` could make.
    const nothing = new Refused(400, 'There is no video picture to freeze at the playhead.');
    const moment = findFrozenMoment(before, target, request.playhead);
    if (!moment) throw nothing;
    const source = await findMedia(project, path, moment.src);
    const video = source === undefined ? null : (await parts.media.factsOf(project.dir, source))?.video;
    if (source === undefined || !video) throw new Refused(404, `${moment.src} is not in the project`);
    const { signal } = context.req.raw;
    // JPEG has no transparency, so a video with alpha needs a PNG to keep it.
    const type = video.hasAlpha ? 'png' : 'jpeg';
    const still = readVideoPicture(join(project.dir, source), video, moment.mediaSeconds, { type, signal });
    const picture = await still.catch((failure: Error) => {
      throw new Refused(422, `No picture could be taken from ${basename(source)}. ${failure.message}`);
    });

    // Other characters in the id become hyphens and the random part keeps two freezes of one clip
    // apart: `intro clip` may give `intro-clip-1a2b3c4d.jpg`.
    const name = `${(target.id ?? 'clip').replaceAll(/[^\w-]+/g, '-')}-${randomUUID().slice(0, 8)}.${video.hasAlpha ? 'png' : 'jpg'}`;
    const stillPath = `${stillsFolder}/${name}`;
    // The page refers to the still from its own folder, so one `../` is needed for each folder
    // above it: `scenes/one/a.html` has three parts and gets two.
    const image = '../'.repeat(path.split('/').length - 1) + stillPath;
    const { gsap } = await import('gsap/gsap-core');
    // The project's own curves come first, then GSAP's parser; null tells `holdFrame` that neither
    // knows the ease.
    const curveOf = (ease: string) => easeCurveOf(ease) ?? (gsap.parseEase(ease) as EaseCurve | undefined) ?? null;
    const held = holdFrame(before, { target, at: request.playhead, holdSeconds, image, curveOf });
    if (!held) throw nothing;
    const write = async () => {
      // The still is written first, so that the page never names a picture that is not there yet.
      // `exclusive` keeps it from replacing a file, and if the page is refused the still is taken
      // away again.
      await writeInside(project.dir, stillPath, picture, { exclusive: true });
      const result = await writeTogether(project.dir, [{ path, before, after: held.html }]);
      if (!result.ok) await removeInside(project.dir, stillPath);
      return { result };
    };
    const info = readStep(context, 'Freeze frame');
    // Both paths are named, as the change touches the page and adds the still.
    const { result, step } = await parts.writes.change(project.dir, info, [path, stillPath], write, tokenOf(context));
    if (!result.ok) throw new Refused(409, result.error, { ...result });
    const { version, backupPath = null } = result.files[0]!;
    context.header('etag', version);
    const { token: writeToken } = tokenOf(context);
    const files = { before, after: held.html, content: held.html, path, stillPath, version, backupPath };
    return context.json({ ok: true, ...files, freezeId: held.freezeId, entryId: step?.id ?? null, writeToken });
  });

  /** Proposes the volume at which a clip is as loud as others; changes nothing. */
  routes.post('/projects/:id/loudness/normalize', async (context) => {
    const project = await projectOf(context, parts);
    // Unreadable JSON becomes undefined and is refused by the next check, like a list or a bare
    // value.
    const body: unknown = await context.req.json().catch(() => undefined);
    if (typeof body !== 'object' || body === null || Array.isArray(body)) throw new Refused(400, 'invalid body');
    const read = loudnessRequest.safeParse(body);
    if (!read.success) throw new Refused(400, read.error.issues[0]!.message);
    const { src, id = src, mediaStart, duration, playbackRate, volume, targetLufs } = read.data;
    // Shared by a source that is no project path and by any refusal from `checkPath`, so the
    // caller gets one message for both.
    const outside = new Refused(400, `Audio source must be a local project file: ${src}`);
    const named = isRelativeReference(src) ? resolveProjectPath('', decodePath(src.replace(/[?#].*$/, ''))) : null;
    if (!named) throw outside;
    const path = await checkPath(project, named).catch(() => Promise.reject(outside));
    if (!(await readFacts(project.dir, path))) throw new Refused(404, 'file not found');
    try {
      // A missing duration and a null one are the same here: both reach the measurement as null.
      const played = { mediaStart, duration: duration ?? null, playbackRate };
      const loudness = await measureLoudness(join(project.dir, path), played, context.req.raw.signal);
      return context.json({ plan: planLoudness(loudness, { id, volume, targetLufs }) });
    } catch (failure) {
      throw new Refused(422, (failure as Error).message);
    }
  });
}

/**
 * One message serves a value of the wrong type and one out of range: `mediaStart` as text or as -1
 * both give `mediaStart must be a number of at least 0`.
 */
const within = (name: string, what: string, isFine: (value: number) => boolean) =>
  z.number(`${name} must be ${what}`).refine(isFine, `${name} must be ${what}`);

/**
 * The route sends the first issue's message to the caller, so these texts are part of the answer.
 * Declared below its user, which works because it is read only when a request comes.
 */
const loudnessRequest = z.object({
  src: z.string('src is required').trim().min(1, 'src is required'),
  id: z.string('id must be a text').optional(),
  mediaStart: within('mediaStart', 'a number of at least 0', (value) => value >= 0).default(0),
  duration: within('duration', 'a number above 0', (value) => value > 0).nullish(),
  playbackRate: within('playbackRate', 'a number above 0', (value) => value > 0).default(1),
  volume: within('volume', 'a number of at least 0', (value) => value >= 0).default(1),
  targetLufs: within('targetLufs', 'a number below 0', (value) => value < 0).default(USUAL_LUFS),
});
