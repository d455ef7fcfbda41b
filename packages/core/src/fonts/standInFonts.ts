import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { familyKey, fontFaceFamilies, fontFamilyDeclarations, isGenericFamily } from './families.ts';

/** Families that a page asks for first and has no face of, each with what is seen in its place. */
export function standInFonts(html: string): { family: string; standIn: string }[] {
  const page = new HtmlDocument(html);
  const styles = page.querySelectorAll('style').map(({ textContent }) => textContent);
  const there = fontFaceFamilies(styles.join(' '));
  const missing = new Map<string, { family: string; standIn: string }>();
  for (const { families } of fontFamilyDeclarations(page)) {
    const [family, ...others] = families;
    if (!family || isGenericFamily(family) || there.has(familyKey(family))) continue;
    const standIn = others.find((name) => there.has(familyKey(name))) ?? "the computer's own font";
    missing.set(familyKey(family), { family, standIn });
  }
  return [...missing.values()];
}
