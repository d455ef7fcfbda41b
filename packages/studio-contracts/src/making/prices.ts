/*
 * Estimates in plan credits what a wish costs before it is made. wishPrice picks the reckoning by
 * the kind of wish; the others work out a cost in API credits from the price tables and hand it to
 * `line`, which converts it and words the label. A null result means that no price is known, while
 * a voice billed by duration or not yet chosen still gives a line, with null amounts and a text to
 * show. Clips go through videoPrice to a function for their model, and longPrice and
 * pricePerSecond build on the same path.
 */
import type { Seconds } from '../units.ts';
import { creditNumber, creditsFor, planAmount, planCreditsPerCost } from '../account/credits.ts';
import {
  backgroundPerSecond,
  defaultImageModel,
  h3Prices,
  imagePrices,
  musicPerTrack,
  presenterPerSecond,
  seedancePrices,
  tesselPrices,
  voicePerCharacter,
} from './prices.data.ts';
import { scriptSeconds } from './avatarWish.ts';
import { isChained, planClip } from './clipChain.ts';
import type { AvatarRequest, CreationRequest, VideoRequest, VoiceRequest } from './creations.ts';
import { defaultAspect, defaultVideoModel, type VideoModelId, videoModels } from './videoModels.data.ts';
import type { VideoWish } from './videoOptions.ts';

/** What something will cost, before it is made. Null: it cannot be known. */
export interface PriceLine {
  /** In plan credits: as it is shown, and unrounded. */
  amount: number | null;
  /**
   * Sums and differences are taken from this one, since `amount` is already rounded for showing.
   */
  exact: number | null;
  label: string;
  detail: string;
  /** The amount is the least, or the most, that it can come to. */
  from?: true;
  /**
   * At most one of the two flags is set, from the bound given to `line`.
   */
  upTo?: true;
}

/** `exact`: for reckoning on; nothing is rounded on the way. */
interface PriceMode {
  exact?: boolean;
}

/**
 * Takes the unrounded value, so that a small part of a price keeps its fraction in a detail, such
 * as 20.48 credits.
 */
const credits = (cost: number) => creditNumber(creditsFor(cost).exact);

/**
 * `cost` is in API credits, and the conversion happens here: 0.4 becomes 400 plan credits. A
 * caller that already holds plan credits has to turn them back first, as longPrice does.
 */
function line(cost: number, unit: string, detail: string, bound?: 'from' | 'upTo'): PriceLine {
  const { amount, exact } = creditsFor(cost);
  const lead = { from: 'From', upTo: 'Up to', none: 'Estimated' }[bound ?? 'none'];
  return { amount, exact, label: `${lead} ${planAmount(amount)} / ${unit}`, detail, ...(bound && { [bound]: true }) };
}

export interface ImageWish {
  model: string;
  aspect_ratio?: string;
  num_images?: number;
  references?: readonly string[];
}

export function imagePrice({
  aspect_ratio: aspect = defaultAspect,
  model,
  num_images: count = 1,
  references = [],
}: ImageWish): PriceLine | null {
  // An own-key check, because a name such as "toString" would otherwise find something inherited
  // and pass for a model.
  const prices = Object.hasOwn(imagePrices, model) ? imagePrices[model] : undefined;
  // A price is either one number or a table by shape; a shape that the table lacks gives
  // undefined, and so null below.
  const picture = typeof prices?.picture === 'object' ? prices.picture[aspect] : prices?.picture;
  if (!prices || picture === undefined) return null;
  // Added once for the whole request, not for each picture made: three at 0.06 with two references
  // at 0.004 come to 0.188, or 188 credits.
  const followed = references.length * prices.reference;
  const final = model.startsWith('gpt-image')
    ? 'Charged from the vendor’s reported cost, so the final charge may differ.'
    : 'Final vendor usage may vary.';
  return line(
    picture * count + followed,
    count === 1 ? 'image' : `${count} images`,
    `${credits(picture)} credits / image${followed ? ` + ${credits(followed)} credits reference estimate` : ''}. ${final}`,
  );
}

type PricedVideo = VideoWish & { duration: Seconds; resolution: string };

/** Null where the model has no price for that resolution. */
export function videoPrice(wish: VideoWish, mode: PriceMode = {}): PriceLine | null {
  const { model = defaultVideoModel } = wish;
  // The wish is spread last, so a default holds only where the wish lacks the key altogether.
  const priced = { duration: 5, resolution: videoModels[model].defaultResolution, ...wish };
  return priceOf[model](priced, mode);
}

/**
 * Keyed by VideoModelId, so a model added to videoModels does not compile until it has a price
 * function here.
 */
