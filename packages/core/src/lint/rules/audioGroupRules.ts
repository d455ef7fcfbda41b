/** Buses: elements that hold a fader and effects for the clips that name them. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { AUDIO_GROUP_TAG, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import type { LintContext } from '../context.ts';
import { isAudible } from '../elements.ts';
import type { Rule } from '../rule.ts';
import { quoted } from '../words.ts';

/**
 * The group timing rule names what it finds in the order of this list, whatever the order in the
 * markup.
 */
const TIMING = [
  ATTRIBUTE.start,
  ATTRIBUTE.duration,
  ATTRIBUTE.derivedEnd,
  ATTRIBUTE.trackIndex,
  ATTRIBUTE.legacyTrack,
  ATTRIBUTE.mediaStart,
  ATTRIBUTE.playbackStart,
  ATTRIBUTE.playbackRate,
];

/**
 * Compares the tag name and nothing else, so a group without an id is included. Rules that need a
 * name have to handle the empty id themselves, as nameOf does.
 */
const groupsOf = ({ elements }: LintContext) => elements.filter(({ tagName }) => tagName === AUDIO_GROUP_TAG);
const nameOf = ({ id }: HtmlElement) => (id === '' ? 'This audio group' : `#${id}`);

export const audioGroupRules: Rule<LintContext>[] = [
  {
    code: 'audio_carve_ungrouped_sources',
    severity: 'warning',
    *check(context) {
      const groups = new Set(groupsOf(context).map(({ id }) => id));
      for (const element of context.elements) {
        // What is left after the group ids go is counted as clips, whether or not an element has
        // that id. With a group "music" and sources ["music", "vo1", "vo2"], two remain and the
        // carve is reported; with ["music", "vo1"] one remains and it passes.
        const clips = carveSources(element.getAttribute(ATTRIBUTE.carve)).filter((source) => !groups.has(source));
        if (clips.length < 2) continue;
        const owner = element.id === '' ? 'This' : `#${element.id}'s`;
        yield {
          element,
          message: `${owner} carve names ${clips.length} voice clips directly (${clips.join(', ')}) instead of a group.`,
          fixHint:
            'Group the voice clips and carve against the group. A hand-rolled clip list silently rots when a clip is added.',
        };
      }
    },
  },
  {
    code: 'audio_group_no_members',
    severity: 'error',
    *check(context) {
      const { elements } = context;
      // A missing and an empty attribute are both falsy and drop out here, which is what makes the
      // non-null assertion below hold.
      const members = elements.filter((element) => isAudible(element) && element.getAttribute(ATTRIBUTE.audioGroup));
      // If no audible clip names a group, this set is empty and the rule reports nothing at all,
      // even for a bus that stands unused.
      const used = new Set(members.map((element) => element.getAttribute(ATTRIBUTE.audioGroup)!));
      // A mounted scene may hold the members.
      if (used.size === 0 || elements.some((element) => element.hasAttribute(ATTRIBUTE.compositionSrc))) return;
      const groups = groupsOf(context);
      // Names that clips use but no group has as its id. If the bus is "vo" and the clips say
      // "voice", the finding for #vo ends by naming "voice", which points at the likely mismatch.
      const undeclared = [...used].filter((name) => groups.every(({ id }) => id !== name));
      const others =
        undeclared.length === 0 ? '' : ` Clips in this file name ${undeclared.map(quoted).join(', ')} instead.`;
      for (const element of groups) {
        const { id } = element;
        // A group without an id cannot be named by a clip, and the message and hint would have no
        // id to show.
        if (id === '' || used.has(id)) continue;
        yield {
          element,
          message: `#${id} is an audio group no clip belongs to, so its fader, effect chain and automation are dropped.${others}`,
          fixHint: `Add \`data-audio-group="${id}"\` to the clips this bus is for, or delete the bus.`,
        };
      }
    },
  },
  {
    code: 'audio_group_timing_attrs',
    severity: 'warning',
    *check(context) {
      for (const element of groupsOf(context)) {
        // Presence counts, so an attribute with an empty value is listed too.
        const written = TIMING.filter((name) => element.hasAttribute(name));
        if (written.length === 0) continue;
        const attributes = written.map((name) => `\`${name}\``).join(', ');
        yield {
          element,
          message: `${nameOf(element)} carries ${attributes}, which a bus has no use for: its members carry the timing and its automation clock is composition time.`,
          fixHint: `Remove ${attributes} from the group element.`,
        };
      }
    },
  },
  {
    code: 'audio_group_holds_elements',
    severity: 'warning',
    *check(context) {
      for (const element of groupsOf(context)) {
        // With no end tag the range is open, so each element that starts later in the source
        // counts as held. A group at offset 100 whose end tag is at 180 holds an element at 120
        // but not one at 200; unclosed, it holds both.
        const { startOffset, endTag } = element.sourceCodeLocation!;
        const end = endTag?.startOffset ?? Infinity;
        const held = context.elements.filter(({ sourceCodeLocation: at }) => {
          return at!.startOffset > startOffset && at!.startOffset < end;
        });
        const [first] = held;
        if (!first) continue;
        const firstName = first.id === '' ? first.tagName : `${first.tagName}#${first.id}`;
        yield {
          element,
          message:
            `${nameOf(element)} holds ${held.length} element(s), starting with <${firstName}>. Being inside it routes no audio ` +
            'through the bus (only `data-audio-group` does), and while the group has `data-hidden` they are hidden and ' +
            'silenced in preview and render.',
          fixHint:
            'Close the group with `</vna-audio-group>` right after its opening tag (`/>` does not close a custom element), ' +
            'and give clips meant for this bus `data-audio-group`.',
        };
      }
    },
  },
  {
    code: 'audio_group_carve_attr',
    severity: 'warning',
    *check(context) {
      for (const element of groupsOf(context)) {
        if (!element.hasAttribute(ATTRIBUTE.carve)) continue;
        yield {
          element,
          message:
            `${nameOf(element)} carries \`data-fx-carve\`, which belongs on the clip being carved. A bus has no audio of its ` +
            'own to level-match against, and a carve here stacks with any its members already have.',
          fixHint:
            "Remove `data-fx-carve` and the `fromCarve` nodes it wrote into this bus's `data-fx-chain`, and carve the bed " +
            'clip instead.',
        };
      }
    },
  },
];

function carveSources(text: string | null): string[] {
  // Parsing just what begins with a brace means that a successful parse gives an object, so the
  // destructuring below cannot meet null.
  if (!text?.trim().startsWith('{')) return [];
  try {
    const { sources } = JSON.parse(text) as { sources?: unknown };
    // Entries that are not strings are dropped one by one: ["vo1", 3, "vo2"] still gives two
    // sources.
    return Array.isArray(sources) ? sources.filter((source) => typeof source === 'string') : [];
  } catch {
    // Broken JSON reads as a carve without sources, so the rule on ungrouped clips stays silent
    // about it.
    return [];
  }
}
