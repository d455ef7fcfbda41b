import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

type Named = Pick<TimelineElement, 'domId' | 'vnaId'>;

/** A film's page as text, and what it says of each clip. Nothing in it runs. */
export interface Page {
  /** All that makes the clip look and move as it does; empty where the page does not have it. */
  lookOf: (clip: Named) => string;
  textOf: (clip: Named) => string;
}

/** Characters of a clip's words that are told. */
const longestText = 60;

export function readPage(html: string): Page {
  const page = new DOMParser().parseFromString(html, 'text/html');
  const rules = [...page.querySelectorAll('style')].flatMap(({ textContent }) =>
    [...(textContent ?? '').matchAll(/([^{}]+)\{([^{}]*)\}/g)].map(([rule, selector]) => ({
      selector: selector!.trim(),
      about: idsIn(selector!),
      rule: rule.replaceAll(/\s+/g, ' ').trim(),
    })),
  );
  const script = [...page.querySelectorAll('script:not([src])')].flatMap(({ textContent }) =>
    (textContent ?? '').split('\n').map((line) => ({ line: line.trim(), about: idsIn(line) })),
  );

  /** The clip's own part of the page, without the clips that lie in it. */
  function partOf({ domId, vnaId }: Named): Element | undefined {
    const found =
      (domId && page.getElementById(domId)) ||
      (vnaId && page.querySelector(`[${names.editId}="${CSS.escape(vnaId)}"]`));
    if (!found) return undefined;
    const part = found.cloneNode(true) as Element;
    for (const inner of part.querySelectorAll(`[${names.start}]`)) inner.remove();
    // Given by the app as it opens a film; one side may not have been opened.
    for (const element of [part, ...part.querySelectorAll(`[${names.editId}]`)]) element.removeAttribute(names.editId);
    return part;
  }

  return {
    lookOf(clip) {
      const part = partOf(clip);
      if (!part) return '';
      const ids = new Set([part, ...part.querySelectorAll('[id]')].map(({ id }) => id));
      const isNamed = ({ about }: { about: string[] }) => about.some((id) => ids.has(id));
      return [
        part.outerHTML.replaceAll(/\s+/g, ' '),
        ...rules.filter((one) => isNamed(one) || holds(part, one.selector)).map(({ rule }) => rule),
        ...script.filter(isNamed).map(({ line }) => line),
      ].join('\n');
    },
    textOf(clip) {
      const text = partOf(clip)?.textContent.replaceAll(/\s+/g, ' ').trim() ?? '';
      return text.length > longestText ? `${text.slice(0, longestText - 1).trimEnd()}…` : text;
    },
  };
}

const idsIn = (text: string) => [...text.matchAll(/#([\w-]+)/g)].map(([, id]) => id!);

function holds(part: Element, selector: string): boolean {
  try {
    return part.matches(selector) || part.querySelector(selector) !== null;
  } catch {
    return false; // an at-rule, or a selector that this browser does not know
  }
}
