/*
 * Builds the page for a few words in capitals over the clip, leaving the document and the exit to
 * the shared page builder.
 */
import { anton } from './cards.ts';
import { esc, fitSize } from './captionText.ts';
import { compositionFile } from './compositionFile.ts';

/** A few large words over the moment itself. */
export function punchlineFile({
  camH,
  compositionId,
  text,
}: {
  text: string;
  camH: number;
  compositionId: string;
}): string {
  // Comes before the sizing, since capitals can be longer: "ß" becomes "SS".
  const shown = text.toUpperCase();
  // The 900 stays inside the box of 960, which leaves room for the stroke around the letters.
  const size = fitSize(shown, { max: 104, width: 900, height: 180, lineHeight: 1.05, glyph: 0.62 });
  return compositionFile({
    id: compositionId,
    fonts: [anton],
    css: `.words { position: absolute; left: 60px; top: ${camH ? camH + 70 : 570}px; width: 960px; height: 180px; display: grid; place-items: center; text-align: center;
      font: ${size}px/1.05 "Anton", Impact, sans-serif; color: #fff; -webkit-text-stroke: 12px #000; paint-order: stroke fill; text-wrap: balance; }`,
    body: `<div class="words">${esc(shown)}</div>`,
    script:
      'intro.fromTo(".words", { y: 24, opacity: 0 }, { y: 0, opacity: 1, duration: 0.15, ease: "power2.out" }, 0);',
    intro: 0.15,
  });
}
