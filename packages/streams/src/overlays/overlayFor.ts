/*
 * Decides which card a clip gets, and in which accent. A choice that fits is kept; one that needs
 * a camera gives way, without one, to its family's entry in LOWER_OF; otherwise the clip index
 * picks in turn.
 */
import { BASIC, CATALOG, LOWER_OF, overlayChoiceOf } from '@vantora/studio-contracts/streams/overlays.data.ts';
import { basicCard, type CardMember, headlineCards } from './cards.ts';
import { techCards } from './techCards.ts';

const members: Readonly<Record<string, CardMember>> = { ...headlineCards, ...techCards, [BASIC]: basicCard };

const inTurn = CATALOG.filter(({ id }) => id !== BASIC);
const withCamera = inTurn.filter(({ slot }) => slot === 'seam').map(({ id }) => id);
const withoutCamera = inTurn.filter(({ slot }) => slot === 'lower').map(({ id }) => id);

/** The card of a clip. Left to the app, no two clips in a row look the same. */
export function overlayFor(
  choice: string,
  { clipIndex, hasCam }: { clipIndex: number; hasCam: boolean },
): { id: string; member: CardMember; accent: string } {
  const id = idFor(overlayChoiceOf(choice), clipIndex, hasCam);
  const member = members[id]!;
  // With five accents, clip 6 gets index 6 % 5 = 1, the second colour.
  const accent = id === BASIC ? member.accents[0]! : member.accents[clipIndex % member.accents.length]!;
  return { id, member, accent };
}

function idFor(choice: string, clipIndex: number, hasCam: boolean): string {
  if (choice === BASIC) return BASIC;
  const entry = CATALOG.find(({ id }) => id === choice);
  const fits = entry && (hasCam || entry.slot === 'lower');
  // An unknown choice has no entry, so this stays undefined and the turn below decides.
  const picked = fits ? entry.id : entry && LOWER_OF[entry.family];
  const turn = hasCam ? withCamera : withoutCamera;
  return picked ?? turn[clipIndex % turn.length]!;
}
