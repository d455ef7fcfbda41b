/** Whether what a graphic shows is what somebody says, however it is written. */

const units =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  );
/**
 * The index times ten is the value, so "forty" at index 4 counts 40. The two dashes only fill
 * places 0 and 1; `tokensOf` never returns a dash, so they match no token.
 */
const tens = '- - twenty thirty forty fifty sixty seventy eighty ninety'.split(' ');
const scales: Readonly<Record<string, number>> = { thousand: 1e3, million: 1e6, billion: 1e9, trillion: 1e12 };
const shortScales: Readonly<Record<string, string>> = { k: 'thousand', m: 'million', b: 'billion', bn: 'billion' };

/** Words and numbers without their signs: "$3.5M" is "3.5" and "million". */
export function tokensOf(text: string): string[] {
  // Lower case has to come before the last step, whose pattern knows only small letters: "$3.5M"
  // becomes "$3.5m", then "$3.5 million".
  const plain = text
    .normalize('NFKC')
    .toLowerCase()
    .replaceAll(/[’‘]/g, "'")
    .replaceAll(/(\d)\s?(bn|[bkm])\b/g, (_, digit: string, scale: string) => `${digit} ${shortScales[scale]}`);
  return plain.match(/\d+(?:[.,]\d+)*|[\p{L}\p{M}]+(?:'[\p{L}\p{M}]+)*/gu) ?? [];
}

/**
 * A comma before three digits groups thousands, any other is a decimal point: "1,250" gives 1250
 * and "3,5" gives 3.5. Words give NaN.
 */
const digitsOf = (token: string) =>
  /^\d/.test(token) ? Number(token.replaceAll(/,(?=\d{3})/g, '').replace(',', '.')) : NaN;

const isNumberWord = (token: string) =>
  /^\d/.test(token) ||
  units.includes(token) ||
  tens.includes(token) ||
  token === 'hundred' ||
  Object.hasOwn(scales, token);

/** The numbers that are said in the words. `scaled`: digits can be counted on, as in "3 million". */
export function numbersSaid(words: readonly string[], { scaled = false } = {}): Set<number> {
  const numbers = new Set<number>();
  // `part` is what has been counted since the last scale, `total` what scales have closed off.
  // "two hundred thousand five" runs part 2, part 200, total 200000, part 5, and closes as 200005.
  let number: { total: number; part: number } | undefined;
  const close = () => {
    if (number) numbers.add(number.total + number.part);
    number = undefined;
  };
  const add = (value: number) => {
    number ??= { total: 0, part: 0 };
    number.part += value;
  };
  for (const token of words.flatMap(tokensOf)) {
    const digits = digitsOf(token);
    const [unit, ten] = [units.indexOf(token), tens.indexOf(token)];
    if (Number.isFinite(digits)) {
      close();
      // Scaled, "3 million" opens a number with 3 and ends as 3000000; otherwise 3 is taken at
      // once and "million" finds no open number to multiply.
      if (scaled) add(digits);
      else numbers.add(digits);
    } else if (unit >= 0) add(unit);
    else if (ten >= 2) add(ten * 10);
    else if (token === 'hundred' && number) number.part = (number.part || 1) * 100;
    else if (Object.hasOwn(scales, token) && number) {
      number.total += (number.part || 1) * scales[token]!;
      number.part = 0;
    } else close();
  }
  close();
  return numbers;
}

/** What of the texts nobody says in these words. */
export function unsaidWords(texts: readonly string[], words: readonly string[]): string[] {
  const said = new Set(words.flatMap(tokensOf));
  // Both readings count as said: after "3 million" a graphic may show 3 as well as 3M.
  const numbers = new Set([...numbersSaid(words), ...numbersSaid(words, { scaled: true })]);
  const unsaid = texts.flatMap((text) => [
    ...tokensOf(text).filter((token) => !isNumberWord(token) && !said.has(token)),
    ...[...numbersSaid([text], { scaled: true })].filter((number) => !numbers.has(number)).map(String),
  ]);
  return [...new Set(unsaid)];
}

export const countWords = (text: string): number => text.split(/\s+/).filter(Boolean).length;
