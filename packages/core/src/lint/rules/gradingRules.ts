/** Colour grading: the right element, and a value that can be read. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { checkGrading } from '../../grading/checkGrading.ts';
import { parseVfxChain } from '../../grading/visualEffects.ts';
import type { LintContext } from '../context.ts';
import type { Rule } from '../rule.ts';

/** A colour group hands its grade to the clips that name it. */
const PICTURES = new Set(['video', 'img', 'canvas']);
/**
 * Visual effects are tested against PICTURES instead, so a colour group may carry a grade but not
 * data-vfx.
 */
const GRADED_TAGS = new Set([...PICTURES, COLOR_GROUP_TAG]);
const NOT_A_PICTURE = 'only pictures can have visual effects.';

export const gradingRules: Rule<LintContext>[] = [
  {
    code: 'visual_effects_unreadable',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        const text = element.getAttribute(ATTRIBUTE.visualEffects);
        // Null means that the attribute is absent; an empty one is still parsed. The tag is judged
        // before the text, so a broken chain on a div gives one finding, about the div.
        const reason = text === null ? null : !PICTURES.has(element.tagName) ? NOT_A_PICTURE : refusalOf(text);
        if (reason === null) continue;
        yield {
          element,
          message: `data-vfx on <${element.tagName}> has no effect: ${reason}`,
          fixHint:
            'Write it on a <video>, <img> or <canvas>, for example {"version": 1, "nodes": [{"type": "bloom", "params": {"amount": 0.5}}]}.',
        };
      }
    },
  },
  {
    code: 'color_grading_non_media',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        // Any value counts here, even a preset name. The two JSON rules stay silent on these tags
        // because readGrading returns undefined for them, so the element is not reported twice.
        if (!element.hasAttribute(ATTRIBUTE.colorGrading) || GRADED_TAGS.has(element.tagName)) continue;
        yield {
          element,
          message: `data-color-grading on <${element.tagName}> has no effect. The shader runtime only grades real <video>, <img> and <canvas> elements.`,
          fixHint:
            'Move the grading attribute to the real <video>, <img> or <canvas> element. Do not attach it to a wrapper or CSS ' +
            'background.',
        };
      }
    },
  },
  {
    code: 'color_grading_invalid_json',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        if (readGrading(element) !== MALFORMED) continue;
        yield {
          element,
          message: 'data-color-grading contains malformed JSON and will not render.',
          fixHint: 'Use valid JSON, for example {"preset":"skin-soft","intensity":0.6,"adjust":{"highlights":-0.08}}.',
        };
      }
    },
  },
  {
    code: 'color_grading_invalid_structure',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        const grading = readGrading(element);
        // Malformed text has a rule of its own, and undefined means that there is no JSON to
        // check. An array does get through to checkGrading.
        if (grading === undefined || grading === MALFORMED) continue;
        for (const { path, message, hint } of checkGrading(grading)) {
          yield {
            element,
            message: `data-color-grading ${path} ${message}.`,
            fixHint: hint ?? 'Use the documented media-treatment contract and correct or remove the invalid value.',
          };
        }
      }
    },
  },
];

/**
 * A symbol cannot equal anything that JSON.parse returns. The rules above may refer to it because
 * their checks run after this module has been evaluated.
 */
const MALFORMED = Symbol('malformed');

/** Nothing for what is no JSON and need not be: the name of a preset, or a variable. */
function readGrading(element: HtmlElement): unknown {
  const text = element.getAttribute(ATTRIBUTE.colorGrading)?.trim() ?? '';
  // The first character decides: skin-soft gives undefined, while {"preset": is taken for JSON and
  // comes back as MALFORMED. Since null cannot pass this test, a parsed result is an object or an
  // array.
  if (!GRADED_TAGS.has(element.tagName) || !/^[{[]/.test(text)) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return MALFORMED;
  }
}

/**
 * Parses for the sake of the error alone and drops the result. The text of that error becomes the
 * end of the finding's message, so its wording is seen by users.
 */
function refusalOf(text: string): string | null {
  try {
    parseVfxChain(text);
    return null;
  } catch (failure) {
    return (failure as Error).message;
  }
}
