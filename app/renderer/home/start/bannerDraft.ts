import type { Slot } from '@vantora/studio-contracts/chat/promptReferences.ts';
import {
  pillKeyOf,
  referencesOf,
  tokenPattern,
  withoutPill,
  writePillToken,
} from '../../composer/references/promptReference.ts';
import { splitAbilities } from '../../composer/references/wordsAndTools.ts';
import type { BannerPrefill } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { assetKindOf, assetSlot, holdsFile } from '../../composer/slots/slotWords.ts';
import { abilityById } from '../../composer/tools/abilities.data.ts';
import { abilityToken } from '../../composer/tools/composerTools.ts';

/**
 * The banner's request, followed by what the person had written. What banners have put there before gives way: `earlier`
 * are their words. `photo`: the slot that waits for the person's picture.
 */
export function bannerDraft(now: string, prefill: BannerPrefill, earlier: Iterable<string>) {
  const { duration, photo, text } = prefill;
  const ability = abilityById(prefill.ability);
  const held = referencesOf(now, 'ability').find(({ id }) => id === prefill.ability);
  let { words } = splitAbilities(now);
  const person = referencesOf(words, 'slot').find((slot) => assetKindOf(slot) === 'person');
  // An empty place for a picture is nothing that the person has written.
  if (person && (photo || !holdsFile(person))) words = withoutPill(words, pillKeyOf(person));
  words = withoutFirst(words, earlier).trim();
  const slot: Slot | undefined = photo ? (person ?? assetSlot('person', referencesOf(words, 'slot'))) : undefined;
  const tool =
    ability && abilityToken(ability, ability.length && (held?.seconds ?? duration ?? ability.length.seconds));
  const draft = [tool, slot && writePillToken(slot), text, words].filter(Boolean).join(' ');
  return { draft, photo: slot && !holdsFile(slot) ? slot : undefined };
}

/** Without the first of these texts that is there. Only between tokens: a name inside of one may hold the same words. */
export function withoutFirst(words: string, texts: Iterable<string>): string {
  for (const text of texts) {
    const runs = words.split(tokenPattern);
    const at = runs.findIndex((run) => run.includes(text));
    if (at < 0) continue;
    const [before = '', ...after] = runs[at]!.split(text);
    const left = runs.slice(0, at).join('') + before;
    return `${left.trimEnd()} ${(after.join(text) + runs.slice(at + 1).join('')).trimStart()}`;
  }
  return words;
}
