/** How clips lie in time, on tracks and in each other. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { parseNumeric, parseStartExpression } from '../../contract/startExpression.ts';
import { readClipTiming } from '../../timing/clipTiming.ts';
import { MEDIA_DURATION_CLAMP_EPSILON_SECONDS } from '../../timing/mediaTiming.ts';
import { createRuntimeStartTimeResolver } from '../../timing/startTimeResolver.ts';
import { positive, resolveAuthoredTimingWindow } from '../../timing/timingWindow.ts';
import { keepFor } from '../codeBlocks.ts';
import type { LintContext } from '../context.ts';
import { isClip, isHost, trackKindOf } from '../elements.ts';
import type { Found, Rule } from '../rule.ts';
import { labelOf, seconds, tagWithId } from '../words.ts';

/** These last as long as their file, or as what is drawn in them. */
const OWN_LENGTH = new Set(['video', 'audio', 'img', 'canvas']);

/**
 * The rules share two helpers. Those that look at single clips walk clipsOf, and the last two also
 * turn each clip into seconds with windowOf. The two about deprecated attributes go over the
 * context's elements directly, so clip or not makes no difference to them.
 */
export const timingRules: Rule<LintContext>[] = [
  {
    code: 'deprecated_data_layer',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        if (!element.hasAttribute(ATTRIBUTE.legacyTrack)) continue;
        yield {
          element,
          message: `${tagWithId(element)} uses data-layer instead of data-track-index.`,
          fixHint:
            'Replace data-layer with data-track-index, which is the canonical name Studio and the linter read. Neither name is ' +
            'read by the render.',
        };
      }
    },
  },
  {
    code: 'deprecated_data_end',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        if (!element.hasAttribute(ATTRIBUTE.derivedEnd)) continue;
        const codes = readClipTiming(element).diagnostics.map(({ code }) => code);
        // The diagnostics decide, not the mere presence of data-end: without 'deprecated-end' the
        // element passes. 'conflicting-end' only chooses which message is given.
        if (!codes.includes('deprecated-end')) continue;
        const message = codes.includes('conflicting-end')
          ? `${tagWithId(element)} has data-end that disagrees with data-duration. Remove the stale data-end; the compiler regenerates it from data-duration.`
          : `${tagWithId(element)} uses data-end without data-duration. Use data-duration in source HTML.`;
        const fixHint =
          'Replace data-end with data-duration. The compiler generates data-end from data-duration automatically.';
        yield { element, message, fixHint };
      }
    },
  },
  {
    code: 'nested_structure_needs_subcomposition',
    severity: 'info',
    *check(context) {
      const clips = clipsOf(context);
      const holders = new Map<HtmlElement, HtmlElement>();
      // The first clip found in each holder is kept and later ones are ignored, so a holder with
      // three nested clips gives one finding that names the first. With A around B around C there
      // are two findings: A names B, and B names C.
      for (const { element, parent } of clips) if (parent && !holders.has(parent)) holders.set(parent, element);
      for (const [holder, inner] of holders) {
        const label = labelOf(holder);
        yield {
          ...plain(context, holder),
          message:
            `${label} is a timeline element that contains nested ${labelOf(inner)}. The timeline shows one row per top-level ` +
            'element, and the root composition is built only from sub-compositions.',
          fixHint: `Move ${label} and its contents into a sub-composition file and mount it with data-composition-src.`,
        };
      }
    },
  },
  {
    code: 'timeline_element_missing_timing',
    severity: 'warning',
    *check(context) {
      for (const { element } of clipsOf(context)) {
        // A data-end counts as timing here, although deprecated_data_end may still report it;
        // otherwise one element could get two findings for the same cause.
        const isTimed = element.hasAttribute(ATTRIBUTE.duration) || element.hasAttribute(ATTRIBUTE.derivedEnd);
        if (isTimed || isHost(element) || OWN_LENGTH.has(element.tagName)) continue;
        const label = labelOf(element);
        yield {
          ...plain(context, element),
          message: `${label} is a timeline element without data-duration, so the timeline cannot draw where it ends.`,
          fixHint: `Add data-duration (in seconds) to ${label}.`,
        };
      }
    },
  },
  {
    code: 'caption_track_kind_missing',
    severity: 'warning',
    *check(context) {
      for (const { element } of clipsOf(context)) {
        if (trackKindOf(element).source !== 'legacy-captions') continue;
        const label = labelOf(element);
        yield {
          ...plain(context, element),
          message: `${label} looks like captions but is not marked as such, so the timeline cannot group it on the caption track.`,
          fixHint: `Add data-track-kind="captions" to ${label}.`,
        };
      }
    },
  },
  {
    code: 'multiple_caption_tracks',
    severity: 'warning',
    *check(context) {
      const captions = clipsOf(context).filter(({ element }) => trackKindOf(element).kind === 'captions');
      const tracks = captions.map(({ element }) => {
        // The older data-track is read only where data-track-index is absent.
        return element.getAttribute(ATTRIBUTE.trackIndex) ?? element.getAttribute('data-track');
      });
      // Captions with neither attribute give null and are left out, so tracks "1", "1", null and
      // "2" count as 2. The finding names no element, because it concerns them all together.
      const count = new Set(tracks.filter((track) => track !== null)).size;
      if (count < 2) return;
      yield {
        message: `Captions are spread across ${count} timeline tracks. Keep all captions on one track.`,
        fixHint: 'Give every caption element the same data-track-index.',
      };
    },
  },
  {
    code: 'nested_clip_never_visible',
    severity: 'warning',
    *check(context) {
      for (const { element, parent } of clipsOf(context)) {
        const clip = windowOf(context, element);
        const around = parent && windowOf(context, parent);
        // Both windows are in composition time, so they are compared as they are, without adding
        // the holder's start. Touching is not overlapping: a clip from 0 to 2 in a holder from 2
        // to 5 is reported, one from 1 to 3 is not. Clips without a holder, or with a window that
        // cannot be told, are passed over.
        if (!clip || !around || (clip.end > around.start && clip.start < around.end)) continue;
        const [label, holder] = [labelOf(element), labelOf(parent)];
        const shown = `${seconds(around.start)}s to ${seconds(around.end)}s`;
        yield {
          element,
          message:
            `${label} plays from ${seconds(clip.start)}s to ${seconds(clip.end)}s, but it sits inside ${holder}, which only ` +
            `shows from ${shown}, so it never appears. A nested data-start counts from the composition's start, not from ${holder}.`,
          fixHint: `Give ${label} a data-start between ${shown} in composition time, or move it out of ${holder}.`,
        };
      }
    },
  },
  {
    code: 'clip_ends_past_root_duration',
    severity: 'warning',
    *check(context) {
      const { root, rootCompositionId } = context;
      // The assertion on root relies on a composition id being known only where there is a root.
      // Without a usable duration on the root there is nothing to measure against, and the rule
      // ends.
      const film = rootCompositionId === null ? null : positive(parseNumeric(root!.getAttribute(ATTRIBUTE.duration)));
      if (film === null) return;
      for (const { element } of clipsOf(context)) {
        const clip = windowOf(context, element);
        // The epsilon lets an end that overshoots by a tiny amount pass; an end exactly at the
        // limit passes too.
        if (!clip || clip.end <= film + MEDIA_DURATION_CLAMP_EPSILON_SECONDS) continue;
        const label = labelOf(element);
        yield {
          element,
          message:
            `${label} runs from ${seconds(clip.start)}s to ${seconds(clip.end)}s, past the root composition's data-duration of ` +
            `${seconds(film)}s, so it is cut off in previews, posters and renders.`,
          fixHint: `Extend the root data-duration to ${seconds(clip.end)}, or make ${label} end at or before ${seconds(film)}s.`,
        };
      }
    },
  },
];

