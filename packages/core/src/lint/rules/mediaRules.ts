/** Videos, sounds and pictures: their files, and whether they are heard. */
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { parseNumeric } from '../../contract/startExpression.ts';
import { isMediaElement } from '../../timing/mediaTiming.ts';
import type { LintContext } from '../context.ts';
import { snippetOf } from '../places.ts';
import type { Found, Rule } from '../rule.ts';
import { readSourceWrites } from '../sourceWrites.ts';
import { tagWithId } from '../words.ts';

/**
 * Looks at media elements and at scripts that touch them, and yields a finding wherever a tag, its
 * attributes and its file do not agree. Each rule is a generator that takes what it needs from the
 * lint context, keeps no state between runs and depends on no other rule. Most rules walk the
 * elements and decide from attributes alone. The rule about file kinds passes the address through
 * sourceKindOf and pathOf, and says nothing when the address does not tell. The rule about source
 * writes goes the other way: it starts from script text and finds its element through findMedia.
 */
const KIND_WORDS = { video: 'a video', image: 'an image', audio: 'audio' } as const;
type SourceKind = keyof typeof KIND_WORDS;

/**
 * Keyed by tag name. A tag without an entry, such as audio or source, is never compared with its
 * file.
 */
const EXPECTED: Record<string, { kind: SourceKind; fixHint: string }> = {
  video: {
    kind: 'video',
    fixHint: 'Use <img> for a still, <audio> for sound, or point <video> at a video URL (mp4/webm/mov/…).',
  },
  img: {
    kind: 'image',
    fixHint: 'Use <video> for a video URL, <audio> for sound, or point <img> at a still (png/jpg/webp/…).',
  },
};

export const mediaRules: Rule<LintContext>[] = [
  {
    code: 'media_src_kind_mismatch',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        // A plain object also answers to inherited names such as "constructor", and a page may
        // hold a tag of that name. The own-property test turns those into null.
        const expected = Object.hasOwn(EXPECTED, element.tagName) ? EXPECTED[element.tagName]! : null;
        // Null stands for two cases here, a tag without an entry and an address that does not tell
        // its kind. Neither gives a finding, so only a known contradiction is reported.
        const kind = expected && sourceKindOf(element.getAttribute('src') ?? '');
        if (!kind || kind === expected.kind) continue;
        const message =
          `${tagWithId(element)} src is ${KIND_WORDS[kind]}, not ${KIND_WORDS[expected.kind]}. ` +
          'The producer fail-closes when the tag and file kind disagree.';
        yield { element, message, fixHint: expected.fixHint };
      }
    },
  },
  {
    code: 'nested_media_start_basis_ambiguous',
    severity: 'warning',
    *check({ elements, options }) {
      if (!options.isSubComposition) return;
      for (const element of elements.filter(isMediaElement)) {
        const written = element.getAttribute(ATTRIBUTE.start);
        const basis = element.getAttribute(ATTRIBUTE.mediaStartBasis);
        // A start that is missing, unreadable, zero or negative is passed over, because 0 means
        // the same moment in both readings only when nothing is shifted. With data-start="3" and
        // no basis there is a finding; with "0", or with a basis of exactly local or global, there
        // is none.
        if (!((parseNumeric(written) ?? 0) > 0) || basis === 'local' || basis === 'global') continue;
        yield {
          element,
          message:
            `${tagWithId(element)} has data-start="${written}" inside a sub-composition. Nested media timing is local to its ` +
            'composition by default; a nonzero value can be confused with a legacy root-global timestamp.',
          fixHint:
            `Keep data-start="${written}" if it is composition-local. If this is a legacy root-global timestamp, add ` +
            'data-vna-media-start-basis="global"; otherwise convert it to local time by subtracting the host start.',
        };
      }
    },
  },
  {
    code: 'page_in_film',
    severity: 'warning',
    *check({ elements }) {
      for (const element of elements) {
        if (element.tagName !== 'iframe') continue;
        yield {
          element,
          message: `${tagWithId(element)} holds another page. A film shows none, neither in its preview nor in its video, so this place stays empty.`,
          fixHint: 'Put a picture or a recording of that page there.',
        };
      }
    },
  },
  { code: 'media_runtime_src_mutation', severity: 'warning', check: findSourceWrites },
  {
    code: 'video_missing_muted',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        // This holds the text of the attribute, not a boolean, so an empty data-start counts as no
        // start.
        const isTimed = element.tagName === 'video' && element.getAttribute(ATTRIBUTE.start);
        // The mere presence of the audio attribute is enough here, even with the value "false".
        // Its value matters only to video_muted_with_declared_audio.
        if (!isTimed || element.hasAttribute('muted') || element.hasAttribute(ATTRIBUTE.hasAudio)) continue;
        yield {
          element,
          message:
            `${tagWithId(element)} has data-start but declares neither muted nor data-has-audio. If the file has sound, add ` +
            'data-has-audio="true" (the sound stays on this clip). If it is silent, add muted.',
          fixHint:
            'Add data-has-audio="true" when the file has sound (recommended: it keeps picture and sound on one clip), or add ' +
            '`muted` for silent footage.',
        };
      }
    },
  },
  {
    code: 'video_muted_with_declared_audio',
    severity: 'error',
    *check({ elements }) {
      for (const element of elements) {
        if (element.tagName !== 'video' || !element.hasAttribute('muted')) continue;
        // Only the exact text "true" contradicts muted; an empty or other value is passed over.
        if (element.getAttribute(ATTRIBUTE.hasAudio) !== 'true') continue;
        yield {
          element,
          message: `${tagWithId(element)} declares data-has-audio="true" but also has muted. Studio preview will silence the video audio.`,
          fixHint:
            'Remove the `muted` attribute if this video should be audible, or remove data-has-audio="true" and use ' +
            'data-volume="0" for silent visual video.',
        };
      }
    },
  },
];

