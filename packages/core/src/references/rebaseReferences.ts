/** The addresses of a file whose markup is put into a page elsewhere in the project. */
import { cssAddresses } from '@vantora/parsers/addresses/cssAddresses.ts';
import { rewriteAddresses } from '@vantora/parsers/addresses/writtenAddress.ts';
import { elementsIn, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { FoundAddress } from './codeAddresses.ts';
import { placesOf } from './places.ts';
import { leadTo, type Addressing } from './projectPaths.ts';

export interface Rebase {
  /** The file's folder and the page's, from the project's root, without slashes at the ends. */
  from: string;
  to: string;
  /** Whether the project has such a file or, with a slash at the end, such a folder. */
  has?: ((path: string) => boolean) | undefined;
}

/** The same file, named from the page's folder. */
export const rebaseReference = (found: Addressing, rebase: Rebase) =>
  rebase.from === rebase.to && (rebase.to === '' || !rebase.has)
    ? found.address
    : leadTo(found, { folder: rebase.from, has: rebase.has }, ({ path }) => ({ path, base: rebase.to }));

export const rebaseCss = (css: string, rebase: Rebase): string =>
  rewriteAddresses(css, cssAddresses(css), (found) => rebaseReference(found, rebase));

export const rebaseReferences = (root: HtmlElement, rebase: Rebase): void =>
  rewriteReferences(root, (found) => rebaseReference(found, rebase));

/** Hands the addresses of a subtree to `rewrite`, but for those whose readers know the file that they were written in. */
export function rewriteReferences(root: HtmlElement, rewrite: (found: FoundAddress) => string): void {
  for (const element of [root, ...elementsIn(root)]) {
    for (const { attribute, value, read, isResolvedLater } of placesOf(element)) {
      if (isResolvedLater) continue;
      const now = rewriteAddresses(value, read(value), rewrite);
      if (now === value) continue;
      if (attribute) attribute.value = now;
      else element.textContent = now;
    }
  }
}
