/** What the service charges, in API credits. */

export const defaultImageModel = 'zentrik-image-1';

/** For one picture, by shape where that matters, and for each picture that it follows. */
export const imagePrices: Record<string, { picture: number | Readonly<Record<string, number>>; reference: number }> = {
  'zentrik-image-1': { picture: 0.03, reference: 0 },
  'gpt-image-2': { picture: { '16:9': 0.06, '9:16': 0.06, '1:1': 0.04 }, reference: 0.004 },
};

/** Models that the service no longer has, and what to take instead. */
export const retiredImageModels: ReadonlyMap<unknown, string> = new Map([
  ['gpt-image-1', 'Zentrik no longer has gpt-image-1. Use gpt-image-2 instead.'],
  ['gpt-image-1-mini', 'Zentrik no longer has gpt-image-1-mini. Use zentrik-image-1 instead.'],
]);

/** For each second of the clip. */
type Rates = Readonly<Record<string, number>>;

export const tesselPrices = {
  usual: { '768p': 0.08, '1080p': 0.1, '2k': 0.2 } as Rates,
  references: { '768p': 0.1, '1080p': 0.12, '2k': 0.24 } as Rates,
  /** A take over 15 s, on all its seconds. */
  longTake: { '768p': 0.09, '1080p': 0.11, '2k': 0.22 } as Rates,
  /** For each reference after the first two. */
  moreReferences: 0.02,
  /** A reference video is read, and billed as so many seconds more. */
  guideSeconds: 5,
};

export const h3Prices = {
  rates: { '768p': 0.08, '1080p': 0.14 } as Rates,
  tokensPerFrame: { '768p': 1008, '1080p': 2040 } as Rates,
  tokensPerPicture: 2560,
  tokensPerSound: 15 * 80,
  freeTokens: 4096,
  per1000Tokens: 0.02,
};

export const seedancePrices = {
  framesPerSecond: 24,
  sizes: { '480p': [864, 480], '720p': [1280, 720], '1080p': [1920, 1080] } as Readonly<
    Record<string, readonly [number, number]>
  >,
  squares: { '480p': 640, '720p': 960, '1080p': 1440 } as Rates,
  /** For a million tokens; with reference videos it is less. */
  perMillion: { usual: { large: 11.7, small: 10.7 }, following: { large: 7, small: 6.4 } },
};

export const musicPerTrack = 0.15;

export const voicePerCharacter = 15 / 1_000_000;

/** For each second of a clip whose background is taken off. */
export const backgroundPerSecond = 0.02;

/** For each second that a presenter speaks, by engine. */
export const presenterPerSecond = {
  orrery_4: 0.02,
  orrery_5: 0.03,
  'zentrik-orrery-6-swift': 0.04,
  'zentrik-orrery-6': 0.06,
};

/** To make an avatar of a photo or a recording. */
export const avatarCost = 1;
