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

export interface PlacedMedium {
  path: ProjectPath;
  kind: Extract<MediaKind, 'video' | 'audio' | 'image'>;
  start: Seconds;
  duration: Seconds;
  track: number;
}

const fills = 'position: absolute; inset: 0; width: 100%; height: 100%; object-fit: contain';

const elements = {
  video: { tag: 'video', trackKind: 'video', more: { playsinline: '', style: fills }, closed: '</video>' },
  image: { tag: 'img', trackKind: 'image', more: { alt: '', style: fills }, closed: '' },
  audio: { tag: 'audio', trackKind: 'audio', more: {}, closed: '</audio>' },
};

/** Puts recordings, pictures and sounds into a film as clips of their own, in front of what is there. */
export function insertMedia(html: string, media: readonly PlacedMedium[], page: ProjectPath): string {
  const source = openSource(html);
  const root = source.page.querySelector(`[${names.compositionId}]`);
  if (!root?.sourceCodeLocation)
    throw new Refusal('This film’s page has no place for clips. Ask the agent to mend it.');
  const taken = new Set<string>();
  for (const { path, kind, start, duration, track } of media) {
    const { tag, trackKind, more, closed } = elements[kind];
    const label = path.replace(/^.*\//, '').replace(/\.[^.]+$/, '');
    const id = freeId(label, (other) => taken.has(other) || source.page.getElementById(other) !== null);
    taken.add(id);
    const attributes = {
      id,
      src: addressFrom(page, path),
      [names.start]: String(roundForSource(start)),
      [names.duration]: String(roundForSource(duration)),
      [names.trackIndex]: String(track),
      [names.trackKind]: trackKind,
      [names.label]: label,
      ...more,
    };
    const written = Object.entries(attributes).map(([name, value]) =>
      value === '' && name !== 'alt' ? ` ${name}` : ` ${name}="${escapeAttribute(value, '"')}"`,
    );
    lengthenFilm(source, start + duration);
    source.insertInside(root, `  <${tag}${written.join('')}>${closed}\n    `);
  }
  return assignEditIds(source.text());
}

function freeId(label: string, isTaken: (id: string) => boolean): string {
  // An id that begins with a digit cannot be written as a selector.
  const name = label
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '')
    .replace(/^(?=\d)|^$/, 'clip-');
  let id = name;
  for (let number = 2; isTaken(id); number += 1) id = `${name}-${number}`;
  return id;
}
