import { unassigned } from './unicode.data.ts';

/** The first and the last code point after each gap, in order. */
let gaps: { first: number; end: number }[] | undefined;

function readGaps() {
  let at = 0;
  return unassigned.split(' ').map((gap) => {
    const [after = '', length = '1'] = gap.split('.');
    const first = at + Number.parseInt(after, 36);
    at = first + Number.parseInt(length, 36);
    return { first, end: at };
  });
}

const plain = /^[\x20-\x7e]*$/;

/** Whether every computer of today knows the text's letters, and so takes two spellings for one or does not. */
export function isAssigned(text: string): boolean {
  if (plain.test(text)) return true;
  gaps ??= readGaps();
  for (const letter of text) {
    const code = letter.codePointAt(0)!;
    let [low, high] = [0, gaps.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (gaps[middle]!.end > code) high = middle;
      else low = middle + 1;
    }
    // Half of a pair stands for nothing alone.
    if ((gaps[low]?.first ?? Infinity) <= code || (code >= 0xd800 && code < 0xe000)) return false;
  }
  return true;
}

/** Disks of a Mac do not see them. */
const unseen = /[\u200c-\u200f\u202a-\u202e\u206a-\u206f\ufeff]/g;

/** Letter by letter, since the end of a word changes some. Twice, for a capital that is two letters when it is small. */
function fold(letter: string): string {
  if (letter === 'ı') return letter;
  const small = letter.toUpperCase().toLowerCase();
  return small === letter ? small : small.toUpperCase().toLowerCase();
}

/** Equal for two names that some disk takes for one: in other letter case, or with an accent written in another way. */
export function comparisonKey(text: string): string {
  if (plain.test(text)) return text.toLowerCase();
  const letters = Array.from(text.replaceAll(unseen, '').normalize('NFD'), fold);
  return letters.join('').normalize('NFC');
}
