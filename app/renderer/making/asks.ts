/*
 * Holds the rules and starting values for each kind of request: labels, shapes, lengths, the paid
 * route and a guess of the kind from plain words. The functions are pure and return new values.
 * Video depends most on its model, whose limits decide the shapes and lengths offered. withModel
 * fits a request to another model, and modelsFor tries it with each one and keeps those without
 * issues; its one-letter prompt stands in so that an unwritten one does not count against a model.
 */
import type { PaidRoute } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { scriptSeconds } from '@vantora/studio-contracts/making/avatarWish.ts';
import type {
  CreationKind,
  CreationRequest,
  MusicRequest,
  VideoRequest,
} from '@vantora/studio-contracts/making/creations.ts';
import { defaultImageModel } from '@vantora/studio-contracts/making/prices.data.ts';
import {
  defaultAspect,
  defaultVideoModel,
  type VideoModel,
  type VideoModelId,
  videoModelIds,
  videoModels,
} from '@vantora/studio-contracts/making/videoModels.data.ts';
import { videoIssues } from '@vantora/studio-contracts/making/videoOptions.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

export const kindWords: Record<CreationKind, { label: string; noun: string; icon: IconName }> = {
  image: { label: 'Picture', noun: 'picture', icon: 'image' },
  video: { label: 'Video', noun: 'video', icon: 'film' },
  music: { label: 'Music', noun: 'music', icon: 'music' },
  voice: { label: 'Voice', noun: 'voice', icon: 'microphone' },
  avatar: { label: 'Presenter', noun: 'presenter', icon: 'person' },
};

/** The service that it is bought from. */
export const routeOf = (kind: CreationKind): PaidRoute =>
  kind === 'voice' ? 'speech' : kind === 'avatar' ? 'avatarVideo' : kind;

interface Shape {
  value: string;
  label: string;
  icon: IconName;
}

const pictureShapes: Shape[] = [
  { value: '16:9', label: 'Wide', icon: 'wide' },
  { value: '9:16', label: 'Tall', icon: 'tall' },
  { value: '1:1', label: 'Square', icon: 'square' },
];
const clipShapes: Shape[] = [
  ...pictureShapes,
  { value: '4:3', label: 'Classic', icon: 'wide' },
  { value: '3:4', label: 'Portrait', icon: 'tall' },
  { value: '21:9', label: 'Cinema', icon: 'wide' },
];

/** What its model can make. */
export function shapesFor(ask: CreationRequest): readonly Shape[] {
  // Sound has no shape, so the list is empty.
  if (ask.kind === 'music' || ask.kind === 'voice') return [];
  if (ask.kind !== 'video') return pictureShapes;
  // A request without a model is measured by the default one. The shapes keep the order of
  // clipShapes, whatever order the model lists its aspects in.
  const { aspects }: VideoModel = videoModels[ask.model ?? defaultVideoModel];
  return clipShapes.filter(({ value }) => aspects.includes(value));
}

/** As people know them, the usual one first. */
export const imageModels = [
  { value: defaultImageModel, label: 'Standard' },
  { value: 'gpt-image-2', label: 'High' },
];
export const musicLengths: readonly Seconds[] = [30, 60, 120, 180];

/**
 * Ties each kind to its own request type, so that reading the entry for video yields a video
 * request without a cast.
 */
export type Asks = { [Kind in CreationKind]: Extract<CreationRequest, { kind: Kind }> };

/**
 * Voice and avatar start without a speaker, so the words bar keeps its press disabled until one is
 * chosen.
 */
export const firstAsks: Asks = {
  image: { kind: 'image', prompt: '', model: defaultImageModel, aspect_ratio: '16:9', num_images: 1 },
  video: {
    kind: 'video',
    prompt: '',
    model: defaultVideoModel,
    aspect_ratio: '16:9',
    duration: 5,
    resolution: '1080p',
  },
  music: { kind: 'music', prompt: '', duration_seconds: 30, instrumental: true },
  voice: { kind: 'voice', prompt: '' },
  avatar: { kind: 'avatar', prompt: '', aspect_ratio: '16:9', engine: 'orrery_4' },
};

