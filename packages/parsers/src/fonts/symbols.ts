import { viewOf } from './sfnt.ts';

/** A text font has its letters among the first, a large one tens of thousands of signs behind them. */
const MOST_READ = 4_000;
const SHOWN = 24;

/** The first signs of a font that has more signs than letters, as fonts of icons do; nothing for any other. */
export function symbolsOf(cmap: Uint8Array): string | undefined {
  const signs = charactersOf(cmap).filter((character) => /[\p{L}\p{Co}\p{So}\p{Sm}]/u.test(character));
  const symbols = signs.filter((character) => !/\p{L}/u.test(character));
  return symbols.length > signs.length / 2 ? symbols.slice(0, SHOWN).join('') : undefined;
}

function charactersOf(cmap: Uint8Array): string[] {
  const characters: string[] = [];
  for (const [first, last] of rangesOf(cmap)) {
    for (let code = first; code <= last && characters.length < MOST_READ; code += 1)
      characters.push(String.fromCodePoint(code));
  }
  return characters;
}

/** The widest table of those for Unicode: format 12 holds all of it, format 4 what has two bytes. */
function rangesOf(cmap: Uint8Array): [first: number, last: number][] {
  if (cmap.length < 4) return [];
  const view = viewOf(cmap);
  const tables = Array.from({ length: view.getUint16(2) }, (_, at) => view.getUint32(4 + at * 8 + 4));
  const tableOf = (format: number) => tables.find((offset) => view.getUint16(offset) === format);
  const whole = tableOf(12);
  if (whole !== undefined) {
    const groups = Math.min(view.getUint32(whole + 12), MOST_READ);
    return Array.from({ length: groups }, (_, at) => [
      view.getUint32(whole + 16 + at * 12),
      Math.min(view.getUint32(whole + 20 + at * 12), 0x10_ff_ff),
    ]);
  }
  const short = tableOf(4);
  if (short === undefined) return [];
  const bytes = view.getUint16(short + 6);
  return Array.from({ length: bytes / 2 }, (_, at): [number, number] => [
    view.getUint16(short + 16 + bytes + at * 2),
    view.getUint16(short + 14 + at * 2),
  ]).filter(([first]) => first !== 0xff_ff);
}
