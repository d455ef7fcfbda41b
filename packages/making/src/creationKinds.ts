/*
 * Defines what may be asked for in each kind of media and how such a wish becomes a paid call. A
 * new wish passes `creationRequest`, which puts stricter checks on top of `keptRequest`, the
 * looser shape by which stored rows are read back. The entry of its kind in `creationKinds` then
 * turns it into the body for that kind's route, and later picks the links to the made files out of
 * the answer. A check that old rows could fail therefore belongs in the second schema and not in
 * the first.
 */
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { avatarEngines, deliveries } from '@vantora/studio-contracts/making/avatarWish.ts';
import type { CreationKind, CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import { type ClipSegment, isChained, mostSegments, planClip } from '@vantora/studio-contracts/making/clipChain.ts';
import { defaultImageModel, imagePrices, retiredImageModels } from '@vantora/studio-contracts/making/prices.data.ts';
import { defaultAspect, type VideoModelId, videoModels } from '@vantora/studio-contracts/making/videoModels.data.ts';
import { tesselCombination, videoIssues } from '@vantora/studio-contracts/making/videoOptions.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { avatarBody, type ChooseLook } from './avatars/avatarBody.ts';
import { clipBody } from './clips/clipBody.ts';
import type { MakingRoute } from './orders.ts';
import { referenceParts } from './references/referenceParts.ts';

interface Kind<Request> extends MakingRoute {
  body: (request: Request, project: Folder, chooseLook?: ChooseLook) => Promise<object>;
}

/**
 * Trimming comes before the length checks, so a prompt of nothing but spaces is refused with this
 * message, and spaces at the ends do not count towards the 5000.
 */
const text = z.string().trim().min(1, 'Say what it shall be.').max(5000);
const path = z.string().min(1).max(1000);
/**
 * Any short text passes here. Models and avatar engines are compared with the known names only in
 * `creationRequest`, so a row that names a vanished model can still be read.
 */
const word = z.string().max(60).optional();
const id = z.string().min(1).max(200);

const clipSegment: z.ZodType<ClipSegment> = z.object({
  prompt: text,
  duration: z.number(),
  audio: path.optional(),
});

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
    reference_videos: z.array(path).max(10).optional(),
    reference_audio: z.array(path).max(3).optional(),
    generate_audio: z.boolean().optional(),
    seed: z.int().min(0).max(4_294_967_295).optional(),
    prompt_enhancement: word,
    prompt_expansion_mode: word,
    segments: z.array(clipSegment).max(mostSegments).optional(),
    language: word,
    continue_from: path.optional(),
    finish_2k: path.optional(),
    reperform_job: z
      .string()
      .regex(/^[\da-f]{12}$/)
      .optional(),
    shot: z
      .object({ prompt: text, camera: word, camera_target: z.string().max(200).optional(), look: word })
      .exactOptional(),
    name: z.string().min(1).max(100).optional(),
  }),
  z.object({
    kind: z.literal('music'),
    prompt: text,
    model: word,
    duration_seconds: z.int().min(5).max(300).optional(),
    instrumental: z.boolean().optional(),
    lyrics: z.string().max(3000).optional(),
  }),
  z.object({
    kind: z.literal('voice'),
    prompt: text,
    model: word,
    voice_id: id.optional(),
    voice_name: z.string().max(300).optional(),
    voice_mode: word,
  }),
  z.object({
    kind: z.literal('avatar'),
    prompt: text,
    model: word,
    avatar_group_id: id.optional(),
    avatar_id: id.optional(),
    avatar_name: z.string().max(300).optional(),
    voice_id: id.optional(),
    ...{ aspect_ratio: word, resolution: word, engine: word },
    speed: z.number().min(0.5).max(2).optional(),
    remove_background: z.boolean().optional(),
    motion_prompt: z.string().min(1).max(500).optional(),
    motion_expressiveness: z.enum(['less', 'more']).optional(),
    enhance: z
      .object({
        style: z.enum(deliveries),
        gestures: z
          .array(z.object({ gesture: id, word: id }))
          .max(40)
          .optional(),
      })
      .optional(),
  }),
]) satisfies z.ZodType<CreationRequest>;

