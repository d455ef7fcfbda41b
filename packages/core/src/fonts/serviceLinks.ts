/** The style sheets of the font service that a page loads by itself. */
import { cssAddresses, cssImports } from '@vantora/parsers/addresses/cssAddresses.ts';
import { rewriteAddresses } from '@vantora/parsers/addresses/writtenAddress.ts';
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { openSource } from '../source/openSource.ts';
import { familyKey } from './families.ts';

const SERVICE_SHEET = /^(?:https:)?\/\/fonts\.googleapis\.com\/css/i;
/** Their sheets hold the classes that the icons are written with. */
const ICON_FAMILY = /^material (?:icons|symbols)/;

const addressOfLink = (link: HtmlElement) => link.getAttribute('href')!.trim();
const whole = (address: string) => address.replace(/^\/\//, 'https://');

export function serviceLinksOf(page: HtmlDocument): string[] {
  const imports = page.querySelectorAll('style').flatMap(({ textContent }) => cssImports(textContent));
  return [...page.querySelectorAll('link[href]').map(addressOfLink), ...imports.map(({ address }) => address)]
    .filter((address) => SERVICE_SHEET.test(address))
    .map(whole);
}

export function familiesOfLink(link: string): string[] {
  if (!URL.canParse(link)) return [];
  const asked = new URL(link).searchParams.getAll('family').flatMap((value) => value.split('|'));
  return asked.map((value) => value.replace(/:.*$/, ''));
}

/**
 * The page no longer asks the service for these families: it would wait for the answer, and the faces in that would take
 * the place of its own. Other families stay, since a script may name them.
 */
export function withoutServiceFamilies(html: string, familyKeys: ReadonlySet<string>): string {
  const source = openSource(html);
  const goes = (family: string) => familyKeys.has(familyKey(family)) && !ICON_FAMILY.test(familyKey(family));
  for (const link of source.page.querySelectorAll('link[href]')) {
    const rest = addressWithout(addressOfLink(link), goes);
    if (rest === null) source.remove(link);
    else if (rest !== addressOfLink(link)) source.setAttribute(link, 'href', rest);
  }
  for (const style of source.page.querySelectorAll('style')) {
    const { startTag, endTag } = style.sourceCodeLocation ?? {};
    if (!startTag || !endTag) continue;
    const css = html.slice(startTag.endOffset, endTag.startOffset);
    for (const { address, start, end } of cssImports(css)) {
      const rest = addressWithout(address, goes);
      if (rest === address) continue;
      const [rule, from] = [css.slice(start, end), startTag.endOffset + start];
      const kept = rest === null ? '' : rewriteAddresses(rule, cssAddresses(rule), () => rest);
      source.editRange(from, from + rule.length, kept);
    }
  }
  return source.text();
}

/** Null where no family is left. */
function addressWithout(address: string, goes: (family: string) => boolean): string | null {
  const families = SERVICE_SHEET.test(address) ? familiesOfLink(whole(address)) : [];
  if (!families.some(goes)) return address;
  if (families.every(goes)) return null;
  const [path, query = ''] = address.split('?');
  const stays = (written: string) => !goes(new URLSearchParams(`family=${written}`).get('family')!.replace(/:.*$/, ''));
  const parameters = query.split('&').flatMap((parameter) => {
    if (!parameter.startsWith('family=')) return [parameter];
    const kept = parameter
      .slice('family='.length)
      .split(/\||%7C/i)
      .filter(stays);
    return kept.length > 0 ? [`family=${kept.join('|')}`] : [];
  });
  return `${path}?${parameters.join('&')}`;
}