const priceOf: Record<VideoModelId, (wish: PricedVideo, mode: PriceMode) => PriceLine | null> = {
  'zentrik-tessel-1'({ duration, image, reference_videos: videos = [], references = [], resolution }) {
    const { guideSeconds, longTake, moreReferences, references: following, usual } = tesselPrices;
    // An exact first frame outweighs references: with an image the clip is charged at the usual or
    // the long rate.
    const follows = !image && references.length + videos.length > 0;
    const isLong = !follows && duration > 15;
    // Following comes before length, so a clip with references never gets the long rate. At 768p,
    // 20 s without references cost 20 × 0.09 = 1.8, or 1,800 credits.
    const rate = (follows ? following : isLong ? longTake : usual)[resolution];
    if (rate === undefined) return null;
    const guide = videos.length * guideSeconds;
    // A flat sum for the clip, not for each second. Three references and one video for 5 s at
    // 768p: (5 + 5) × 0.1 + 0.02 = 1.02, or 1,020 credits.
    const more = follows ? Math.max(0, references.length - 2) * moreReferences : 0;
    return line(
      (duration + guide) * rate + more,
      'video',
      [
        `${credits(rate)} credits / output second`,
        guide ? `, and the same for the guide’s first ${guide} s` : '',
        more ? ` + ${credits(more)} credits for references after the first two` : '',
        ' · ',
        isLong ? 'the rate of a take over 15 s, on all its seconds.' : 'current promotional backend rate.',
      ].join(''),
    );
  },

  'minimax-h3-max'({ duration, end_frame: end, image, resolution, ...wish }) {
    const { freeTokens, per1000Tokens, rates, tokensPerFrame, tokensPerPicture, tokensPerSound } = h3Prices;
    const [rate, perFrame] = [rates[resolution], tokensPerFrame[resolution]];
    if (rate === undefined || perFrame === undefined) return null;
    const { reference_audio: sounds = [], reference_videos: videos = [], references = [] } = wish;
    // A reference video is looked at once a second.
    const frames = videos.length * Math.ceil(duration) + [image, end].filter(Boolean).length;
    const tokens = frames * perFrame + references.length * tokensPerPicture + sounds.length * tokensPerSound;
    // Tokens within the free allowance cost nothing. Two pictures are 5,120 tokens, 1,024 over it,
    // which adds 0.02048, or 20.48 credits.
    const usage = (Math.max(0, tokens - freeTokens) / 1000) * per1000Tokens;
    const detail = `${credits(rate)} credits / output second`;
    // Asks whether there are tokens, not whether they cost something: one picture stays within the
    // allowance and adds 0, yet the line still reads "Up to".
    return tokens
      ? line(
          duration * rate + usage,
          'video',
          `${detail} + up to ${credits(usage)} credits reference usage, each reference counted at its most.`,
          'upTo',
        )
      : line(duration * rate, 'video', `${detail}.`);
  },

  'seedance-2.5'({ aspect_ratio: aspect, duration, reference_videos: videos = [], resolution }, { exact = false }) {
    const { framesPerSecond, perMillion, sizes, squares } = seedancePrices;
    const [size, side] = [sizes[resolution], squares[resolution]];
    if (!size || !side) return null;
    // A reference video adds two thirds of the clip's length, the least it is billed for, however
    // many videos there are. Exact mode leaves the rounding out, since a step to whole seconds
    // would distort the difference that pricePerSecond takes.
    const seconds = duration + (videos.length ? (exact ? (duration * 2) / 3 : Math.ceil((duration * 2) / 3)) : 0);
    const pixels = aspect === '1:1' && !exact ? side ** 2 : size[0] * size[1];
    // The 1 is the final frame: 5 s make 121 frames. At 720p each frame is 1280 × 720 / 1024 = 900
    // tokens.
    const tokens = ((seconds * framesPerSecond + 1) * pixels) / 1024;
    const rates = perMillion[videos.length ? 'following' : 'usual'];
    const cost = ((exact ? tokens : Math.floor(tokens)) * (resolution === '1080p' ? rates.large : rates.small)) / 1e6;
    return videos.length
      ? line(
          cost,
          'video',
          'Includes minimum reference-video tokens; longer references add to the charge. Soundtrack does not change the rate.',
          'from',
        )
      : line(
          cost,
          'video',
          'Backend token rate includes output dimensions and the final frame. Soundtrack does not change the rate.',
        );
  },
};

