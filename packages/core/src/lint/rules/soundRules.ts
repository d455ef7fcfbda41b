/** Levels, effects and lanes of sounds, and clips that belong together. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { parseNumeric } from '../../contract/startExpression.ts';
import { parseAutomationFile } from '../../lanes/automation.ts';
import { parseChainFile } from '../../lanes/effectChain.ts';
import { isMediaElement } from '../../timing/mediaTiming.ts';
import type { LintContext } from '../context.ts';
import { isAudible } from '../elements.ts';
import type { Rule } from '../rule.ts';
import { tweensVolumeOf } from '../volumeTweens.ts';
import { labelOf } from '../words.ts';

/**
 * Checks the attributes that shape a sound and the links between clips. Automation and effect
 * documents are handed to their parsers, and a refusal becomes the finding. The volume rules
 * compare data-volume, the automation lane and GSAP tweens, and they need an id because tweens are
 * looked up by it. Lanes are recognised by a pattern in the attribute's text, so those rules work
 * even when the document itself cannot be read. Both link rules group the clips through
 * linkedClips, one judging the size of a group and the other its timing.
 */
const DOCUMENTS = [
  { attribute: ATTRIBUTE.automation, list: 'lanes', read: parseAutomationFile },
  { attribute: ATTRIBUTE.effects, list: 'nodes', read: parseChainFile },
] as const;

/**
 * The target goes into the pattern unescaped, so it must be a plain word. Without the global flag,
 * test() remembers no position, and one pattern can serve every element.
 */
const lanePattern = (target: string) => new RegExp(`"target"\\s*:\\s*"${target}"`);
const VOLUME_LANE = lanePattern('volume');
const RATE_LANE = lanePattern('rate');

/** Clips linked to each other are edited as one. */
const LINKED_ATTRIBUTES = [ATTRIBUTE.start, ATTRIBUTE.duration, ATTRIBUTE.mediaStart, ATTRIBUTE.playbackRate];

