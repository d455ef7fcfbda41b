/**
 * Tables that say, for each kind of kit file, which endings are taken, the content type that goes
 * with each, what the service is told the file is, and the words for a file that is turned away.
 * uploadKitFile.ts looks a file up here by what `endingOf` gives, and an ending that the kind's
 * table lacks is refused before anything is sent.
 */
const images = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  avif: 'image/avif',
  svg: 'image/svg+xml',
};
const videos = { mp4: 'video/mp4', m4v: 'video/mp4', mov: 'video/quicktime', webm: 'video/webm' };

export interface UploadKind {
  /** What the service calls it. */
  upload: string;
  /** By ending. */
  types: Record<string, string>;
  /** Endings that the service calls otherwise. */
  uploads?: Record<string, string>;
  refused: string;
  /** In the dialog that asks for a file. */
  filter: string;
}

/**
 * `files` takes pictures and videos alike but says image in `upload`, so `uploads` maps each video
 * ending to video: a mov goes out as video, while a png is not in `uploads` and stays an image.
 * `satisfies` checks the entries yet keeps their literal keys, from which `KitFileKind` is made.
 */
export const uploadKinds = {
  image: {
    upload: 'image',
    types: images,
    refused: 'That isn’t a picture a brand kit takes. Choose a PNG, JPEG, WebP, GIF, AVIF or SVG file.',
    filter: 'Images',
  },
  video: {
    upload: 'video',
    types: videos,
    refused: 'That isn’t a video a brand kit takes. Choose an MP4, MOV or WebM file.',
    filter: 'Videos',
  },
  files: {
    upload: 'image',
    types: { ...images, ...videos },
    uploads: Object.fromEntries(Object.keys(videos).map((ending) => [ending, 'video'])),
    refused: 'Choose an image or a video.',
    filter: 'Images and videos',
  },
  audio: {
    upload: 'audio',
    types: {
      mp3: 'audio/mpeg',
      wav: 'audio/wav',
      m4a: 'audio/mp4',
      aac: 'audio/aac',
      ogg: 'audio/ogg',
      flac: 'audio/flac',
    },
    refused: 'That isn’t a sound a brand kit takes. Choose an MP3, WAV, M4A, AAC, OGG or FLAC file.',
    filter: 'Audio',
  },
  font: {
    upload: 'font',
    types: { woff2: 'font/woff2', woff: 'font/woff', ttf: 'font/ttf', otf: 'font/otf' },
    refused: "That isn't a font we can read. Choose a WOFF2, WOFF, TTF or OTF font file.",
    filter: 'Fonts',
  },
  context: {
    upload: 'context',
    types: {
      json: 'application/json',
      md: 'text/markdown',
      markdown: 'text/markdown',
      txt: 'text/plain',
      csv: 'text/csv',
      yaml: 'text/yaml',
      yml: 'text/yaml',
      pdf: 'application/pdf',
    },
    refused: 'Choose a JSON, Markdown, text, CSV, YAML or PDF file.',
    filter: 'Brand context',
  },
} satisfies Record<string, UploadKind>;

export type KitFileKind = keyof typeof uploadKinds;

/**
 * The Set drops endings that kinds share: asked for image and files, png comes back once, at its
 * first place.
 */
export const kitFileExtensions = (...kinds: KitFileKind[]): string[] => [
  ...new Set(kinds.flatMap((kind) => Object.keys(uploadKinds[kind].types))),
];

/** Lower case, without the dot. */
export const endingOf = (path: string): string => /\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';