/**
 * The order matters, because guessKind takes the first match. "A photo of a man walking" is an
 * image, since that pattern is tried before video's "walking", and "a video of a piano" is music.
 * Words that match nothing become an image.
 */
const hints: [CreationKind, RegExp][] = [
  ['avatar', /\b(?:presenter|avatar|host)\b.*\b(?:says?|speaks?|talks?)\b/i],
  ['voice', /^\s*["“«]|\b(?:voice-?over|narrat(?:e|ion|or)|speak(?:er|ing)?|a voice)\b/i],
  [
    'music',
    /\b(?:music|song|soundtrack|score|melody|tune|beat|drums?|piano|guitars?|strings|harmonium|violins?|bass|choir|synths?)\b/i,
  ],
  ['image', /\b(?:picture|photo(?:graph)?|image|still|poster|logo|drawing|illustration|painting|background)\b/i],
  [
    'video',
    /\b(?:video|clip|footage|shot of|camera|pans?|zooms?|moves?|moving|walks?|walking|runs?|running|fly|flies|flying|drifts?|rounds|turns?|opens?|falls?|falling|rises?|rising|swims?|sails?|drives?|driving|dances?|dancing|passes)\b/i,
  ],
];

/** What somebody means who writes this; pictures are the cheapest guess. */
export const guessKind = (words: string): CreationKind => hints.find(([, hint]) => hint.test(words))?.[0] ?? 'image';

/** How long the finished clip would be; a picture stands as long as one wishes. */
export function lengthOf(ask: CreationRequest): Seconds | undefined {
  // Counts the runs of non-space characters and rounds up: 12 words at 2.5 a second make 4.8, so 5
  // seconds. An empty prompt still gives 1.
  if (ask.kind === 'voice') return Math.max(1, Math.ceil((ask.prompt.match(/\S+/g)?.length ?? 0) / wordsEachSecond));
  if (ask.kind === 'avatar') return scriptSeconds(ask.prompt) ?? 1;
  return ask.kind === 'video' ? ask.duration : ask.kind === 'music' ? ask.duration_seconds : undefined;
}

const wordsEachSecond = 2.5;

/**
 * Lyrics are dropped whichever way the switch goes, so none are left in an instrumental request.
 */
export function withVocals({ lyrics: _, ...ask }: MusicRequest, vocals: boolean): MusicRequest {
  return { ...ask, instrumental: !vocals };
}

/** The shortest, the longest, and what is usual between them. */
export function lengthsFor({ duration = 5, model = defaultVideoModel }: VideoRequest): Seconds[] {
  const { max, min } = videoModels[model];
  // For a model from 4 to 12 seconds and a duration of 7, the 15 falls out and 4, 5, 7, 8, 10 and
  // 12 remain. The present duration is included so that the menu can show it as chosen, if the
  // model allows it.
  const lengths = [Math.ceil(min), 5, 8, 10, 15, max, duration].filter((one) => one >= min && one <= max);
  // The Set removes repeats, as when max is 10 too. The comparison is needed because the default
  // sort goes by text and puts 10 before 5.
  return [...new Set(lengths)].toSorted((one, other) => one - other);
}

/** The same wish for another model, as near to it as that one can come. */
export function withModel({ generate_audio: _, ...ask }: VideoRequest, model: VideoModelId): VideoRequest {
  const { aspects, defaultResolution, max, min }: VideoModel = videoModels[model];
  const { aspect_ratio: aspect = defaultAspect, duration = 5 } = ask;
  // The later fields override the spread. In a range of 4 to 8 seconds, a duration of 10 becomes 8
  // and one of 2 becomes 4. Resolution goes back to the new model's default, and an aspect it
  // lacks falls back to defaultAspect.
  return {
    ...ask,
    model,
    duration: Math.max(Math.ceil(min), Math.min(max, duration)),
    resolution: defaultResolution,
    aspect_ratio: aspects.includes(aspect) ? aspect : defaultAspect,
  };
}

/** Some models only follow what such a wish does not have. */
export const modelsFor = (ask: VideoRequest): VideoModelId[] =>
  videoModelIds.filter((model) => videoIssues({ ...withModel(ask, model), prompt: 'x' }).length === 0);