export const soundRules: Rule<LintContext>[] = [
  {
    code: 'audio_attribute_unreadable',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        for (const { attribute, list, read } of DOCUMENTS) {
          const text = element.getAttribute(attribute);
          // A missing or empty attribute is not given to the parser, which leaves it without a
          // finding.
          const reason = text ? refusalOf(read, text) : null;
          // Compared with null and not for being empty, since an error without a message is still
          // a refusal.
          if (reason === null) continue;
          const name = element.id === '' ? `<${element.tagName}>` : `#${element.id}`;
          yield {
            element,
            message: `${name} has a \`${attribute}\` the render cannot read: ${reason}. The render fails on it, locally and in the cloud.`,
            fixHint: `Write it as {"version": 1, "${list}": [...]}, or remove the attribute.`,
          };
        }
      }
    },
  },
  {
    code: 'audio_volume_tween_overrides_gain',
    severity: 'warning',
    *check({ elements, scripts }) {
      for (const element of elements) {
        // A missing or unreadable volume counts as 1, the gain that changes nothing, and so has
        // nothing for a tween to override.
        const volume = parseNumeric(element.getAttribute(ATTRIBUTE.volume)) ?? 1;
        // Any automation attribute ends this check, even one without a volume lane. A lane and a
        // tween together belong to audio_volume_double_automation.
        if (!isSoundClip(element) || volume === 1 || element.hasAttribute(ATTRIBUTE.automation)) continue;
        if (!tweensVolumeOf(scripts, element.id)) continue;
        // A volume of 0.5 gives -6.0 dB and 2 gives 6.0 dB. The logarithm has no finite value at 0
        // and none below it, so those are called silence.
        const gain = volume > 0 ? `${(20 * Math.log10(volume)).toFixed(1)} dB` : 'silence';
        yield {
          element,
          message:
            `#${element.id} has data-volume="${volume}" (${gain}) and a GSAP tween on \`volume\`. Tween values are absolute: ` +
            `they REPLACE this gain rather than scale it, so wherever the tween names a value the clip plays at that value, not at ${gain}.`,
          fixHint:
            "Write the tween's targets in the same absolute gain (e.g. `volume: 1.95`, not `volume: 1`), or reset data-volume " +
            'to 1 and let the tween carry the level on its own.',
        };
      }
    },
  },
  {
    code: 'audio_volume_double_automation',
    severity: 'warning',
    *check({ elements, scripts }) {
      for (const element of elements) {
        // The pattern sees only text, so a lane that names volume as its target counts whatever
        // points it holds.
        const hasLane = isSoundClip(element) && VOLUME_LANE.test(element.getAttribute(ATTRIBUTE.automation) ?? '');
        if (!hasLane || !tweensVolumeOf(scripts, element.id)) continue;
        yield {
          element,
          message: `#${element.id} has both a volume automation lane and a GSAP tween on \`volume\`. The lane wins, and the tween is ignored in preview and in the render.`,
          fixHint:
            'Keep one of them: delete the volume lane to go back to tweening, or drop the tween and shape the level in the ' +
            'automation lane.',
        };
      }
    },
  },
  {
    code: 'speed_ramp_on_non_media',
    severity: 'warning',
    *check({ elements }) {
      for (const element of elements) {
        if (isMediaElement(element) || !RATE_LANE.test(element.getAttribute(ATTRIBUTE.automation) ?? '')) continue;
        yield {
          element,
          message: `<${element.tagName}> has a speed-ramp lane, but only <video> and <audio> clips can be retimed. The lane does nothing here.`,
          fixHint:
            'Move the rate lane onto the <video> or <audio> clip, or retime an animation with a GSAP timeline instead.',
        };
      }
    },
  },
  {
    code: 'linked_clip_orphan',
    severity: 'warning',
    *check({ elements }) {
      // A group is made only when a clip is put into it, so the first element is there in each.
      for (const [link, [element, ...others]] of linkedClips(elements)) {
        if (others.length > 0) continue;
        const clip = labelOf(element!);
        yield {
          element: element!,
          message: `${clip} is the only clip with data-link="${link}"; its linked partner is gone.`,
          fixHint: `Remove data-link="${link}" from ${clip}, or restore the partner clip.`,
        };
      }
    },
  },
  {
    code: 'linked_clips_out_of_sync',
    severity: 'warning',
    *check({ elements }) {
      for (const [link, clips] of linkedClips(elements)) {
        // Counts the distinct values of each attribute across the group. Starts of "2" and "2.0"
        // give one, "2" and "3" give two. A lone clip cannot differ from itself, so an orphan is
        // not reported here as well.
        const differing = LINKED_ATTRIBUTES.filter((name) => new Set(clips.map((clip) => timeOf(clip, name))).size > 1);
        if (differing.length === 0) continue;
        yield {
          element: clips[0]!,
          message: `Linked clips ${clips.map(labelOf).join(', ')} (data-link="${link}") differ in ${differing.join(', ')}.`,
          fixHint:
            'Linked clips are edited as one: give every member the same data-start, data-duration, data-media-start and ' +
            'data-playback-rate, or remove data-link from all of them to unlink.',
        };
      }
    },
  },
];

/**
 * Turns the parser's exception into a reason, and gives null when the text is accepted. The final
 * full stop is cut because the message that quotes the reason adds its own.
 */
function refusalOf(read: (text: string) => unknown, text: string): string | null {
  try {
    read(text);
    return null;
  } catch (failure) {
    return (failure as Error).message.replace(/\.$/, '');
  }
}

/**
 * The id is required twice over: tweens are matched by it, and the findings name the clip by it.
 */
const isSoundClip = (element: HtmlElement) => element.id !== '' && isAudible(element);

/**
 * Groups keep the order in which their links first appear, and clips keep the order of the
 * elements, so the first clip of a group is the one findings point at. An empty link joins no
 * group.
 */
function linkedClips(elements: readonly HtmlElement[]): Map<string, HtmlElement[]> {
  const groups = new Map<string, HtmlElement[]>();
  for (const element of elements) {
    const link = element.getAttribute(ATTRIBUTE.link);
    if (link) groups.set(link, [...(groups.get(link) ?? []), element]);
  }
  return groups;
}

/** "2" and "2.0" are the same time, and so are a missing media start and 0. */
function timeOf(clip: HtmlElement, name: string): string {
  // Only media start and playback rate have a usual value. A missing start or duration stays an
  // empty string.
  const usual = { [ATTRIBUTE.mediaStart]: '0', [ATTRIBUTE.playbackRate]: '1' }[name] ?? '';
  // An attribute that is present but blank also falls back to the usual value.
  const written = clip.getAttribute(name)?.trim() || usual;
  // Number('') is 0, so without the first test a missing data-start would equal "0". Text that is
  // no finite number, such as a reference to another clip, is compared as written.
  return written !== '' && Number.isFinite(Number(written)) ? String(Number(written)) : written;
}