/**
 * The parent is the nearest enclosing clip, not the parent element: wrappers that are no clips are
 * skipped. It is null for a clip that stands in no other.
 */
interface Clip {
  element: HtmlElement;
  /** The clip that it stands in. */
  parent: HtmlElement | null;
}

/** In source order. What stands in another composition is timed by that one. */
const clipsOf = keepFor(({ root }: LintContext): Clip[] => {
  const clips: Clip[] = [];
  // Goes depth first and hands down the nearest clip. In clip A, a plain div, then clip B, the div
  // passes A on, so B gets A as its parent.
  const walk = (around: HtmlElement, parent: HtmlElement | null) => {
    for (const element of around.children) {
      if (element.tagName === 'template') continue;
      const clip = isClip(element);
      if (clip) clips.push({ element, parent });
      // A host is listed itself, but its contents are not entered. Going in would measure them
      // against this composition's time.
      if (!isHost(element)) walk(element, clip ? element : parent);
    }
  };
  // The walk starts at the root's children, so the root is never one of its own clips; without a
  // root the list is empty.
  if (root) walk(root, null);
  return clips;
});

const timesOf = keepFor(({ document }: LintContext) => createRuntimeStartTimeResolver({ documentRef: document }));

/**
 * Gives start and end in seconds, or null where no window can be told or it has no end. Callers
 * must skip null, and can then compare both bounds as plain numbers.
 */
function windowOf(context: LintContext, element: HtmlElement): { start: number; end: number } | null {
  const text = (name: string) => element.getAttribute(name);
  // A start may refer to another element instead of giving a number. Only then is the resolver
  // asked, since it has the whole document to follow the reference in; other starts go on as
  // written.
  const follows = parseStartExpression(text(ATTRIBUTE.start) ?? '')?.kind === 'reference';
  const window = resolveAuthoredTimingWindow({
    start: follows ? timesOf(context).resolveStartForElement(element) : text(ATTRIBUTE.start),
    duration: text(ATTRIBUTE.duration),
    authoredDuration: text(ATTRIBUTE.authoredDuration),
    end: text(ATTRIBUTE.derivedEnd),
    authoredEnd: text(ATTRIBUTE.authoredEnd),
  });
  return window && window.end !== null ? { start: window.start, end: window.end } : null;
}

/** An element's id and place, without its tag. */
function plain({ place }: LintContext, element: HtmlElement): Partial<Found> {
  // The message and hint are blank because only the location is wanted. Callers spread the result
  // first, so that their own texts win over any blank ones in it.
  const { snippet: _, ...found } = place({ element, message: '', fixHint: '' });
  return found;
}
