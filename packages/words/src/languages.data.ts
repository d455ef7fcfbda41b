/*
 * Builds the choice of spoken languages: eight common ones in a fixed order, marked as common,
 * then the others sorted by their English names.
 */
import type { TranscriptOptions } from '@vantora/studio-contracts/words/transcriptList.ts';

const common = 'en es pt fr de it ja zh'.split(' ');
const others =
  'ar bg ca cs da el et fa fi he hi hr hu id ko lt lv ms nl no pl ro ru sk sl sr sv sw ta te th tl tr uk ur vi'.split(
    ' ',
  );

/** What can be chosen as the language that is spoken. */
export function spokenLanguages(): TranscriptOptions['languages'] {
  const names = new Intl.DisplayNames(['en'], { type: 'language' });
  const named = (id: string) => ({ id, name: names.of(id) ?? id });
  // Sorted by name, not id: "hr" (Croatian) comes before "el" (Greek).
  const further = others.map(named).toSorted((a, b) => a.name.localeCompare(b.name));
  return [...common.map((id) => ({ ...named(id), common: true as const })), ...further];
}
