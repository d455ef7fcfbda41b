/*
 * Turns the timed elements of the stage into the rows of a timeline. Each window is cut to the
 * film's length, described from its attributes, text, media and audio group, given a transition
 * label where one is built, and dropped if no length is left. Only then are the keys made
 * distinct, one row after the other. The fact readers return partial rows that are spread into
 * one, and a final pass takes out what is undefined.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { speedRampOf } from '../lanes/speedRamps.ts';
import { HOST_COMPOSITION_ID_ATTR, ORIGINAL_COMPOSITION_ID_ATTR } from '../marks.ts';
import { sourceFacts, sourceSeconds } from '../runtime/mediaLoading.ts';
import { groupOf } from '../runtime/mediaClips.ts';
import { withoutCopy } from '../runtime/previewCopies.ts';
import type { Runtime } from '../runtime/runtime.ts';
import { readClipTiming } from '../timing/clipTiming.ts';
import { isMediaElement, mediaStartAttribute, readElementPlaybackRate, readMediaStart } from '../timing/mediaTiming.ts';
import { isHost } from '../timing/startTimeResolver.ts';
import { builtTransitions } from '../transitions/builtTransitions.ts';
import { plainTextOf } from './gatherText.ts';
import { authoredId, createTargetFinder, type SourceTarget } from './sources.ts';
import { zIndexOf } from './zIndex.ts';

const LONGEST_TEXT = 200;

/** The rows of the timeline: every element that has a time of its own. */
export function listClips(runtime: Runtime): TimelineElement[] {
  const film = runtime.duration();
  const targetOf = createTargetFinder();
  const transitionTo = builtTransitions(
    Object.values(runtime.registry()).flatMap((timeline) => Object.keys(timeline?.labels ?? {})),
  );
  return (
    runtime.stage
      .windows()
      // A breath of quiet over a join is no clip of anybody's: it would only open an empty row.
      .filter(({ element }) => !element.hasAttribute(WORD_ATTRIBUTES.roomTone))
      .map(({ element, start, end }) => {
        // Only what lies within the film counts: a clip from 4 to 12 in a film of 10 seconds gets
        // 6, and one that starts at 11 gets 0 and is filtered out below. If the film's length is
        // 0, the clip's own end holds instead, and an endless clip then fails the finite check.
        const seconds = Math.max(0, Math.min(end, film || end) - start);
        const clip = describeClip(runtime, element, targetOf(element), start, seconds);
        // Works on the finished description, and a label found here replaces one that was read
        // from the element's attribute.
        const transitionLabel = transitionTo(clip);
        return transitionLabel ? { ...clip, transitionLabel } : clip;
      })
      .filter((clip) => clip.duration > 0 && Number.isFinite(clip.duration))
      .map(createOwnKeys())
  );
}

/** A page may give several things one id. */
function createOwnKeys() {
  const taken = new Set<string>();
  return (clip: TimelineElement): TimelineElement => {
    // The first clip keeps its key. A second `a.html#title` becomes `a.html#title v7` if its vnaId
    // is v7, or `a.html#title 3` if it has none and three keys are taken. So the result depends on
    // the order of the rows.
    const key = taken.has(clip.key) ? `${clip.key} ${clip.vnaId ?? taken.size}` : clip.key;
    taken.add(key);
    return key === clip.key ? clip : { ...clip, key };
  };
}

/** Without what scripts in it read. */
function wordsIn(element: Element): string {
  if (!element.querySelector('script, style')) return element.textContent;
  const texts = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let words = '';
  // Raw characters are counted, before white space is collapsed, so twice the limit leaves some
  // slack for the cut to 200 later. The last node is added whole, so more than 400 can come back.
  while (texts.nextNode() && words.length < 2 * LONGEST_TEXT)
    if (!texts.currentNode.parentElement?.matches('script, style')) words += texts.currentNode.nodeValue;
  return words;
}

/** A box around a recording that has no time of its own is that recording to the eye. */
const framesFootage = (element: Element): boolean =>
  !isHost(element) &&
  element.querySelector(`video:not([${names.start}])`) !== null &&
  !element.querySelector(`[${names.start}]`) &&
  wordsIn(element).trim() === '';

