import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { CreationKind, CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import { defaultImageModel, imagePrices } from '@vantora/studio-contracts/making/prices.data.ts';
import {
  defaultAspect,
  defaultVideoModel,
  type VideoModelId,
  videoModels,
} from '@vantora/studio-contracts/making/videoModels.data.ts';
import { tesselCombination, videoIssues } from '@vantora/studio-contracts/making/videoOptions.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import type { Data } from './postJson.ts';
import { referenceParts } from './referenceParts.ts';

interface Kind<Request> {
  route: string;
  /** Where the answer to the order waits for the work. */
  timeoutMs: number;
  /** Of its files' names, where the address does not tell. */
  ending: string;
  endings: readonly string[];
  body: (request: Request, project: Folder) => Promise<object>;
  /** Where the finished files lie. */
  links: (job: Data) => unknown[];
}

const text = z.string().trim().min(1, 'Say what it shall be.').max(5000);
const path = z.string().min(1).max(1000);
const word = z.string().max(60).optional();

/** As it is kept. Models come and go, and what was paid for before must still be found. */
export const keptRequest = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('image'),
    prompt: text,
    model: word,
    aspect_ratio: word,
    num_images: z.int().min(1).max(4).optional(),
    references: z.array(path).max(9).optional(),
  }),
  z.object({
    kind: z.literal('video'),
    prompt: text,
    model: word as z.ZodType<VideoModelId | undefined>,
    aspect_ratio: word,
    duration: z.number().optional(),
    resolution: word,
    image: path.optional(),
    end_frame: path.optional(),
    references: z.array(path).max(30).optional(),
    generate_audio: z.boolean().optional(),
    seed: z.int().min(0).max(4_294_967_295).optional(),
  }),
  z.object({
    kind: z.literal('music'),
    prompt: text,
    model: word,
    duration_seconds: z.int().min(5).max(300).optional(),
    instrumental: z.boolean().optional(),
    lyrics: z.string().max(3000).optional(),
  }),
]) satisfies z.ZodType<CreationRequest>;

/** What pages and agents may ask for. */
export const creationRequest = keptRequest.superRefine((wish, context) => {
  const refuse = (field: string, message: string) => context.addIssue({ code: 'custom', path: [field], message });
  if (wish.kind === 'music') return;
  if (wish.model !== undefined && !(wish.model in (wish.kind === 'image' ? imagePrices : videoModels)))
    return refuse('model', `Zentrik has no model named ${wish.model}.`);
  if (wish.kind === 'image') return;
  for (const issue of videoIssues(wish)) context.addIssue({ ...issue });
  const combination = tesselCombination(wish);
  if (combination) refuse('aspect_ratio', combination);
});

const submitMs = 60_000;
const makeMs = 590_000;

export const creationKinds: { [Name in CreationKind]: Kind<Extract<CreationRequest, { kind: Name }>> } = {
  image: {
    route: paidRoutes.image.path,
    timeoutMs: makeMs,
    ending: '.png',
    endings: ['.png', '.jpg', '.jpeg', '.webp'],
    async body({ kind: _, prompt, references = [], ...wish }, project) {
      const pictures = await referenceParts(project, references);
      return {
        ...{ model: defaultImageModel, aspect_ratio: defaultAspect, num_images: 1, ...wish, prompt },
        ...(pictures.length && { reference_images: pictures }),
      };
    },
    links: ({ images }) => (Array.isArray(images) ? images.map((image: { url?: unknown } | null) => image?.url) : []),
  },
  video: {
    route: paidRoutes.video.path,
    timeoutMs: submitMs,
    ending: '.mp4',
    endings: ['.mp4', '.webm', '.mov'],
    async body({ end_frame: end, image, kind: _, prompt, references = [], ...wish }, project) {
      const [first] = await referenceParts(project, image === undefined ? [] : [image]);
      const [last] = await referenceParts(project, end === undefined ? [] : [end]);
      const pictures = await referenceParts(project, references);
      const { aspect_ratio: aspect = defaultAspect, model = defaultVideoModel, ...rest } = wish;
      const isOwn = model === 'zentrik-tessel-1';
      const mode = first ? 'image_to_video' : pictures.length ? 'reference_to_video' : 'text_to_video';
      return {
        ...{ model, duration: 5, resolution: videoModels[model].defaultResolution, ...rest, prompt },
        ...(isOwn && { mode }),
        // The picture gives its own shape.
        ...(first ? { [isOwn ? 'image' : 'first_frame']: first } : { aspect_ratio: aspect }),
        ...(last && { end_frame: last }),
        ...(pictures.length && { reference_images: pictures }),
      };
    },
    links: ({ video_url: link }) => [link],
  },
  music: {
    route: paidRoutes.music.path,
    timeoutMs: makeMs,
    ending: '.mp3',
    endings: ['.mp3', '.wav', '.m4a', '.ogg', '.flac'],
    body: async ({ kind: _, prompt, ...wish }) => ({ model: 'lyria-3-pro', ...wish, prompt }),
    links: ({ audio_url: link }) => [link],
  },
};
