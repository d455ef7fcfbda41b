import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { CreationKind, CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import { defaultAspect, defaultVideoModel, videoModelIds } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { defaultImageModel } from '@vantora/studio-contracts/making/prices.data.ts';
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

/** What pages and agents may ask for. */
export const creationRequest: z.ZodType<CreationRequest> = z.discriminatedUnion('kind', [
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
    model: z.enum(videoModelIds).optional(),
    aspect_ratio: word,
    duration: z.number().min(1).max(60).optional(),
    resolution: word,
    image: path.optional(),
  }),
  z.object({
    kind: z.literal('music'),
    prompt: text,
    model: word,
    duration_seconds: z.int().min(5).max(300).optional(),
    instrumental: z.boolean().optional(),
    lyrics: z.string().max(3000).optional(),
  }),
]);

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
    async body({ image, kind: _, prompt, ...wish }, project) {
      const [first] = await referenceParts(project, image === undefined ? [] : [image]);
      const mode = first ? 'image_to_video' : 'text_to_video';
      return {
        ...{
          model: defaultVideoModel,
          mode,
          duration: 5,
          aspect_ratio: defaultAspect,
          resolution: '1080p',
          ...wish,
          prompt,
        },
        ...(first && { image: first }),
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
