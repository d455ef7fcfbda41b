import { idSelector, idSelectorPattern } from '@vantora/core/contract/idSelector.ts';
import { parseForWrite, patchScript, setTarget } from '@vantora/core/gsap/scriptPatch.ts';
import { elementsFoundBy } from '@vantora/core/gsap/targetMatcher.ts';
import { elementsIn, type HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

export interface CopiedElement {
  original: HtmlElement;
  id: string;
  /** What the original and its parts are called, and how those of the copy are. */
  ids: ReadonlyMap<string, string>;
  /** By so many seconds its tweens are later. */
  later: Seconds;
}

interface Aim {
  selector: string;
  /** Absent: nothing that it moves is copied. */
  inCopy?: string;
  later: Seconds;
  /** What is left to the tween itself, which would move the copy as well, and at the original's time. */
  rest?: string;
}

/** How tweens reach copied elements otherwise than by a single id: `#card h2`, `#card, #moon`, `.dot`. */
export function aimsAtCopies(
  script: string,
  page: HtmlDocument,
  copies: readonly CopiedElement[],
  isSamePage: boolean,
): Aim[] {
  const single = new Set(copies.flatMap(({ ids }) => [...ids.keys()].map(idSelector)));
  const written = new Set(parseForWrite(script)?.located.map(({ animation }) => animation.targetSelector));
  const elementsOf = elementsFoundBy(page);
  return [...written]
    .filter((selector) => !single.has(selector))
    .flatMap((selector) =>
      copies.flatMap(({ original, id, ids, later }): Aim[] => {
        const parts = selector.includes('(') ? [selector] : selector.split(',').map((part) => part.trim());
        const own = idSelector(id);
        const rest = parts.map((part) => `${part}:not(${own}, ${own} *)`).join(', ');
        const isNamed = (text: string) => [...ids.keys()].some((old) => idSelectorPattern(old).test(text));
        const named = parts.filter((part) => isNamed(part.replaceAll(/:not\([^()]*\)/g, '')));
        if (named.length > 0) return [{ selector, inCopy: named.map((part) => renamed(part, ids)).join(', '), later }];
        // What leaves out the original, itself a copy, leaves out this one too.
        if (isNamed(selector)) return isSamePage ? [{ selector, later, rest }] : [];

        const all = elementsOf(selector);
        const inside = new Set<unknown>(elementsIn(original));
        const [isItself, isInside] = [all.includes(original), all.some((one) => inside.has(one))];
        const isElsewhere = all.some((one) => one !== original && !inside.has(one));
        // What moves other things of this page too moves the copy with them.
        if (!(isItself || isInside) || (isSamePage && isElsewhere)) return [];
        // A longer one may begin outside of the copy.
        const within = /^[.\w-]+$/.test(selector) ? selector : `:is(${selector})`;
        const inCopy = [...(isItself ? [own] : []), ...(isInside ? [`${own} ${within}`] : [])].join(', ');
        return [{ selector, inCopy, later, ...(isSamePage && { rest }) }];
      }),
    );
}

const renamed = (selector: string, ids: CopiedElement['ids']) =>
  [...ids].reduce((text, [old, id]) => text.replace(idSelectorPattern(old, 'g'), () => idSelector(id)), selector);

export function aimElsewhere(script: string, selector: string, rest: string): string {
  return patchScript(script, (patch) =>
    patch.parse.located
      .filter(
        ({ animation, call }) => animation.targetSelector === selector && call.node.arguments[0]?.type === 'Literal',
      )
      .map(({ call }) => setTarget(patch, call, rest))
      .includes(true),
  );
}
