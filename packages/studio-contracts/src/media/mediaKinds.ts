import type { MediaKind } from './mediaRecord.ts';

const extensions: Record<Exclude<MediaKind, 'other'>, string> = {
  video: 'mp4 m4v mov webm mkv avi wmv mpg mpeg vob mts m2ts ts 3gp ogv',
  audio: 'mp3 wav m4a aac flac ogg oga opus aif aiff caf wma amr ac3',
  image: 'jpg jpeg png gif webp avif svg bmp tif tiff heic heif ico',
  font: 'ttf otf woff woff2 ttc',
};

const kindByExtension = new Map(
  Object.entries(extensions).flatMap(([kind, all]) =>
    all.split(' ').map((extension): [string, MediaKind] => [extension, kind as MediaKind]),
  ),
);

export function kindOf(path: string): MediaKind {
  const name = path.slice(path.lastIndexOf('/') + 1);
  return kindByExtension.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ?? 'other';
}

/** Without the dot. */
export function extensionsOf(...kinds: Exclude<MediaKind, 'other'>[]): string[] {
  return kinds.flatMap((kind) => extensions[kind].split(' '));
}

export function isMedia(path: string): boolean {
  return kindOf(path) !== 'other';
}

const ownFolders = new Set(['node_modules', 'renders', 'analysis', 'proxies', 'joins', 'podcast']);

/** Keeps the app's and other programs' own files out of the media list. `path` is relative to the project. */
export function hiddenFromMedia(path: string): boolean {
  const parts = path.split('/');
  return parts.some((part) => part.startsWith('.')) || ownFolders.has(parts[0] ?? '');
}

/** The sounds that an episode plays: copies of a recorder's files. Nobody adds them to a film, but they have words. */
export const isEpisodeSound = (path: string): boolean =>
  /^podcast\/(media|cleaned)\//.test(path) && kindOf(path) === 'audio';

/** A finished film, which the system's own player may open. */
export const isRender = (path: string): boolean =>
  path.startsWith('renders/') && (kindOf(path) === 'video' || /\.gif$/i.test(path));
