/*
 * Puts a layer behind a video clip and returns the whole page with it. The clip is found and
 * checked first, then its looks, placing and timing are read from the parsed page, and one new tag
 * is written into the source before the clip. Styles and motion follow as passes over the finished
 * text, since they go from the clip's id to the new one.
 */
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, freshEditId } from '../../contract/names.ts';
import { rulesFor } from '../looksOfTag.ts';
import { openSource } from '../openSource.ts';
import { styleLike } from '../shareStyles.ts';
import { addressLike, fileShown, idOf, type PagePlace } from './derivedNames.ts';
import { leftBehind, looksOf, moveLike, nameAnchor, placed, tagOf } from './layLike.ts';
import { freeTrackBelow, shownTiming } from './shownTiming.ts';

export interface BackdropRequest {
  /** A clip whose background is gone. */
  target: PatchTarget;
  file: ProjectPath;
  kind: 'video' | 'image';
  label: string;
  /** How long the clip shows, where its page does not say. */
  seconds: Seconds;
}

/** A picture or video right under a clip, as large and as long as it, which moves with it. */
export function backdropMarkup(
  html: string,
  place: PagePlace,
  { file, kind, label, seconds, target }: BackdropRequest,
) {
  const source = openSource(html);
  const clip = source.find(target);
  // A video may name its file on itself or in a source child. The address found here is also the
  // pattern for how the new one is written.
  const written = clip?.getAttribute('src') ?? clip?.querySelector('source')?.getAttribute('src');
  if (clip?.tagName !== 'video' || !written)
    throw new Refusal("That clip isn't a video any more. Pick it again and retry.");
  const clipId = idOf(source, clip, fileShown(written, place) ?? file);
  const looks = looksOf(clip, rulesFor(source.page, clip));
  const { anchor, declarations } = placed(looks, clipId);
  if (anchor) nameAnchor(source, clip, anchor);
  const id = source.freeId(`${clipId}-background`);
  const vnaId = freshEditId();
  const timing = shownTiming(source.page, clip);
  // The start is copied as written, so a reference to another clip stays a reference; the resolved
  // number, or 0, steps in where the attribute is missing. In the style, object-fit follows the
  // clip's own declarations and so wins over theirs.
  const layer = {
    id,
    [ATTRIBUTE.editId]: vnaId,
    [ATTRIBUTE.label]: label,
    src: addressLike(written, file, place),
    ...(kind === 'image' ? { alt: '' } : { muted: '', playsinline: '' }),
    class: clip.getAttribute('class') ?? '',
    [ATTRIBUTE.start]: clip.getAttribute(ATTRIBUTE.start) ?? String(timing.start ?? 0),
    [ATTRIBUTE.duration]: clip.getAttribute(ATTRIBUTE.duration) ?? String(roundForSource(seconds)),
    [ATTRIBUTE.trackIndex]: String(freeTrackBelow(source.page, clip, timing)),
    style: [
      ...looks.own.filter(([name]) => !leftBehind.test(name)).map((one) => one.join(': ')),
      ...declarations,
      'object-fit: cover',
      ...looks.own.filter(([name]) => name === 'z-index').map((one) => one.join(': ')),
    ].join('; '),
  };
  const tag = kind === 'image' ? 'img' : 'video';
  // With equal z-index, what stands earlier in the page is painted underneath.
  source.insertBefore(clip, `<${tag}${tagOf(Object.entries(layer))}>${kind === 'image' ? '' : '</video>'}`);
  return { html: moveLike(styleLike(source.text(), clipId, id), clipId, id), vnaId, elementId: id };
}
