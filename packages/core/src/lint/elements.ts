/** What the rules ask of an element again and again. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import {
  AUDIO_GROUP_TAG,
  COLOR_GROUP_TAG,
  COMPOSITION_ATTRIBUTES as ATTRIBUTE,
  TRACK_KINDS,
  type TrackKind,
} from '../contract/names.ts';
import { libraryFileOf } from '../compile/libraryAddress.ts';
import { isMediaElement } from '../timing/mediaTiming.ts';

/** Its sound can be heard: of a video, unless it says that it has none. */
export function isAudible(element: HtmlElement): boolean {
  if (element.tagName === 'audio') return true;
  const isSilent = element.hasAttribute('muted') || element.getAttribute(ATTRIBUTE.hasAudio) === 'false';
  return element.tagName === 'video' && !isSilent;
}

/** Another composition is played in it. */
export function isHost(element: HtmlElement): boolean {
  return (
    element.hasAttribute(ATTRIBUTE.compositionSrc) ||
    element.hasAttribute(ATTRIBUTE.compositionFile) ||
    element.hasAttribute(ATTRIBUTE.compositionId)
  );
}

const NEVER_SEEN = new Set(
  ['script', 'style', 'link', 'meta', 'title', 'template', 'base', 'head', 'html', AUDIO_GROUP_TAG, COLOR_GROUP_TAG], //
);

/** The timeline draws it as a clip. */
export function isClip(element: HtmlElement): boolean {
  return element.hasAttribute(ATTRIBUTE.start) && !NEVER_SEEN.has(element.tagName);
}

export interface FoundTrackKind {
  kind: TrackKind;
  source: 'attribute' | 'tag' | 'legacy-captions' | 'sub-composition';
}

export function trackKindOf(element: HtmlElement): FoundTrackKind {
  const written = element.getAttribute(ATTRIBUTE.trackKind)?.trim().toLowerCase();
  const kind = TRACK_KINDS.find((name) => name === written);
  if (kind) return { kind, source: 'attribute' };
  if (isMediaElement(element)) return { kind: element.tagName === 'video' ? 'video' : 'audio', source: 'tag' };
  if (!isHost(element)) return { kind: 'graphics', source: 'tag' };
  const isCaptions =
    element.getAttribute(ATTRIBUTE.compositionId) === 'captions' ||
    classesOf(element).some((name) => /^caption[-_]/.test(name));
  return isCaptions ? { kind: 'captions', source: 'legacy-captions' } : { kind: 'graphics', source: 'sub-composition' };
}

export function classesOf(element: HtmlElement): string[] {
  return (element.getAttribute('class') ?? '').split(/\s+/).filter((name) => name !== '');
}

/** What a script element loads is a library, and no work of the page's author. */
export function isLibraryAddress(source: string): boolean {
  return /\.min\.m?js(?:[?#]|$)/i.test(source) || isTimelineLibrary(source);
}

export function isTimelineLibrary(source: string): boolean {
  return libraryFileOf(source) !== null || /(?:^|\/)gsap[^/]*\.m?js(?:[?#]|$)/i.test(source);
}
