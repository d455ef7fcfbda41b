import { openSource } from './openSource.ts';

const OWN_SHEET_ATTR = 'data-vna-studio-fonts';

export interface FontFace {
  family: string;
  /** As the page is to name the file. */
  address: string;
  weight?: number;
  style?: 'normal' | 'italic';
}

/** A name as a style sheet says it; nothing in it can end the text or the sheet. */
export const cssText = (text: string): string =>
  `"${text.replaceAll(/["\\<\n\r]/g, (character) => `\\${character.codePointAt(0)!.toString(16)} `)}"`;

/** The page with a rule for each face whose file it does not name yet. */
export function addFontFaces(html: string, faces: readonly FontFace[]): string {
  const rules = faces
    .filter(({ address }) => !html.includes(`url(${cssText(address)})`))
    .map(({ family, address, weight, style }) => {
      const more = `${weight ? ` font-weight: ${weight};` : ''}${style === 'italic' ? ' font-style: italic;' : ''}`;
      return `@font-face { font-family: ${cssText(family)}; src: url(${cssText(address)});${more} }`;
    });
  if (rules.length === 0) return html;
  const { page } = openSource(html);
  // A sheet of its own, one for all faces: an `@import` must stay first in the author's.
  const ownEnd = page.querySelector(`style[${OWN_SHEET_ATTR}]`)?.sourceCodeLocation?.endTag?.startOffset;
  if (ownEnd !== undefined) return `${html.slice(0, ownEnd).trimEnd()}\n${rules.join('\n')}\n${html.slice(ownEnd)}`;
  const beside = page.querySelector('style') ?? page.querySelector('[data-composition-id]');
  const at = beside?.sourceCodeLocation?.startOffset ?? html.length;
  const indent = /\n[ \t]*$/.exec(html.slice(0, at))?.[0] ?? '\n';
  return `${html.slice(0, at)}<style ${OWN_SHEET_ATTR}="true">\n${rules.join('\n')}\n</style>${indent}${html.slice(at)}`;
}