function describeClip(
  runtime: Runtime,
  element: Element,
  { selector, selectorIndex, sourceFile, vnaId }: SourceTarget,
  start: number,
  duration: number,
): TimelineElement {
  // An empty attribute counts as absent, so the `??` chains below go on to their next choice.
  const text = (name: string) => element.getAttribute(name) || undefined;
  const domId = authoredId(element) || undefined;
  // The search starts at the parent, because closest also tests the element itself and would make
  // a nested composition its own parent.
  const composition = element.parentElement?.closest(`[${names.compositionId}]`);
  // The same file may be mounted several times; each copy has its own clips.
  const isCopy = composition?.hasAttribute(ORIGINAL_COMPOSITION_ID_ATTR);
  const copy = isCopy ? `@${composition!.getAttribute(names.compositionId)}` : '';
  // For example `scene.html#title`, `scene.html#.card[2]` where there is no id at all, or
  // `scene.html#title@scene-2` inside a copy mounted as scene-2. Without that suffix the clips of
  // two copies would share a key.
  const key = `${sourceFile}#${domId ?? vnaId ?? `${selector}[${selectorIndex}]`}${copy}`;
  const track = readClipTiming(element).trackIndex;
  const plainText = isMediaElement(element) ? null : plainTextOf(element);
  // A label falls back from written names to ids and at last to the tag. A written kind wins over
  // what the content suggests; a media element without one gets no kind, since framesFootage looks
  // only at what lies inside an element.
  return withoutGaps({
    key,
    id: domId || vnaId ? `${domId ?? vnaId}${copy}` : key,
    label:
      text('data-timeline-label') ??
      text(names.label) ??
      domId ??
      text(HOST_COMPOSITION_ID_ATTR) ??
      text(names.compositionId) ??
      element.localName,
    tag: element.localName,
    kind:
      text(names.trackKind)?.trim().toLowerCase() ??
      (plainText !== null ? 'text' : framesFootage(element) ? 'video' : undefined),
    text: isMediaElement(element)
      ? undefined
      : (plainText ?? wordsIn(element)).replaceAll(/\s+/g, ' ').trim().slice(0, LONGEST_TEXT) || undefined,
    start,
    duration,
    parentCompositionId:
      composition?.getAttribute(ORIGINAL_COMPOSITION_ID_ATTR) ??
      composition?.getAttribute(names.compositionId) ??
      undefined,
    parentCompositionStart: runtime.stage.resolver().resolveHostStartForElement(element),
    track,
    authoredTrack: track,
    zIndex: zIndexOf(element),
    domId,
    vnaId,
    selector,
    selectorIndex,
    sourceFile,
    compositionSrc: text(names.compositionSrc) ?? text(names.compositionFile),
    linkId: text(names.link),
    syncOrigin: text(names.syncOrigin),
    transition: text(names.transition),
    transitionSeconds: parseNumeric(text(names.transitionSeconds)) ?? undefined,
    captionStyle: text(CAPTION_ATTRIBUTES.style),
    transitionLabel: text('data-transition-label'),
    timelineRole: text(names.role),
    hidden: element.hasAttribute(names.hidden) || undefined,
    timelineLocked: element.hasAttribute(names.locked) || undefined,
    fxChain: text(names.effects),
    carve: text(names.carve),
    automation: text(names.automation),
    beats: text(names.beats),
    speedRamp: speedRampOf(text(names.automation)),
    colorGrading: text(names.colorGrading),
    ...(element instanceof HTMLMediaElement
      ? mediaFacts(element)
      : { src: (element as HTMLImageElement).src || undefined }),
    ...(isHost(element) && element.hasAttribute(names.playbackStart) && playedFacts(element)),
    ...groupFacts(element),
  });
}

function playedFacts(element: Element): Partial<TimelineElement> {
  return {
    playbackStart: readMediaStart(element),
    playbackStartAttr: mediaStartAttribute(element) === names.playbackStart ? 'playback-start' : 'media-start',
  };
}

function mediaFacts(element: HTMLMediaElement): Partial<TimelineElement> {
  const number = (name: string) => parseNumeric(element.getAttribute(name)) ?? undefined;
  const written = element.getAttribute(names.hasAudio);
  // Sound is settled in this order: an audio element has it; a written attribute says yes only
  // with exactly `true`; a video muted in its markup or with a sync origin has none; otherwise the
  // source's facts decide, and while they are unknown the field is left out.
  return {
    src: withoutCopy(element.src || element.currentSrc) || undefined,
    sourceDuration: sourceSeconds(element),
    ...playedFacts(element),
    playbackRate: readElementPlaybackRate(element),
    hasAudio:
      element instanceof HTMLAudioElement ||
      (written === null
        ? element.defaultMuted || element.hasAttribute(names.syncOrigin)
          ? false
          : sourceFacts(element)?.hasAudio
        : written === 'true'),
    volume: number(names.volume),
    fadeIn: number(names.fadeIn),
    fadeOut: number(names.fadeOut),
  };
}

function groupFacts(element: Element): Partial<TimelineElement> {
  // Where no group is found, the element's own audioGroup is still reported, and the fields read
  // from the group drop out.
  const group = groupOf(element);
  const text = (name: string) => group?.getAttribute(name) || undefined;
  return {
    audioGroup: element.getAttribute(names.audioGroup) || undefined,
    audioGroupLabel: text(names.label),
    audioGroupVolume: parseNumeric(text(names.volume)) ?? undefined,
    audioGroupHidden: group?.hasAttribute(names.hidden) || undefined,
    audioGroupFxChain: text(names.effects),
    audioGroupAutomation: text(names.automation),
    audioGroupCarve: text(names.carve),
  };
}

/** Absent means absent: no field holds undefined. */
function withoutGaps(clip: { [Field in keyof TimelineElement]: TimelineElement[Field] | undefined }): TimelineElement {
  // Only undefined is dropped. Zero, false and null stay, so `hasAudio: false` remains distinct
  // from not knowing.
  return Object.fromEntries(
    Object.entries(clip).filter(([, value]) => value !== undefined),
  ) as unknown as TimelineElement;
}
