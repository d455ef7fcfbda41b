/*
 * Checks a wish for a clip against the table of video models and words what does not fit.
 * videoIssues serves a schema: it goes through all its rules and returns one issue for each broken
 * one, on its field. checkVideoOptions serves an agent's tool: it looks at model, resolution and
 * shape, and stops at the first refusal. describeOption tells the same table in words, so that
 * what a tool offers and what it accepts come from one source.
 */
import type { ProjectPath, Seconds } from '../units.ts';
import {
  defaultAspect,
  defaultVideoModel,
  isVideoModel,
  type VideoModel,
  type VideoModelId,
  videoModels,
} from './videoModels.data.ts';

/** The fields of a wish for a clip, as the service names them. */
export interface VideoWish {
  model?: VideoModelId | undefined;
  prompt?: string;
  resolution?: string | undefined;
  aspect_ratio?: string | undefined;
  duration?: Seconds | undefined;
  /** Exact first and last frame. */
  image?: ProjectPath | undefined;
  /**
   * MiniMax H3 Max is the one model here that videoIssues lets have it.
   */
  end_frame?: ProjectPath;
  references?: readonly ProjectPath[];
  reference_videos?: readonly ProjectPath[];
  reference_audio?: readonly ProjectPath[];
  generate_audio?: boolean;
  seed?: number;
  prompt_expansion_mode?: string | undefined;
  prompt_enhancement?: string | undefined;
}

/** As a schema's refinement reports it. */
export interface VideoIssue {
  code: 'custom';
  path: [keyof VideoWish];
  message: string;
}

/**
 * The cast gives the keys their ids back, which Object.entries types as plain strings, and widens
 * the literal values to VideoModel.
 */
const models = Object.entries(videoModels) as [VideoModelId, VideoModel][];
const h3 = videoModels['minimax-h3-max'].name;
const seedance = videoModels['seedance-2.5'].name;

/** A take of Tessel 1 is shorter when it has to follow something. */
function longest({ model = defaultVideoModel, references = [], reference_videos: videos = [] }: VideoWish): Seconds {
  // Tessel 1 goes from 30 s to 15 s with a single reference picture or video; a first frame does
  // not shorten it.
  return model === 'zentrik-tessel-1' && references.length + videos.length ? 15 : videoModels[model].max;
}

/** What a model does not take, each on the field that it is about, before anything is paid. */
export function videoIssues(wish: VideoWish): VideoIssue[] {
  const { model = defaultVideoModel, aspect_ratio: aspect, duration, image, prompt = '', resolution } = wish;
  // Typed as VideoModel, because the literal arrays of the table would not accept `includes` with
  // an arbitrary string.
  const {
    aspects,
    audio,
    fractional,
    frames,
    images,
    min,
    name,
    prompt: mostWords,
    resolutions,
    videos,
  }: VideoModel = videoModels[model];
  const { reference_audio: sounds = [], reference_videos: clips = [], references = [] } = wish;
  const isTessel = model === 'zentrik-tessel-1';
  const max = longest(wish);
  // Gives false when the count fits. A limit of 0 gets its own wording, "takes none".
  const many = (given: readonly unknown[], most: number) =>
    given.length > most && (most ? `${name} takes at most ${most}.` : `${name} takes none.`);
  // First and last frames are left out, so an H3 wish with nothing but a first frame counts 0 and
  // is refused.
  const count = references.length + clips.length + sounds.length;

  // A row pairs a field with its message, or with a falsy value where the rule is kept. The rows
  // stand in the order of the report, and a field may come twice. The range is tested as a
  // negation so that NaN fails it too. Where a model takes no exact frames, one issue covers both,
  // put on `image` if that is given.
  const found: [keyof VideoWish, string | false | undefined][] = [
    [
      'resolution',
      resolution !== undefined && !resolutions.includes(resolution) && `${name} takes ${resolutions.join(', ')}.`,
    ],
    ['aspect_ratio', aspect !== undefined && !aspects.includes(aspect) && `${name} takes ${aspects.join(', ')}.`],
    [
      'duration',
      duration !== undefined && !fractional && !Number.isInteger(duration) && `${name} takes whole seconds.`,
    ],
    [
      'duration',
      duration !== undefined && !(duration >= min && duration <= max) && `${name} takes ${min} to ${max} seconds.`,
    ],
    ['prompt', prompt.length > mostWords && `${name} takes at most ${mostWords} characters.`],
    ['references', many(references, images)],
    ['reference_videos', many(clips, videos)],
    ['reference_audio', many(sounds, audio)],
    [
      'references',
      model === 'minimax-h3-max' &&
        (count < 1 || count > 12) &&
        `${name} needs 1 to 12 reference files (pictures, videos and audio) in all. The exact first and last frames do not count; to use one picture, name it as a reference too.`,
    ],
    [
      image ? 'image' : 'end_frame',
      !frames && (image ?? wish.end_frame) && `${name} takes no exact frames; use references.`,
    ],
    ['end_frame', isTessel && wish.end_frame && `${name} takes no end frame.`],
    [
      'references',
      isTessel &&
        image &&
        references.length > 0 &&
        `${name} takes a first frame or references, not both. ${h3} takes both.`,
    ],
    ['generate_audio', wish.generate_audio !== undefined && model !== 'seedance-2.5' && `Only ${seedance} takes it.`],
    ['seed', wish.seed !== undefined && model === 'seedance-2.5' && `${seedance} takes no seed.`],
    [
      'prompt_expansion_mode',
      wish.prompt_expansion_mode !== undefined && model !== 'minimax-h3-max' && `Only ${h3} takes it.`,
    ],
    ['prompt_enhancement', wish.prompt_enhancement !== undefined && !isTessel && `${name} rewrites no prompts.`],
  ];
  // Drops the rules that were kept; an empty list means that nothing was found against the wish.
  return found.flatMap(([field, message]) => (message ? [{ code: 'custom', path: [field], message }] : []));
}

