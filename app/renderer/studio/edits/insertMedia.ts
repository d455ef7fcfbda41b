/*
 * Turns media files into clips, as markup in a film's page and as the records the timeline shows
 * before that page is loaded. Both take tag and kind from the table `elements` and the name from
 * `mediumLabel`, so the two agree. For the page, each medium first lengthens the film where needed
 * and is then put at its place in the root composition; edit ids are given at the end, over the
 * whole text.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { lengthenFilm } from '@vantora/core/source/filmSize.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { addressFrom } from '../saves/filmFiles.ts';
import { insertInRow } from './insertInRow.ts';

export interface PlacedMedium {
  id: string;
  path: ProjectPath;
  kind: Extract<MediaKind, 'video' | 'audio' | 'image'>;
  start: Seconds;
  duration: Seconds;
  track: number;
  /** The audio group of its row. */
  group?: string;
  /** A video without sound. */
  silent?: boolean;
  /** Its name on the timeline, where it is not that of the file. */
  label?: string;
}

/**
 * Fills the whole frame without cropping; a medium of another shape keeps its proportions.
 */
const fills = 'position: absolute; inset: 0; width: 100%; height: 100%; object-fit: contain';

const elements = {
  video: { tag: 'video', trackKind: 'video', more: { playsinline: '', style: fills }, closed: '</video>' },
  image: { tag: 'img', trackKind: 'image', more: { alt: '', style: fills }, closed: '' },
  audio: { tag: 'audio', trackKind: 'audio', more: {}, closed: '</audio>' },
};

/** Puts recordings, pictures and sounds into a film as clips of their own. */
export function insertMedia(html: string, media: readonly PlacedMedium[], page: ProjectPath): string {
  const source = openSource(html);
  const root = source.page.querySelector(`[${names.compositionId}]`);
  // Clips are inserted at places in the source text, so a root without one is refused before
  // anything is changed.
  if (!root?.sourceCodeLocation)
    throw new Refusal('This film’s page has no place for clips. Ask the agent to mend it.');
  for (const { id, path, kind, label, start, duration, track, silent, group } of media) {
    const { tag, trackKind, more, closed } = elements[kind];
    const attributes = {
      id,
      class: 'clip',
      src: addressFrom(page, path),
      [names.start]: String(roundForSource(start)),
      [names.duration]: String(roundForSource(duration)),
      [names.trackIndex]: String(track),
      [names.trackKind]: trackKind,
      [names.label]: label ?? mediumLabel(path),
      ...(group !== undefined && { [names.audioGroup]: group }),
      // Each video says whether it is to be heard.
      ...(kind === 'video' && (silent ? { muted: '' } : { [names.hasAudio]: 'true' })),
      ...more,
    };
    // Empty values become bare attributes such as `muted`, except `alt`, which is written out as
    // `alt=""`.
    const written = Object.entries(attributes).map(([name, value]) =>
      value === '' && name !== 'alt' ? ` ${name}` : ` ${name}="${escapeAttribute(value, '"')}"`,
    );
    // Takes the clip's end: one that starts at 8 s and lasts 5 s asks for a film of 13 s.
    lengthenFilm(source, start + duration);
    const markup = `<${tag}${written.join('')}>${closed}`;
    // Sounds cover nothing, so their order in the page does not matter and they go last;
    // `insertInRow` looks only at what can be seen.
    if (kind === 'audio') source.insertInside(root, `  ${markup}\n    `);
    else insertInRow(source, root, markup, track);
  }
  // Once for all media, so that the new elements have their ids in the same text that is saved.
  return assignEditIds(source.text());
}

/**
 * Drops the folders and the last ending only: `media/intro.v2.mp4` becomes `intro.v2`.
 */
const mediumLabel = (path: ProjectPath) => path.replace(/^.*\//, '').replace(/\.[^.]+$/, '');

/** A medium as the timeline shows it, before any film has loaded it. */
export function clipOfMedium(medium: Omit<PlacedMedium, 'id'>, page: ProjectPath) {
  const { path, kind, label, start, duration, track, silent, group } = medium;
  const { tag, trackKind } = elements[kind];
  const place = { start, duration, track, authoredTrack: track, zIndex: 0 };
  // For an image this is `false`, which adds nothing when spread, so images carry no word about
  // sound. Others count as heard unless they are marked silent.
  const sound = kind !== 'image' && { hasAudio: !silent, ...(group !== undefined && { audioGroup: group }) };
  return { ...place, ...sound, label: label ?? mediumLabel(path), tag, kind: trackKind, sourceFile: page };
}
