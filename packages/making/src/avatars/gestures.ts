/*
 * Turns the gestures wished for into ones that suit the delivery, placed at character offsets in
 * the script. Wishes that don't fit are left out silently.
 */
import type { Delivery } from '@vantora/studio-contracts/making/avatarWish.ts';
import type { AvatarRequest } from '@vantora/studio-contracts/making/creations.ts';

export interface Gesture {
  kind: string;
  /** Where its word begins in the script. */
  start: number;
  word: string;
}

const calm = ['nod', 'tilt', 'smile'];
const lively = [...calm, 'open_hands', 'point', 'count'];
/** What suits how something is said. */
const performances: Record<Delivery, readonly string[]> = {
  auto: lively,
  friendly: lively,
  confident: ['nod', 'open_hands', 'point', 'count'],
  casual: [...calm, 'open_hands', 'shrug'],
  sincere: [...calm, 'hand_on_heart'],
};
/**
 * Keys are lower case, as the lookup lowers the wish first. A name not listed here is tried as it
 * stands.
 */
const otherNames: Record<string, string> = {
  ...{ hands: 'open_hands', 'open hands': 'open_hands', pointing: 'point', counting: 'count' },
  ...{ heart: 'hand_on_heart', 'hand on heart': 'hand_on_heart', nodding: 'nod', smiling: 'smile' },
};
const never = new Set('a an the and or but of to in on at is are was it its i you we they'.split(' '));

/** Those that the style has, on words that can carry one, in the order in which they are made. */
export function gesturesOf({ gestures = [], style }: NonNullable<AvatarRequest['enhance']>, script: string): Gesture[] {
  // Words with an inner apostrophe or hyphen stay whole, such as "don't" and "well-known".
  const words = [...script.matchAll(/[\p{L}\p{N}]+(?:['’-][\p{L}\p{N}]+)*/gu)];
  return gestures
    .flatMap(({ gesture, word }) => {
      const name = gesture.trim().toLowerCase();
      const kind = otherNames[name] ?? name;
      // The first occurrence counts. In "We grow fast", a wish on "Fast" gives `start` 8 and
      // `word` "fast".
      const at = words.findIndex(([said]) => said.toLowerCase() === word.toLowerCase());
      // `at > 0` leaves out both a word that isn't in the script (-1) and the opening word (0).
      const isMade = performances[style].includes(kind) && at > 0 && !never.has(word.toLowerCase());
      return isMade ? [{ kind, start: words[at]!.index, word: words[at]![0] }] : [];
    })
    .toSorted((one, other) => one.start - other.start);
}
