import { FOOTAGE_TAG, SOUND_TAG } from './messages.ts';

/** The words "video" and "audio" where they mean the element. */
const mediaInSelector = /(?<=^|[\s>+~,(])(?:video|audio)(?![\w-])/g;
/** Comments, strings and addresses: they may hold any word and any bracket. */
const opaque = /\/\*[^]*?\*\/|"[^"\\\n]*(?:\\[^][^"\\\n]*)*"|'[^'\\\n]*(?:\\[^][^'\\\n]*)*'|url\([^"')]*\)/gi;

/** Lets selectors find what stands in the place of media; it counts as much as the element's own name. */
export function withStandIns(selectors: string): string {
  return /video|audio/.test(selectors) ? sheetWithStandIns(`${selectors}{`).slice(0, -1) : selectors;
}

/** The same for the rules of a style sheet. No parser: a browser also uses sheets with mistakes in them. */
export function sheetWithStandIns(css: string): string {
  const bare = css.replace(opaque, (text) => ' '.repeat(text.length));
  let [written, from] = ['', 0];
  for (const { 0: piece, index: start } of bare.matchAll(/[^{};]+/g)) {
    if (bare[start + piece.length] !== '{' || piece.trimStart().startsWith('@')) continue;
    for (const { 0: name, index } of piece.matchAll(mediaInSelector)) {
      written += `${css.slice(from, start + index)}:is(${name}, ${name === 'video' ? FOOTAGE_TAG : SOUND_TAG})`;
      from = start + index + name.length;
    }
  }
  return written + css.slice(from);
}
