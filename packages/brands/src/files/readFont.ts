import { readFontFacts } from '@vantora/parsers/fonts/fontFacts.ts';
import { decodeBrotliPrefix } from '@vantora/system/http/brotli.ts';
import { readFile } from 'node:fs/promises';

/** As the font names itself. Null for what is no font. */
export async function readFont(file: string): Promise<{ family: string; weight: number } | null> {
  const facts = await readFontFacts(await readFile(file), decodeBrotliPrefix);
  // Somebody has typed the name: it stands in lists and in style sheets.
  const family = facts?.family.replaceAll(/[\p{Cc}"'\\;{}<>]+/gu, ' ').trim();
  if (!family) return null;
  return { family: family.slice(0, 120), weight: Number(facts?.weight) || 400 };
}
