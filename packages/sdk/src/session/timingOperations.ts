/*
 * Carries out two edits of clip timing on a session's page. Setting times first works out a change
 * for each target and, where a target moves or changes length, for the partners linked to it; only
 * then is anything written, so a partner that cannot follow refuses the edit while the page is
 * still as it was. Syncing looks for the clip's partner among the page's videos and audios, then
 * either moves the clip or shifts where its media starts.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { findLinkedPartner, proposeSync } from '@vantora/core/timing/clipSync.ts';
import { writeClipTiming, type ClipTimingChange } from '@vantora/core/timing/clipTiming.ts';
import { mediaStartAttribute, readElementPlaybackRate, readMediaStart } from '@vantora/core/timing/mediaTiming.ts';
import { createRuntimeStartTimeResolver } from '@vantora/core/timing/startTimeResolver.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { linkPartners, type SessionPage } from './elements.ts';
import { targetsOf, type Handlers, type Targeted } from './operationKinds.ts';

/** Seconds on the clock of the element's composition. */
export interface TimingUpdate {
  start?: number | string;
  duration?: number | null;
  end?: number;
  trackIndex?: number | null;
}

export interface TimingOperations {
  /** `linked` false leaves behind what is linked to the target. */
  setTiming: Targeted<TimingUpdate & { linked?: boolean }>;
  /** Brings a clip in sync with the picture or sound that it was recorded with. */
  syncElement: { target: string; mode: 'move' | 'slip' };
}

export const timingOperations: Handlers<TimingOperations> = {
  setTiming(page, { target, linked = true, ...update }) {
    const timesOf = readTimes(page);
    const targets = targetsOf(page, target);
    const changes = new Map<HtmlElement, ClipTimingChange>();
    for (const element of targets) {
      const was = timesOf(element);
      const start = typeof update.start === 'number' ? update.start : was.start;
      // An end wins over a duration and is turned into one: start 2 and end 5 make a duration of
      // 3. Without an end, null is passed on and undefined leaves the duration alone.
      const duration = update.end === undefined ? update.duration : roundForSource(update.end - start);
      changes.set(element, {
        ...(update.start !== undefined && { start: update.start }),
        ...(duration !== undefined && { duration }),
        ...(update.trackIndex !== undefined && { trackIndex: update.trackIndex }),
      });
      const end = start + (duration ?? was.duration);
      const isMoved = update.start !== undefined || duration !== undefined;
      for (const { id } of linked && isMoved ? linkPartners(page, page.nameOf(element) ?? '') : []) {
        const partner = page.named.get(id)!;
        // A partner that is a target too gets its change from its own turn in the loop; the map
        // holds one change per element, so following would overwrite it or be overwritten.
        if (!targets.includes(partner)) changes.set(partner, follow(timesOf(partner), was, { start, end }));
      }
    }
    for (const [element, change] of changes) {
      if (Object.keys(change).length > 0) writeClipTiming(page.writable(element), change);
    }
  },

  syncElement(page, { target: id, mode }) {
    const element = page.lookUp(id);
    if (!element) return;
    const timesOf = readTimes(page);
    const clip = timesOf(element);
    const partner = findLinkedPartner(clip, page.page.querySelectorAll('video, audio').map(timesOf));
    if (!partner) throw new Refusal(`${id} has no source partner (data-sync-origin)`);
    const plan = proposeSync(clip, partner);
    if (!plan) throw new Refusal(`${id} and its partner play at different rates; no single sync exists`);
    if (mode === 'move') {
      if (plan.moveStart === null) throw new Refusal(`moving ${id} into sync would put it before 0`);
      writeClipTiming(page.writable(element), { start: plan.moveStart });
      return;
    }
    if (plan.slipMediaStart === null) throw new Refusal(`slipping ${id} into sync would start before its file`);
    page.setAttribute(element, mediaStartAttribute(element), String(plan.slipMediaStart));
  },
};

type Times = ReturnType<ReturnType<typeof readTimes>>;

function readTimes({ page }: SessionPage) {
  const resolver = createRuntimeStartTimeResolver({ documentRef: page });
  // Resolved starts count the host's start in. Taking it off gives the composition's own clock: a
  // clip at 12 in a host that starts at 10 is at 2.
  return (element: HtmlElement) => ({
    tag: element.localName,
    start: resolver.resolveStartForElement(element) - resolver.resolveHostStartForElement(element),
    duration: resolver.resolveDurationForElement(element) ?? 0,
    playbackStart: readMediaStart(element),
    playbackRate: readElementPlaybackRate(element),
    syncOrigin: element.getAttribute(names.syncOrigin) ?? '',
  });
}

/** A partner keeps its distance from the start; where both ended together, they still do. */
function follow(partner: Times, was: Times, now: { start: number; end: number }): ClipTimingChange {
  // A partner at 1 whose clip moves from 3 to 1 would land at -1, so it stops at 0.
  const start = roundForSource(Math.max(0, partner.start + now.start - was.start));
  // Two milliseconds of slack, so that rounded times still count as the same end.
  const endedTogether = Math.abs(partner.start + partner.duration - was.start - was.duration) < 2e-3;
  // With a clip from 2 to 6 and a partner from 3 to 6, moving the clip to 4 to 10 puts the partner
  // at 5 with a duration of 5.
  const duration = endedTogether ? roundForSource(now.end - start) : partner.duration;
  if (endedTogether && duration <= 0)
    throw new Refusal(`Linked ${partner.tag} would start after the new end. Unlink or trim the ${partner.tag} first.`);
  // Only what differs is returned, so a partner that need not change gives an empty change and is
  // not written.
  return { ...(start !== partner.start && { start }), ...(duration !== partner.duration && { duration }) };
}
