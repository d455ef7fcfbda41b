import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
/** The clips of a page that play a recording. */
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { fileOfAddress, folderOf } from '../references/projectPaths.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { readSpeed, sourceTimeAt, type Rate } from '../lanes/rateLane.ts';
import { isMediaElement } from '../timing/mediaTiming.ts';
import { timedElementsOf } from '../timing/timedElements.ts';

export interface PlayingClip {
  element: HtmlElement;
  src: ProjectPath;
  /** Shared by the pieces that were cut from one clip. */
  family: string;
  /** On the page's own clock. */
  start: Seconds;
  duration: Seconds;
  /** Seconds of the recording. */
  from: Seconds;
  playsTo: Seconds;
  rate: number;
  /** The same, or how it changes while the clip plays. */
  speed: Rate;
}

/** A picture and its sound whose recordings lie closer together than this belong to each other. */
const partnerSeconds = 0.02;

/** Every video and sound of a page whose time can be told without playing it, in the page's order. */
export function mediaClipsOf(page: HtmlDocument, path: ProjectPath = FILM_PAGE): PlayingClip[] {
  return timedElementsOf(page).flatMap(({ element, start, duration, mediaStart: from, playbackRate: rate }) => {
    const [src] = recordingsOf(element, path);
    if (src === undefined || duration === null) return [];
    const speed = readSpeed(element.getAttribute(ATTRIBUTE.automation)) ?? rate;
    const playsTo = from + sourceTimeAt(speed, duration);
    return [{ element, src, family: familyOf(element), start, duration, from, rate, speed, playsTo }];
  });
}

/** The file that an element plays. Scenes name theirs from their own folder or from the project's, so it may be one of two. */
export function recordingsOf(element: HtmlElement, path: ProjectPath): ProjectPath[] {
  if (!isMediaElement(element)) return [];
  const address = element.getAttribute('src') ?? element.querySelector('source')?.getAttribute('src') ?? '';
  const files = [folderOf(path), ''].flatMap((folder) => fileOfAddress(address, { folder })?.path ?? []);
  return [...new Set(files)];
}

export const familyOf = (element: HtmlElement): string =>
  element.getAttribute(WORD_ATTRIBUTES.splitRoot) || element.id || 'clip';

/**
 * The clips that words belong to, among those that `takes` lets in: one family with the clips that are linked to it and
 * in step with it, or without a family all in which somebody speaks.
 */
export function playingClips(
  clips: readonly PlayingClip[],
  takes: (clip: PlayingClip) => boolean,
  family?: string,
): PlayingClip[] {
  const taken = clips.filter(takes);
  if (family === undefined) {
    const spoken = taken.filter(({ element }) => !element.hasAttribute(WORD_ATTRIBUTES.roomTone));
    return spoken.length ? spoken : taken;
  }
  const own = taken.filter((clip) => clip.family === family);
  const link = own[0]?.element.getAttribute(ATTRIBUTE.link);
  const isPartner = (clip: PlayingClip) =>
    Boolean(link) && clip.element.getAttribute(ATTRIBUTE.link) === link && own.some((one) => isInStep(one, clip));
  return taken.filter((clip) => clip.family === family || isPartner(clip));
}

function isInStep(one: PlayingClip, other: PlayingClip): boolean {
  const offsetOf = ({ from, start, rate }: PlayingClip) => from - start * rate;
  return Math.abs(one.rate - other.rate) < 1e-6 && Math.abs(offsetOf(one) - offsetOf(other)) <= partnerSeconds;
}
