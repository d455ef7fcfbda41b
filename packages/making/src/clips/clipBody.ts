import type { ClipSegment } from '@vantora/studio-contracts/making/clipChain.ts';
import type { VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { defaultAspect, defaultVideoModel, videoModels } from '@vantora/studio-contracts/making/videoModels.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { type ReferencePart, referenceParts } from '../references/referenceParts.ts';
import { spokenShot } from './spokenShot.ts';

/** A clip that the model makes at once, as the service is asked for it. */
export async function clipBody(
  { end_frame: end, image, name: _name, kind: _kind, prompt, shot: _shot, ...rest }: VideoRequest,
  project: Folder,
): Promise<object> {
  const { references = [], reference_audio: sounds = [], reference_videos: videos = [], ...wish } = rest;
  const { aspect_ratio: aspect = defaultAspect, duration = 5, model = defaultVideoModel, ...options } = wish;
  const { resolution = videoModels[model].defaultResolution, ...details } = options;
  const [first] = await referenceParts(project, image === undefined ? [] : [image]);
  const [last] = await referenceParts(project, end === undefined ? [] : [end]);
  const following = await referenceParts(project, [...references, ...videos, ...sounds], {
    ...(model === defaultVideoModel && { longest: 5 }),
  });
  const [pictures, clips] = [following.splice(0, references.length), following.splice(0, videos.length)];
  const isOwn = model === 'zentrik-tessel-1';
  const follows = pictures.length + clips.length > 0;
  return {
    ...{ model, duration, resolution, ...details, prompt },
    ...(isOwn && { mode: first ? 'image_to_video' : follows ? 'reference_to_video' : 'text_to_video' }),
    // The picture gives its own shape.
    ...(first ? { [isOwn ? 'image' : 'first_frame']: first } : { aspect_ratio: aspect }),
    ...(last && { end_frame: last }),
    ...(pictures.length && { reference_images: pictures }),
    ...(clips.length && { reference_videos: clips }),
    ...(following.length && { reference_audio: following }),
  };
}

export interface ChainPiece extends ClipSegment {
  isLast: boolean;
  /** The people in it have come to look otherwise, and are shown to the model again. */
  fromPhotos: boolean;
}

/**
 * A piece of a long one. The service does not rewrite its prompt: the same request and seed give the same piece again.
 * `start`: the picture that it goes on from.
 */
export async function pieceBody(
  { aspect_ratio, image, language, references = [], resolution, seed }: VideoRequest,
  { audio, duration, fromPhotos, isLast, prompt }: ChainPiece,
  start: ReferencePart | undefined,
  project: Folder,
): Promise<object> {
  const speaks = audio !== undefined;
  const showsFaces = speaks || (fromPhotos && references.length > 0);
  // A voice needs the face that speaks. Otherwise the picture that it goes on from shows everybody, exactly as they stand.
  const follows = showsFaces || !start ? references : [];
  const body = await clipBody(
    {
      ...{ kind: 'video', duration, aspect_ratio, resolution, seed, references: follows },
      prompt: spokenShot(prompt, { isLast, language, hasFirstPicture: showsFaces && start !== undefined }),
      prompt_enhancement: 'disabled',
      ...(!start && image !== undefined && { image }),
      ...(speaks && { reference_audio: [audio] }),
    },
    project,
  );
  if (!start) return body;
  if (showsFaces) {
    const { reference_images: photos = [] } = body as { reference_images?: ReferencePart[] };
    return { ...body, reference_images: [start, ...photos].slice(0, videoModels['zentrik-tessel-1'].images) };
  }
  const { aspect_ratio: _, ...rest } = body as Record<string, unknown>;
  return { ...rest, mode: 'image_to_video', image: start };
}