/** Null where an address does not tell what it leads to. */
function sourceKindOf(source: string): SourceKind | null {
  const address = source.trim();
  // A data address carries its kind in front: "data:image/png;base64,…" gives "image". Without a
  // match the empty array leaves data undefined.
  const [, data] = /^data:\s*(image|video|audio)\//i.exec(address) ?? [];
  if (data) return data.toLowerCase() as SourceKind;
  // This has to come after the test above, or embedded pictures would be lost. A data address that
  // gets here names some other type, and a blob address has no file name to judge.
  if (address === '' || /^(?:data|blob):/i.test(address)) return null;
  // Splitting gives at least one part, so there is a last one. It is empty when the path ends in a
  // slash.
  const name = pathOf(address).split('/').at(-1)!;
  // The kind is read from the extension, so a last part without a dot, such as "stream", stays
  // undecided and becomes null below.
  const kind = name.includes('.') ? kindOf(name) : 'other';
  return kind === 'font' || kind === 'other' ? null : kind;
}

/**
 * Cuts query and fragment so that the extension stands last: "clips/a.mp4?v=2#t=5" becomes
 * "clips/a.mp4". A web address is parsed and its path decoded instead.
 */
function pathOf(address: string): string {
  const plain = address.replace(/[?#][^]*$/, '');
  // Both the URL parser and the decoder throw, on a malformed address or a broken percent
  // sequence. The cut text is then good enough to find an extension.
  try {
    return /^https?:/i.test(address) ? decodeURIComponent(new URL(address).pathname) : plain;
  } catch {
    return plain;
  }
}

/**
 * Yields one finding for each write, so an element whose source is set twice is reported twice.
 * Writes whose selector leads to no video or sound are dropped.
 */
function* findSourceWrites({ scripts, document, locate }: LintContext): Generator<Found> {
  for (const script of scripts) {
    for (const { selector, operation, raw, start } of readSourceWrites(script)) {
      const element = findMedia(document, selector);
      if (!element) continue;
      const words = operation === 'src_assignment' ? '.src assignment' : "setAttribute('src', ...)";
      // The element id is left out when it is empty, so that a finding does not point at an
      // element called "".
      yield {
        ...(element.id === '' ? {} : { elementId: element.id }),
        selector,
        snippet: snippetOf(raw),
        ...locate(script, start),
        message:
          `Inline script mutates the source of existing managed media via ${words}. Browser probing can reconcile ` +
          'synchronous writes, but external or delayed writes can still diverge between preview and extraction.',
        fixHint:
          'Author the final static src, or bind data-var-src to a declared image/string variable so the selected source is ' +
          'applied before media discovery and extraction.',
      };
    }
  }
}

/** The first video or sound that a selector means, or whose source it means. */
function findMedia(page: LintContext['document'], selector: string): HtmlElement | undefined {
  let matches: HtmlElement[];
  // The selector comes from script text, and querySelectorAll throws on one it cannot parse. That
  // counts as no match, so one odd selector does not end the whole run.
  try {
    matches = page.querySelectorAll(selector);
  } catch {
    return undefined;
  }
  // A source element stands for the element around it. It may have no parent element, so null is
  // ruled out before the media test.
  return matches
    .map((element) => (element.tagName === 'source' ? element.parentElement : element))
    .find((element) => element !== null && isMediaElement(element)) as HtmlElement | undefined;
}
