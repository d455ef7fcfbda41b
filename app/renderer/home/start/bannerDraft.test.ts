/*
 * Checks how `bannerDraft` merges a banner into words that are already there. Each test feeds the
 * first draft back in, with the first banner's text as the earlier words, as happens when banners
 * are taken up one after another. Drafts hold tokens, so the helpers compare the plain words and
 * the tool's seconds apart.
 */
import { expect, test } from 'vitest';
import { plainWords, referencesOf } from '../../composer/references/promptReference.ts';
import { splitAbilities } from '../../composer/references/wordsAndTools.ts';
import { bannerDraft } from './bannerDraft.ts';

const lengths = (draft: string) => referencesOf(draft, 'ability').map(({ seconds }) => seconds);
/**
 * Takes out the tool tokens and evens out the spaces, so the tests do not depend on the gaps left
 * by joining.
 */
const words = (draft: string) => plainWords(splitAbilities(draft).words).replaceAll(/\s+/g, ' ').trim();

test('a second banner takes the place of the first, and leaves what the person wrote', () => {
  const one = { ability: 'length', duration: 40, text: 'A launch film.' };
  const first = bannerDraft('  about boats', one, []);
  expect([words(first.draft), lengths(first.draft)]).toEqual(['A launch film. about boats', [40]]);

  const typed = `${first.draft}, at night`;
  const again = bannerDraft(typed, { ...one, duration: 9 }, [one.text]);
  // The length already held in the draft wins over the banner's: 40 stays although 9 is asked for.
  expect([words(again.draft), lengths(again.draft)]).toEqual(['A launch film. about boats, at night', [40]]);

  // A tool that this build does not have leaves the words alone.
  const unknown = bannerDraft(typed, { ability: 'later', text: one.text }, [one.text]);
  expect(words(unknown.draft)).toBe('A launch film. about boats, at night');

  const other = bannerDraft(typed, { ability: 'length', text: 'A timetable.' }, [one.text]);
  // Only the sentence of the earlier banner is exchanged; "about boats" and ", at night" both
  // stay.
  expect(words(other.draft)).toBe('A timetable. about boats, at night');
});

test('a banner that needs a picture of a person asks for it once', () => {
  const banner = { ability: 'storyboard', photo: true, text: 'Me on deck.' };
  const first = bannerDraft('', banner, []);
  expect(first.photo).toMatchObject({ key: 'person', kind: 'image' });
  const again = bannerDraft(first.draft, banner, [banner.text]);
  // The empty slot of the first draft is taken out and written again, so there is one and not two.
  expect(referencesOf(again.draft, 'slot')).toHaveLength(1);
  expect(again.draft.trim()).toBe(first.draft.trim());
  const other = bannerDraft(first.draft, { ability: 'length', text: 'A timetable.' }, [banner.text]);
  // This banner wants no photo, so the slot goes, as no file was ever put in it.
  expect(referencesOf(other.draft, 'slot')).toEqual([]);
});
