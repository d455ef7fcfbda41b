/** Longer names are cut between words. */
const mostLetters = 32;
/** Words that no name ends with. */
const dangling = new Set(
  'a an the of for with and or in on at to from by about as is are that this my our your make please video film'.split(
    ' ',
  ),
);
const knownEndings = new Set(
  'com org net io co ai app dev tv me info eu uk de fr es it nl se no dk fi ch at be'.split(' '),
);

/** The first words of a request, until the film gets a better name. */
export function projectNameFromWords(text: string): string {
  const words = text
    .replaceAll(/\b(?:https?:\/\/(?:www\.)?|www\.)([^\s/?#]+)\S*/gi, '$1')
    .replaceAll(/[^\p{L}\p{M}\p{N}\s'’-]/gu, ' ')
    .split(/\s+/)
    // A dash between words, or before the items of a list, is none of them.
    .filter((word) => /[\p{L}\p{N}]/u.test(word));
  const name: string[] = [];
  for (const word of words) {
    if (name.length > 0 && [...name, word].join(' ').length > mostLetters) {
      // "20" of "20 seconds".
      if (/^\d+$/.test(name.at(-1)!)) name.pop();
      break;
    }
    name.push(word.slice(0, mostLetters));
  }
  while (name.length > 0 && dangling.has(name.at(-1)!.toLowerCase())) name.pop();
  const joined = name.join(' ');
  return joined ? joined.charAt(0).toUpperCase() + joined.slice(1) : 'Untitled';
}

/** "https://www.holm-ferries.co.uk/times" is "Holm Ferries". */
export function siteNameFromText(text: string): string | undefined {
  for (const [address, scheme, host] of text.matchAll(/(https?:\/\/|www\.)?((?:[\p{L}\p{N}_-]+\.)+\p{L}{2,})/giu)) {
    const labels = host!.replace(/^www\./i, '').split('.');
    const ending = labels.pop()!.toLowerCase();
    if (!scheme && !/^www\./i.test(address) && !knownEndings.has(ending)) continue;
    if (labels.length > 1 && /^(?:co|com|org|net|ac|gov)$/i.test(labels.at(-1)!)) labels.pop();
    const words = (labels.at(-1) ?? '').split(/[-_]+/).filter(Boolean);
    if (words.length > 0) return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
  }
  return undefined;
}