/** What pages and agents may ask for. */
export const creationRequest = keptRequest.superRefine((wish, context) => {
  // Adds an issue and lets the checks go on; where going on makes no sense, the caller returns.
  // `generate` shows the message of the first issue alone, so the order of the checks decides what
  // a person reads.
  const refuse = (field: string, message: string) => context.addIssue({ code: 'custom', path: [field], message });
  if (wish.kind === 'voice' && wish.voice_id === undefined) refuse('voice_id', 'Choose a voice first.');
  if (wish.kind === 'avatar' && wish.engine !== undefined && !Object.hasOwn(avatarEngines, wish.engine))
    return refuse('engine', `Zentrik has no avatar engine named ${wish.engine}.`);
  if (wish.kind === 'music' || wish.kind === 'voice' || wish.kind === 'avatar') return;
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as models. A retired
  // model that has its own message gets that one, any other unknown name the general one. No model
  // at all is fine: the image body, for one, fills in a default.
  if (wish.model !== undefined && !Object.hasOwn(wish.kind === 'image' ? imagePrices : videoModels, wish.model))
    return refuse('model', retiredImageModels.get(wish.model) ?? `Zentrik has no model named ${wish.model}.`);
  // Either field is enough to skip the chain and option checks below, which are meant for clips
  // made from the wish itself.
  if (wish.kind === 'image' || (wish.finish_2k ?? wish.reperform_job) !== undefined) return;
  const isLong = isChained(wish);
  const plan = isLong && planClip(wish);
  if (plan && 'answer' in plan) refuse('segments', plan.answer);
  // For a chained clip the copy handed to `videoIssues` has no `duration`, while `planClip` and
  // `tesselCombination` see the wish whole. Nothing returns early here, so a refused plan and
  // several option issues can be reported together.
  for (const issue of videoIssues(isLong ? { ...wish, duration: undefined } : wish)) context.addIssue({ ...issue });
  const combination = tesselCombination(wish);
  if (combination) refuse('aspect_ratio', combination);
});

/**
 * In milliseconds. Video and avatar get this short wait for their call, while image, music and
 * voice get almost ten minutes.
 */
const submitMs = 60_000;
const makeMs = 590_000;

/**
 * The mapped type hands each `body` the request of its own kind, and a new `CreationKind` without
 * an entry here does not compile.
 */
export const creationKinds: { [Name in CreationKind]: Kind<Extract<CreationRequest, { kind: Name }>> } = {
  image: {
    route: paidRoutes.image.path,
    timeoutMs: makeMs,
    ending: '.png',
    endings: ['.png', '.jpg', '.jpeg', '.webp'],
    // The order of the spreads matters: defaults first, then what was wished, so `num_images: 3`
    // replaces the 1. `references` is taken out and goes as `reference_images`; with no pictures
    // the `&&` yields 0, which spreads to nothing, and the field is left out.
    async body({ kind: _, prompt, references = [], ...wish }, project) {
      const pictures = await referenceParts(project, references);
      return {
        ...{ model: defaultImageModel, aspect_ratio: defaultAspect, num_images: 1, ...wish, prompt },
        ...(pictures.length && { reference_images: pictures }),
      };
    },
    // One link for each picture. An answer without a list gives no links, and a null entry gives
    // undefined instead of throwing.
    links: ({ images }) => (Array.isArray(images) ? images.map((image: { url?: unknown } | null) => image?.url) : []),
  },
  video: {
    route: paidRoutes.video.path,
    timeoutMs: submitMs,
    ending: '.mp4',
    endings: ['.mp4', '.webm', '.mov'],
    body: async (wish, project) => clipBody(wish, project),
    links: ({ video_url: link }) => [link],
  },
  music: {
    route: paidRoutes.music.path,
    timeoutMs: makeMs,
    ending: '.mp3',
    endings: ['.mp3', '.wav', '.m4a', '.ogg', '.flac'],
    // The default model stands before the spread, so a model in the wish wins.
    body: async ({ kind: _, prompt, ...wish }) => ({ model: 'lyria-3-pro', ...wish, prompt }),
    links: ({ audio_url: link }) => [link],
  },
  voice: {
    route: paidRoutes.speech.path,
    timeoutMs: makeMs,
    ending: '.mp3',
    endings: ['.mp3', '.wav', '.m4a', '.ogg'],
    // People write what somebody says between quotes.
    body: async ({ prompt, voice_id }) => ({ text: prompt.replace(/^["“«](.+)["”»]$/s, '$1'), voice_id }),
    links: ({ audio_url: link }) => [link],
  },
  avatar: {
    route: paidRoutes.avatarVideo.path,
    timeoutMs: submitMs,
    ending: '.mp4',
    endings: ['.mp4', '.webm', '.mov'],
    // Of the five kinds only this one passes on `chooseLook`; the others leave it out of their
    // parameters.
    body: async (wish, _project, chooseLook) => avatarBody(wish, chooseLook),
    links: ({ video_url: link }) => [link],
  },
};
