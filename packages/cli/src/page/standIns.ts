import { CAPTURE_ID, FOOTAGE_TAG, SOUND_TAG } from './messages.ts';

/** What the names of elements mean here: media have given way to others, and some canvases are not the film's. */
const found: Record<string, string> = {
  video: `:is(video, ${FOOTAGE_TAG})`,
  audio: `:is(audio, ${SOUND_TAG})`,
  canvas: `canvas:where(:not(#${CAPTURE_ID}, ${FOOTAGE_TAG} > *))`,
};
const nameInSelector = /(?<=^|[\s>+~,(])(?:video|audio|canvas)(?![\w-])/g;
/** Comments, strings and addresses: they may hold any word and any bracket. */
const opaque = /\/\*[^]*?\*\/|"[^"\\\n]*(?:\\[^][^"\\\n]*)*"|'[^'\\\n]*(?:\\[^][^'\\\n]*)*'|url\([^"')]*\)/gi;

/** Lets selectors find what they would in the film's own page. All counts as much as it did. */
export function withStandIns(selectors: string): string {
  return /video|audio|canvas/.test(selectors) ? sheetWithStandIns(`${selectors}{`).slice(0, -1) : selectors;
}

/** The same for the rules of a style sheet. No parser: a browser also uses sheets with mistakes in them. */
export function sheetWithStandIns(css: string): string {
  const bare = css.replace(opaque, (text) => ' '.repeat(text.length));
  let [written, from] = ['', 0];
  for (const { 0: piece, index: start } of bare.matchAll(/[^{};]+/g)) {
    if (bare[start + piece.length] !== '{' || piece.trimStart().startsWith('@')) continue;
    for (const { 0: name, index } of piece.matchAll(nameInSelector)) {
      written += css.slice(from, start + index) + found[name]!;
      from = start + index + name.length;
    }
  }
  return written + css.slice(from);
}
