/*
 * Turns untyped wishes for the encoder into EncoderOptions for one format, or into a single error
 * sentence. Each check in a fixed list sees the whole request and answers with a string, which
 * refuses, or an object, whose fields are merged into the result. Checks of one value are built by
 * `rule`, checks across options by `refuse`. A name that no check reads is dropped without an
 * error.
 */
import { type EncoderOptions, PRORES_PROFILES } from './encoderOptions.ts';

type Asked = Readonly<Record<string, unknown>>;
/** The options that apply, or why there are none. */
type Group = (asked: Asked, format: string) => Record<string, unknown> | string;

export type CheckedRenderOptions = { ok: true; options: EncoderOptions } | { ok: false; error: string };

/**
 * Null counts as not given, while 0 and false count as given.
 */
const isGiven = (value: unknown) => value !== undefined && value !== null;
/**
 * Both ends are allowed: with `most` 63, 0 and 63 pass, while 64, 1.5 and the string "18" fail.
 */
const isWhole = (value: unknown, most: number) =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) <= most;
/** To the encoder an "m" is a thousandth, which would be no limit at all. */
const isBitrate = (value: unknown) => typeof value === 'string' && /^(?=.*[1-9])\d+(?:\.\d+)?[kKM]?$/.test(value);

const rule =
  (name: string, isFine: (value: unknown) => boolean, must: string): Group =>
  ({ [name]: value }) => {
    // An absent option adds no key at all, so `crf: null` leaves nothing in the result.
    if (!isGiven(value)) return {};
    return isFine(value) ? { [name]: value } : `${name} must be ${must}`;
  };
const oneOf = (name: string, values: readonly string[]) =>
  rule(name, (value) => values.includes(value as string), `one of ${values.join(', ')}`);
const bitrate = (name: string) => rule(name, isBitrate, 'a bitrate such as "8M"');
/**
 * A false from `why` becomes an empty object, which passes and merges nothing.
 */
const refuse =
  (why: (asked: Asked, format: string) => string | false): Group =>
  (asked, format) =>
    why(asked, format) || {};

const gifLoop = rule('gifLoop', (value) => isWhole(value, 65_535), 'an integer from 0 to 65535');

/** In the order in which they are checked. */
const groups: Group[] = [
  rule('crf', (value) => isWhole(value, 63), 'an integer from 0 to 63'),
  bitrate('videoBitrate'),
  refuse(({ crf, videoBitrate }) => isGiven(crf) && isGiven(videoBitrate) && 'crf and videoBitrate exclude each other'),
  rule('gpu', (value) => typeof value === 'boolean', 'true or false'),

  refuse(({ keyframeIntervalSeconds, maxBitrate, bufferSize }, format) => {
    // Stands before the value checks, so webm with a malformed maxBitrate hears about the format
    // first.
    if (format !== 'mp4' && [keyframeIntervalSeconds, maxBitrate, bufferSize].some(isGiven))
      return 'keyframeIntervalSeconds and maxBitrate apply to mp4 renders';
    return isGiven(bufferSize) && !isGiven(maxBitrate) && 'bufferSize requires maxBitrate';
  }),
  rule('keyframeIntervalSeconds', (value) => Number.isFinite(value) && Number(value) > 0, 'a number above 0'),
  bitrate('maxBitrate'),
  bitrate('bufferSize'),

  oneOf('proresProfile', PRORES_PROFILES),
  refuse(
    ({ proresProfile }, format) => isGiven(proresProfile) && format !== 'mov' && 'proresProfile applies to mov renders',
  ),

  oneOf('chromaSubsampling', ['420', '444']),
  refuse(({ chromaSubsampling, gpu, hdrMode }, format) => {
    if (chromaSubsampling !== '444') return false;
    // The format is judged before gpu, so gif with gpu hears that only mp4 will do.
    if (format !== 'mp4') return `chromaSubsampling "444" supports mp4 only (got ${format})`;
    if (gpu === true) return 'chromaSubsampling "444" requires the software encoder, not gpu';
    // hdrMode is validated further down, so here it may still hold an unknown value.
    return hdrMode === 'force-hdr' && 'chromaSubsampling "444" is SDR only, not force-hdr';
  }),

  (asked, format) => {
    // The value is checked for each format but kept for gif alone: mp4 with 3 drops it, mp4 with
    // 1.5 is refused.
    const checked = gifLoop(asked, format);
    return typeof checked === 'string' || format === 'gif' ? checked : {};
  },
  oneOf('videoFrameFormat', ['auto', 'jpg', 'png']),
  oneOf('hdrMode', ['auto', 'force-hdr', 'force-sdr']),
  refuse(({ hdrMode }, format) => hdrMode === 'force-hdr' && format !== 'mp4' && 'force-hdr applies to mp4 renders'),
];

/** Checks what a caller wants of the encoder against the format; the first refusal ends it. */
export function checkRenderOptions(asked: Asked, format: string): CheckedRenderOptions {
  const options: EncoderOptions = {};
  for (const check of groups) {
    const checked = check(asked, format);
    if (typeof checked === 'string') return { ok: false, error: checked };
    // The compiler does not compare these keys with EncoderOptions, so the names in the list must
    // match its fields.
    Object.assign(options, checked);
  }
  return { ok: true, options };
}