export function voicePrice({ prompt, voice_mode: mode }: Pick<VoiceRequest, 'prompt' | 'voice_mode'>): PriceLine {
  // A line with null amounts, not a null result, so that there is still a text to show.
  const unknown = (label: string, detail: string): PriceLine => ({ amount: null, exact: null, label, detail });
  if (mode === 'professional')
    return unknown(
      'Billed by speech duration',
      '0.6 API credits/min standard; 0.8 API credits/min enterprise base. Total depends on generated speech length and billing increments.',
    );
  if (mode !== 'instant')
    return unknown(
      'Choose a voice to see its rate',
      'Instant voices use character pricing; professional voices are billed by generated duration.',
    );
  return line(
    Array.from(prompt.trim()).length * voicePerCharacter, // code points, as the service counts
    'voiceover',
    '15 credits / 1,000 characters. Minimum billing increments apply.',
  );
}

/** By how long the script is spoken. Null where nothing is said. */
function scriptPrice({ engine, prompt, speed }: AvatarRequest): PriceLine | null {
  const seconds = scriptSeconds(prompt, speed);
  return seconds === undefined ? null : presenterPrice(seconds, engine);
}

/** Of a presenter who speaks for so long. */
export function presenterPrice(seconds: Seconds, engine = ''): PriceLine {
  const rates: Readonly<Record<string, number>> = presenterPerSecond;
  // An engine that is missing or not in the table is reckoned at the orrery_4 rate, so this gives
  // no null.
  const rate = Object.hasOwn(rates, engine) ? rates[engine]! : presenterPerSecond.orrery_4;
  return line(seconds * rate, 'video', `${credits(rate)} credits / second, for about ${seconds} s of speech.`);
}

/** Of a clip in pieces. Each but the first begins with a picture, and so does one that goes on with another clip. */
function longPrice({ continue_from: continued, references = [], resolution, ...wish }: VideoRequest): PriceLine | null {
  // planClip decides the pieces and their lengths; an `answer` in its place means there is no plan
  // to price.
  const plan = planClip({ ...wish, continue_from: continued, references });
  if ('answer' in plan) return null;
  const costs = plan.pieces.map(({ audio, duration }, at) => {
    const start = at > 0 || continued !== undefined ? 'a frame' : undefined;
    // A voice follows the speaker's photos, and the frame is one of them.
    const piece =
      audio === undefined && start ? { image: start } : { references: [...references, ...(start ? [start] : [])] };
    // An undefined resolution has to stay out of the object, or it would overwrite the default in
    // videoPrice and leave no price.
    return videoPrice({
      ...(at ? {} : { image: wish.image }),
      duration,
      ...piece,
      ...(resolution !== undefined && { resolution }),
    })?.exact;
  });
  // One piece without a price leaves the whole clip without one; a partial sum would look like a
  // full price.
  if (costs.some((cost) => cost === undefined || cost === null)) return null;
  // The pieces are summed in unrounded plan credits and turned back into a cost, because `line`
  // converts once more.
  const cost = costs.reduce<number>((sum, one) => sum + one!, 0) / planCreditsPerCost;
  const count = plan.pieces.length;
  return line(cost, 'video', count === 1 ? 'One piece.' : `${count} pieces, each going on where the one before ends.`);
}

/** To have the background taken off a clip of this length. */
export const backgroundPrice = (seconds: Seconds): PriceLine =>
  line(Math.max(1, Math.ceil(seconds)) * backgroundPerSecond, 'clip', 'Billed by the second, at least one.');

/** What a wish for the project will cost. Null where that is not known. */
export function wishPrice(wish: CreationRequest): PriceLine | null {
  switch (wish.kind) {
    case 'image':
      return imagePrice({ ...wish, model: wish.model ?? defaultImageModel });
    case 'video':
      // Pieces are looked for first. Of the clips that are left, one that asks for finish_2k has
      // no known price.
      return isChained(wish) ? longPrice(wish) : wish.finish_2k === undefined ? videoPrice(wish) : null;
    case 'voice':
      return voicePrice(wish);
    case 'avatar':
      return scriptPrice(wish);
    case 'music':
      return line(musicPerTrack, 'track', 'The same for every length.');
  }
}

/** Plan credits for one more second of a clip, to hundredths. */
export function pricePerSecond(model: VideoModelId, resolution: string, options: VideoWish = {}): number | null {
  const { duration = 5 } = options;
  // Two clips 10 s apart are priced and subtracted, so that what does not grow with length falls
  // away, such as Seedance's final frame or Tessel's surcharge for references. From the default 5
  // s both ends stay within 15 s, below the long rate.
  const at = (seconds: Seconds) =>
    videoPrice({ ...options, prompt: 'A product shot', model, resolution, duration: seconds }, { exact: true })?.exact;
  const [short, long] = [at(duration), at(duration + 10)];
  if (short === undefined || short === null || long === undefined || long === null) return null;
  // Dividing by the 10 s and rounding to hundredths in one step: 1,200 − 400 = 800, times 10 is
  // 8,000, over 100 is 80.
  return Math.round((long - short) * 10) / 100;
}
