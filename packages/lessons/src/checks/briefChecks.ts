/*
 * Each check takes the page's source as text and answers with a verdict, without running the page.
 * Sizes and families come from `declaredValues`, which reads style blocks and style attributes
 * alike, so these checks judge what is declared and not what an element ends up with. Text is
 * compared through `plain` on both sides, so spacing, case and the form of quotes make no
 * difference.
 */
import { elementsIn, HtmlDocument } from '@vantora/parsers/html/document.ts';
import { unverified, type Verdict, verdict } from './check.ts';
import { isMadeByScript } from './film.ts';
import { styleBlocksOf } from './styleText.ts';

// Whether a page's source shows one thing that a brief has asked for.

/** Each once: in style blocks, and on elements. */
function declaredValues(source: string, property: string): string[] {
  const page = new HtmlDocument(source);
  const inline = [...elementsIn(page.documentElement)].map((element) => element.getAttribute('style') ?? '');
  const styles = [styleBlocksOf(page), ...inline];
  // The name must follow a space, a semicolon, a brace or the start, so `--font-size` is not taken
  // for `font-size`. A quoted part of the value may itself hold a semicolon or a closing brace.
  const declaration = new RegExp(String.raw`(?:^|[\s;{])${property}\s*:((?:"[^"]*"|'[^']*'|[^;}])*)`, 'gi');
  return [...new Set(styles.flatMap((css) => [...css.matchAll(declaration)].map(([, value]) => value!.trim())))];
}

/** Texts that read the same are the same. */
export const plain = (text: string) =>
  text.normalize('NFKC').replaceAll(/[‘’]/g, "'").replaceAll(/[“”]/g, '"').replaceAll(/\s+/g, '').toLowerCase();

export function checkText(source: string, text: string): Verdict {
  const shown = new HtmlDocument(source).documentElement.textContent;
  const isThere = plain(text) !== '' && [source, shown].some((within) => plain(within).includes(plain(text)));
  // Missing text counts as a failure only where no script makes the page; otherwise the answer
  // stays open.
  if (isThere || !isMadeByScript({ source }))
    return verdict(isThere, `“${text}” is ${isThere ? '' : 'not '}in your project`);
  return unverified(`Couldn't confirm “${text}” in the source; ask Zibbo to check the piece and say what is on screen`);
}

export function checkTextSizes(source: string, px: readonly number[]): Verdict {
  const [found, asked] = [declaredValues(source, 'font-size'), px.map((size) => `${size}px`)];
  const [sizes, words] = [new Set(found.map((size) => size.toLowerCase())), asked.join(' and ')];
  // The sets must be equal: a size that was not asked for fails as much as one that is missing.
  if (sizes.size === new Set(asked).size && asked.every((size) => sizes.has(size)))
    return verdict(true, `Text sizes are ${words}`);
  return verdict(
    false,
    `${found.length ? `Text sizes are ${found.join(', ')}` : 'No font size is set'} (asked ${words})`,
  );
}

export function checkHeadlineRatio(source: string, min: number): Verdict {
  const found = declaredValues(source, 'font-size');
  // One value in another unit, or with `!important` after it, leaves the whole check open.
  if (!found.every((size) => /^\d*\.?\d+px$/i.test(size))) return unverified('This check reads sizes in px only');
  const [largest = 0, next] = [...new Set(found.map(Number.parseFloat))].toSorted((a, b) => b - a);
  // No size at all ends here too, since `every` holds for an empty list.
  if (next === undefined) return verdict(false, 'Only one text size is set; a headline needs a bigger one.');
  const sentence = `The headline is ${Number((largest / next).toFixed(2))} times the subhead.`;
  // Compares the unrounded ratio, with a little room for the error of the division.
  const holds = largest / next >= min - 1e-9;
  return verdict(holds, holds ? sentence : `${sentence} This brief asked for at least ${min}.`);
}

export function checkFontFamilies(source: string, max = 1): Verdict {
  const firstNames = declaredValues(source, 'font-family').map((list) =>
    list.split(',')[0]!.replaceAll(/["']/g, '').trim().toLowerCase(),
  );
  // Only the first name of each list counts, so `"Inter", serif` and `inter` are one family, and a
  // fallback adds none.
  const families = [...new Set(firstNames.filter(Boolean))];
  if (!families.length) return verdict(false, 'No font family is set');
  return verdict(
    families.length <= max,
    `${families.length} font ${families.length === 1 ? 'family' : 'families'}: ${families.join(', ')}`,
  );
}
