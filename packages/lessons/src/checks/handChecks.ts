/*
 * Both checks look for a sign that the person changed the film themselves. One reads the app's
 * saved steps and keeps those that came after the lesson began. The other compares a position
 * written in the film's pages with the one the lesson names, and passes once they differ.
 */
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { type Check, textIn, unverified, verdict } from './check.ts';
import { findIn } from './film.ts';
import { inlineStyle, rulesFor } from './styleText.ts';

/** What the app does in the person's name, without a hand on the film. */
const notByHand = new Set([
  'Followed the words',
  'Moved files named anew',
  'Took back an unfinished save',
  'Your logo',
]);

const isOfFilm = ({ path }: HistoryStep['files'][number]) => path === FILM_PAGE || path.startsWith('compositions/');

export const handEdit: Check = async ({ startedAt, steps }) => {
  const all = await steps();
  if (!all) return unverified("Couldn't read the app's history for this project.");
  // A step that undoes or restores an earlier one does not count, nor does one that was itself
  // undone later. One film file among those it touched is enough.
  const isByHand = ({ files, label, restoredTo, startedAt: at, undoes, undone, who }: HistoryStep) =>
    who.kind === 'person' &&
    (undoes ?? restoredTo) === undefined &&
    !undone &&
    !notByHand.has(label) &&
    at > startedAt &&
    files.some(isOfFilm);
  return all.some(isByHand)
    ? verdict(true, 'You fixed something by hand.')
    : verdict(false, 'Fix one small thing by hand: select it in the preview or the timeline and change it yourself.');
};

export const moved: Check = ({ film }, parameters) => {
  const [selector, property] = [textIn(parameters, 'selector'), textIn(parameters, 'property', 'top')];
  const was = textIn(parameters, 'was');
  const [found] = findIn(film, selector);
  if (!found) return verdict(false, `${selector} is gone. Bring it back, and move it instead.`);
  const own = inlineStyle(found.element);
  // An inline transform or translate passes at once, before the position is compared.
  if (own.has('transform') || own.has('translate')) return verdict(true, 'It was moved.');
  // Inline styles come last, so `findLast` lets them win over the rules of the page.
  const written = [...rulesFor(found.in.page, found.element.id), own].map((styles) => styles.get(property));
  const now = written.findLast((value) => value !== undefined);
  const bare = (value: string) => value.replaceAll(/\s+/g, '');
  if (now === undefined || bare(now) !== bare(was)) return verdict(true, 'It is no longer where it was.');
  return verdict(false, `It is still at ${property}: ${was}. Move it.`);
};
