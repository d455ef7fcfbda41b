/*
 * Turns a query into one flat list of hits, in the order of the sections, with a listed section
 * directly before its own settings. A section is matched by its label, a setting by label and hint
 * together. All terms must occur, in whatever order, also as parts of words.
 */
import { sectionsNow, type Section } from '../sections.tsx';
import { settingsTable, settingWords, type SettingKey } from '../settingsTable.data.ts';

export type SettingsHit =
  | { kind: 'section'; section: Section }
  /** `under`: its section is listed just above it. */
  | { kind: 'setting'; section: Section; key: SettingKey; under: boolean };

/**
 * A space at either end leaves an empty string after the split, which the filter drops. The
 * marking of hits uses the same terms.
 */
export const termsOf = (query: string) => query.toLowerCase().split(/\s+/).filter(Boolean);

export function findSettings(query: string): SettingsHit[] {
  const terms = termsOf(query);
  // `every` is true for an empty list, so a blank query would otherwise match everything.
  if (terms.length === 0) return [];
  const matches = (text: string) => terms.every((term) => text.toLowerCase().includes(term));
  return sectionsNow().flatMap((section): SettingsHit[] => {
    const keys = (Object.keys(settingsTable) as SettingKey[]).filter((key) => {
      const { section: own, label, hint = '', isOn } = settingWords(key);
      // Only a plain false hides a setting: without `isOn` the result is undefined, and the
      // setting counts as there.
      return own === section.id && isOn?.() !== false && matches(`${label} ${hint}`);
    });
    // A setting named like its section is the section.
    const others = keys.filter((key) => settingWords(key).label !== section.label);
    // Fewer `others` than `keys` means that a namesake was dropped. Its section then stands in for
    // it, even if the words were found just in the hint.
    const isListed = matches(section.label) || others.length < keys.length;
    return [
      ...(isListed ? [{ kind: 'section' as const, section }] : []),
      ...others.map((key) => ({ kind: 'setting' as const, section, key, under: isListed })),
    ];
  });
}
