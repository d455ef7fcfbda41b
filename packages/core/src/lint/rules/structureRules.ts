/** What a page needs to be played at all: a composition with a size and a timeline. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { parsePixels } from '../../contract/startExpression.ts';
import { positive } from '../../timing/timingWindow.ts';
import type { LintContext } from '../context.ts';
import type { Rule } from '../rule.ts';
import { timelineRegistryOf } from '../timelineRegistry.ts';
import { tagWithId } from '../words.ts';

/** The compiler tells by words of these messages why a page cannot be played. */
export const structureRules: Rule<LintContext>[] = [
  {
    code: 'missing_composition_id',
    severity: 'error',
    // An id of nothing but spaces counts as missing. The root may be there without an id, and the
    // message then names it.
    *check({ root, rootCompositionId }) {
      if (rootCompositionId?.trim()) return;
      const message = root
        ? `${tagWithId(root)} has no data-composition-id, so the page has no composition: nothing of it is played or rendered.`
        : 'The page has no element with data-composition-id, so there is no composition to play or render.';
      const fixHint =
        'Give the element that holds the whole film a data-composition-id, such as data-composition-id="main".';
      // With no root there is nothing to point at, so the finding goes out without an element.
      yield { ...(root ? { element: root } : {}), message, fixHint };
    },
  },
  {
    code: 'missing_composition_dimensions',
    severity: 'error',
    *check({ root, rootCompositionId, options }) {
      if (!root || !rootCompositionId || options.isSubComposition) return; // a scene takes the size of its mount
      // A side counts as missing when its attribute gives no positive number of pixels, whether it
      // is absent, unreadable or zero. Both sides are gathered first, so one finding names them
      // together.
      const missing = [ATTRIBUTE.width, ATTRIBUTE.height].filter(
        (name) => positive(parsePixels(root.getAttribute(name))) === null,
      );
      if (missing.length === 0) return;
      const names = missing.join(' and ');
      yield {
        element: root,
        message: `${tagWithId(root)} has no readable ${names}, so preview and render cannot tell the size of the film.`,
        fixHint: `Add ${names} in pixels, for example data-width="1920" data-height="1080".`,
      };
    },
  },
  {
    code: 'missing_timeline_registry',
    severity: 'error',
    *check(context) {
      const { ids, open } = timelineRegistryOf(context);
      // A search in the text, not in the parsed tree, so it also works on a script that cannot be
      // parsed. Only the first script that matches is reported.
      const maker = context.scripts.find(({ content }) => /\bgsap\s*\.\s*timeline\s*\(/.test(content));
      // A single registered id is enough to pass here. Whether the right compositions are
      // registered is left to missing_data_no_timeline.
      if (!maker || open || ids.size > 0) return;
      const id = context.rootCompositionId ?? 'main';
      // The same pattern that chose the script now gives the offset, so the search cannot come
      // back with -1. Both must change together.
      yield {
        ...context.locate(maker, maker.content.search(/\bgsap\s*\.\s*timeline\s*\(/)),
        message:
          'A script makes a GSAP timeline but puts none into window.__timelines. Preview and render move only the timelines ' +
          'that they find there, so its animations never play.',
        fixHint: `Make it with gsap.timeline({ paused: true }) and register it: window.__timelines["${id}"] = tl;`,
      };
    },
  },
  {
    code: 'missing_data_no_timeline',
    severity: 'warning',
    *check(context) {
      const { root, rootCompositionId, elements } = context;
      const { ids, open } = timelineRegistryOf(context);
      // When the registry is open, the ids in it are not taken as the full list, and neither the
      // root nor the hosts are judged.
      if (!root || !rootCompositionId || open) return;
      // The root itself often passes isInlineHost, so it is taken out by identity and judged by
      // its own test.
      const hosts = elements.filter((element) => element !== root && isInlineHost(element));
      const ofHosts = new Set(hosts.map((host) => host.getAttribute(ATTRIBUTE.compositionId)!));
      // An id that no host claims is credited to the root, even when it differs from the root's
      // id. With root "main" and host "intro", a registry of only "intro" leaves the root
      // unregistered, while "intro" and "film" together count as registered.
      const isRegistered = [...ids].some((id) => id === rootCompositionId || !ofHosts.has(id));
      if (!isRegistered && !root.hasAttribute(ATTRIBUTE.noTimeline)) {
        yield {
          element: root,
          message:
            'This composition has no `window.__timelines` registration but is missing `data-no-timeline`. The producer polls ' +
            'for timeline registration for up to 45 seconds before timing out, adding 45 s to every render.',
          fixHint:
            'Add `data-no-timeline` to the root element to skip the poll: `<div data-composition-id="..." data-no-timeline ...>`.',
        };
      }
      // Hosts are held to their exact id, unlike the root. Each one without a timeline gives its
      // own finding, whatever was found for the root.
      for (const host of hosts) {
        // Present on every host, because isInlineHost asks for this attribute.
        const id = host.getAttribute(ATTRIBUTE.compositionId)!;
        if (ids.has(id) || host.hasAttribute(ATTRIBUTE.noTimeline)) continue;
        yield {
          element: host,
          message:
            `Composition host "${id}" has neither a matching \`window.__timelines\` registration nor \`data-no-timeline\`. ` +
            'The producer waits up to 45 seconds for every `data-composition-id` before rendering.',
          fixHint:
            'If this is a static section, use a plain `id` instead of `data-composition-id`, or add `data-no-timeline`. ' +
            'Otherwise, register its timeline or mount it with `data-composition-src`.',
        };
      }
    },
  },
];

/**
 * True for a composition written directly into the page. One that names a source or a file is
 * mounted from there, and even an empty attribute of that sort rules the element out.
 */
function isInlineHost(element: HtmlElement): boolean {
  const mounts = element.hasAttribute(ATTRIBUTE.compositionSrc) || element.hasAttribute(ATTRIBUTE.compositionFile);
  return element.hasAttribute(ATTRIBUTE.compositionId) && !mounts;
}