type Shape = 'resolution' | 'aspect_ratio';

/** What an agent's tool is asked for; it names the first frame in its own way. */
interface ToolWish {
  /**
   * Any text at this point: checkVideoOptions has to narrow it to a known id before looking the
   * model up.
   */
  model?: string;
  resolution?: string;
  aspect_ratio?: string;
  image?: string;
  first_frame?: string;
  continue_from?: string;
  finish_2k?: string;
}

const valuesOf = (option: Shape, { aspects, resolutions }: VideoModel) =>
  option === 'resolution' ? resolutions : aspects;

/** The shapes that Tessel 1 makes at a high resolution, unless a picture gives the shape. */
export function tesselCombination(wish: ToolWish): string | null {
  const { aspect_ratio: aspect, model = defaultVideoModel, resolution } = wish;
  const { narrow } = videoModels['zentrik-tessel-1'];
  // A first frame under either name, or a clip to go on with, lifts the limit on shapes, and so
  // does another model.
  const isFree = model !== 'zentrik-tessel-1' || wish.image || wish.first_frame || wish.continue_from;
  // A shape that is left out passes, as the default 16:9 is among the allowed ones. `some`
  // compares plain strings, which `includes` on these literal arrays would not accept.
  if (isFree || !aspect || !resolution || !narrow.resolutions.some((one) => one === resolution)) return null;
  if (narrow.aspects.some((one) => one === aspect)) return null;
  return `At ${narrow.resolutions.join(' and ')}, text-to-video and reference-to-video require aspect_ratio ${narrow.aspects.join(' or ')}.`;
}

const lead = { resolution: 'Size of the picture.', aspect_ratio: 'Shape of the picture.' };
const closing = {
  resolution:
    'Leave it out to make the clip at its model’s default; send 1080p or 2k only when the person asks for it (1080p, 2K, full HD, high resolution or the like). finish_2k replays a supported clip’s stored request at 2k.',
  aspect_ratio: 'A Tessel 1 re-performance defaults to the source’s own shape.',
};

/** For the tool's description: what any model takes, and each by its name. */
export function describeOption(option: Shape): { values: string[]; description: string } {
  const lines = models.map(([id, model]) => {
    // Resolutions have a default for each model, whereas the shape has one that all of them share.
    const usual = option === 'resolution' ? model.defaultResolution : defaultAspect;
    return `${id} (${model.name}): ${valuesOf(option, model).join(', ')}; default ${usual}.`;
  });
  // The Set keeps a value once, at its first place, so the order follows the model table.
  return {
    values: [...new Set(models.flatMap(([, model]) => valuesOf(option, model)))],
    description: [lead[option], 'Supported by this Desktop tool:', ...lines, closing[option]].join(' '),
  };
}

export interface OptionRefusal {
  answer: string;
  toolError: true;
  cause: 'video_option';
}

/** Refuses a tool's call for what its model does not take; the other models that do are named. */
export function checkVideoOptions(wish: ToolWish): OptionRefusal | null {
  const { model = defaultVideoModel } = wish;
  const refuse = (answer: string): OptionRefusal => ({ answer, toolError: true, cause: 'video_option' });
  // Has to come first: the lookups below need a key of the table, and the guard also narrows the
  // type.
  if (!isVideoModel(model)) return refuse(`Choose a Desktop video model: ${Object.keys(videoModels).join(', ')}.`);
  // A Tessel wish with finish_2k skips the checks of resolution and shape, so even "9k" beside it
  // is accepted.
  if (model === 'zentrik-tessel-1' && wish.finish_2k) return null;

  // Resolution goes before shape, and the first misfit returns, so a wish with both wrong hears
  // about the resolution.
  for (const option of ['resolution', 'aspect_ratio'] as const) {
    const value = wish[option];
    const values = valuesOf(option, videoModels[model]);
    if (value === undefined || values.includes(value)) continue;
    // The model itself cannot turn up here, since it has just failed to take the value. For 720p
    // on Tessel this leaves seedance-2.5; for 5:4 nobody is left, and the hint is dropped.
    const others = models.filter(([, other]) => valuesOf(option, other).includes(value)).map(([id]) => id);
    const instead = others.length ? ` For ${value}, choose ${others.join(' or ')}.` : '';
    return refuse(`In this Desktop tool, ${model} supports ${option}: ${values.join(', ')}.${instead}`);
  }
  // Comes last, when both values are known to fit the model singly and just their combination can
  // still be refused.
  const combination = tesselCombination(wish);
  return combination === null ? null : refuse(combination);
}
