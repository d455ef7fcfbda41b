/*
 * Boils a batch of media down to report fields: counts, coarse buckets and short names instead of
 * paths or exact sizes and lengths. One function looks only at the endings of handed paths, the
 * other joins the added files with the facts read from them. Both use `common` to bring many
 * values down to one, and sizes, lengths and resolutions go through `bucketOf`.
 */
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { type FootageFacts, type PictureMark, pictureMarks } from './footageFacts.ts';

export interface AddedFile {
  path: string;
  kind: MediaKind;
  bytes: number;
  existing: boolean;
}

/** A value has the first name whose bound it lies below. */
const buckets = {
  size: [
    ['under_100mb', 1e8],
    ['100mb_1gb', 1e9],
    ['1_10gb', 1e10],
    ['10_50gb', 5e10],
    ['over_50gb', Infinity],
  ],
  length: [
    ['under_1m', 60],
    ['1_5m', 300],
    ['5_20m', 1200],
    ['20_60m', 3600],
    ['over_60m', Infinity],
  ],
  res: [
    ['sd', 1280],
    ['hd', 1920],
    ['fhd', 2560],
    ['qhd', 3840],
    ['uhd', 4097],
    ['over_uhd', Infinity],
  ],
} satisfies Record<string, [string, number][]>;

/**
 * Bounds are exclusive and have to stay in rising order, since the first match wins: 59.9 s is
 * `under_1m`, 60 s is `1_5m`, and a long edge of 1920 is `fhd`. The value must be finite, as
 * neither NaN nor Infinity lies below the last bound.
 */
export const bucketOf = (value: number, kind: keyof typeof buckets): string =>
  buckets[kind].find(([, bound]) => value < Number(bound))![0] as string;

/** What the person cannot bring in, and what is converted for them. */
const formats: Record<'unsupported' | 'converted', Record<string, string>> = {
  unsupported: { mxf: 'mxf', mts: 'mts', m2ts: 'mts', flv: 'flv', '3gp': '3gp', dv: 'dv', r3d: 'r3d', braw: 'braw' },
  converted: { mpg: 'mpeg', mpeg: 'mpeg', vob: 'vob', avi: 'avi', wmv: 'wmv' },
};

const markNames: Record<PictureMark, string> = {
  ...{ vfr: 'vfr', deep: 'deep_color', portrait: 'portrait', phone: 'phone', timecoded: 'timecoded' },
  ...{ noSound: 'no_sound', severalAudio: 'several_audio' },
};

/**
 * Nulls are left out before comparing: h264, null, h264 gives `h264`, while h264 and hevc give
 * `mixed`. Where nothing is known the answer is undefined.
 */
const common = (values: readonly (string | null)[]): string | undefined => {
  const known = new Set(values.filter((value) => value !== null));
  return known.size > 1 ? 'mixed' : [...known][0];
};

/**
 * For a.MTS, b.m2ts and c.avi this gives `unsupported_video` 2 with format `mts`, and
 * `converted_video` 1 with format `avi`. A group without a match adds no fields.
 */
export function handedFormats(handed: readonly string[]): ReportFields {
  const endings = handed.map((path) => path.slice(path.lastIndexOf('.') + 1).toLowerCase());
  return Object.fromEntries(
    Object.entries(formats).flatMap(([how, names]) => {
      // Only own keys count, so an ending such as `constructor` does not find something inherited.
      // Repeats stay in, because the length is the count.
      const found = endings.flatMap((ending) => (Object.hasOwn(names, ending) ? names[ending]! : []));
      return found.length > 0
        ? [
            [`${how}_video`, found.length],
            [`${how}_format`, common(found)],
          ]
        : [];
    }),
  );
}

/** Media that came in, in coarse figures. `refused`: files that could not be read. */
export function summarizeFootage(
  files: readonly AddedFile[],
  { facts, refused }: { facts: readonly FootageFacts[]; refused: number },
): ReportFields {
  const count = (kind: MediaKind) => files.filter((file) => file.kind === kind).length;
  const [videos, audios, images] = [count('video'), count('audio'), count('image')];
  const pictures = facts.flatMap(({ picture }) => picture ?? []);
  // Drops unknown lengths but keeps a length of 0.
  const lengths = facts.flatMap(({ seconds }) => seconds ?? []);
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
  // The guards on `size`, `total_length`, `longest` and `res` leave a field out when there is
  // nothing to measure. Without them an empty list would land in the lowest bucket, as its sum is
  // 0 and its maximum is -Infinity.
  return {
    ...{ files: files.length, videos, audios, images, others: files.length - videos - audios - images },
    ...{ reused: files.filter(({ existing }) => existing).length, read: facts.length, unreadable: refused },
    no_picture: facts.filter(({ isVideo, picture }) => isVideo && !picture).length,
    ...(files.length > 0 && { size: bucketOf(sum(files.map(({ bytes }) => bytes)), 'size') }),
    ...(lengths.length > 0 && {
      total_length: bucketOf(sum(lengths), 'length'),
      longest: bucketOf(Math.max(...lengths), 'length'),
    }),
    ...(pictures.length > 0 && { res: bucketOf(Math.max(...pictures.map(({ longEdge }) => longEdge)), 'res') }),
    ...Object.fromEntries(
      (['fps', 'codec', 'container', 'color'] as const).map((fact) => [fact, common(pictures.map((of) => of[fact]))]),
    ),
    audio: common(facts.map(({ audio }) => audio)),
    ...Object.fromEntries(
      pictureMarks.map((mark) => [markNames[mark], pictures.filter((picture) => picture[mark]).length]),
    ),
  };
}
