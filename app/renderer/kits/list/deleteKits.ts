/*
 * Deletes kits and tells the outcome in one notice. deleteKitsAndSay runs removeKits, has
 * deletionWords turn its three lists into text and says it, as an error if a kit was kept.
 */
import { removeKits, type RemovedKits } from '../kitStore.ts';

type NameOf = (id: string) => string;

const listed = new Intl.ListFormat('en');

/** What is told of it, in a sentence or two; nothing where there is nothing to tell. */
export function deletionWords({ already, deleted, kept }: RemovedKits, nameOf: NameOf): string {
  // Decides if a kept kit needs naming: asked for alone, its reason is enough; among several, its
  // name goes before the reason.
  const asked = already.length + deleted.length + kept.length;
  const [first] = kept;
  const pieces = [
    already.length > 0 &&
      `${listed.format(already.map(nameOf))} ${already.length === 1 ? 'was' : 'were'} already deleted.`,
    kept.length === 1 && (asked > 1 ? `${nameOf(first!.id)}: ${first!.why}` : first!.why),
    kept.length > 1 && `Couldn't delete ${kept.length} kits.`,
  ].filter(Boolean);
  if (deleted.length === 0) return pieces.join(' ');
  const gone = `Deleted ${deleted.length === 1 ? nameOf(deleted[0]!) : `${deleted.length} brand kits`}`;
  // With two deleted and one kept: "Deleted 2 brand kits. Name: reason".
  return pieces.length > 0 ? `${gone}. ${pieces.join(' ')}` : gone;
}

export async function deleteKitsAndSay(
  ids: readonly string[],
  nameOf: NameOf,
  say: (words: string, tone: 'info' | 'error') => void,
): Promise<RemovedKits> {
  // The names go with the kits.
  const names = new Map(ids.map((id) => [id, nameOf(id)]));
  const outcome = await removeKits(ids);
  const words = deletionWords(outcome, (id) => names.get(id)!);
  if (words) say(words, outcome.kept.length > 0 ? 'error' : 'info');
  return outcome;
}
