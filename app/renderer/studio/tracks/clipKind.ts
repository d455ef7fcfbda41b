import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

type Kinded = Pick<TimelineElement, 'tag' | 'kind' | 'compositionSrc'>;

const byTrackKind: Record<string, ClipKind> = {
  audio: 'sound',
  captions: 'caption',
  graphics: 'composition',
  image: 'picture',
  text: 'text',
  video: 'video',
};
const byTag: Record<string, ClipKind> = { audio: 'sound', video: 'video', img: 'picture' };
const textTags = /^(?:h[1-6]|p|span|blockquote|li|strong|em)$/;

/** What a clip is to the eye. What the author has said of it goes first. */
export function kindOf({ tag, kind, compositionSrc }: Kinded): ClipKind {
  const known = byTag[tag] ?? byTrackKind[kind ?? ''];
  if (known) return known;
  return textTags.test(tag) && !compositionSrc ? 'text' : 'composition';
}

/** Captions and titles are known by their words. */
export function shownName(clip: Kinded & Pick<TimelineElement, 'label' | 'text'>): string {
  const kind = kindOf(clip);
  return (kind === 'caption' || kind === 'text' ? clip.text : undefined) ?? clip.label;
}

export const isSound = (clip: Kinded): boolean => kindOf(clip) === 'sound';

/** Whether the clip itself brings sound: a video may have given its own to a clip beside it. */
export const isHeard = ({ tag, hasAudio }: Pick<TimelineElement, 'tag' | 'hasAudio'>): boolean =>
  tag === 'audio' || (tag === 'video' && hasAudio === true);
