/** The page of a caption look, with a film's words in it. */
import { CONTRACT_VERSION, type CaptionData } from '@vantora/studio-contracts/words/captionData.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { openSource } from '../source/openSource.ts';
import type { BuiltLayer } from './captionLayers.ts';

const CONTRACT = `<meta name="caption-contract" content="${CONTRACT_VERSION}"`;
const DATA = /(<script type="application\/json" class="caption-data">)[^<]*(<\/script>)/;

/** Whatever answers in place of the maker's service, as the sign-in page of a hotel, has no such marks. */
export const isCaptionTemplate = (html: string): boolean =>
  html.includes(CONTRACT) && html.includes(ATTRIBUTE.compositionId) && /<\/head>/i.test(html);

/** Such a file was written here, and may be written anew or go. */
export const isCaptionPage = (html: string): boolean => isCaptionTemplate(html) && DATA.test(html);

/** The words come from recordings, and with films of others: none may end the script that they stand in. */
const dataText = (data: CaptionData) => JSON.stringify(data).replaceAll('<', String.raw`\u003c`);

export function fillCaptionTemplate(template: string, { start, end, data }: BuiltLayer, id: string): string {
  const { width, height } = data.resolution;
  const sized = template
    .replaceAll('width: 1920px', `width: ${width}px`)
    .replaceAll('height: 1080px', `height: ${height}px`);
  const source = openSource(sized);
  const root = source.page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  if (!root) throw new Error('The caption template has no composition.');
  source.setAttribute(root, ATTRIBUTE.compositionId, id);
  source.setAttribute(root, ATTRIBUTE.width, String(width));
  source.setAttribute(root, ATTRIBUTE.height, String(height));
  source.setAttribute(root, ATTRIBUTE.duration, String(Math.round((end - start) * 1000) / 1000));
  const written = `<script type="application/json" class="caption-data">${dataText(data)}</script>\n  `;
  return source.text().replace(/<\/head>/i, (head) => written + head);
}

/** Null for a page that has none. */
export function readCaptionData(page: string): Pick<CaptionData, 'segments'> | null {
  const [tag = '', opening = '', closing = ''] = DATA.exec(page) ?? [];
  try {
    const data = JSON.parse(tag.slice(opening.length, tag.length - closing.length)) as CaptionData;
    return Array.isArray(data.segments) ? data : null;
  } catch {
    return null;
  }
}

/** Null for a page that has no place for them. */
export const replaceCaptionData = (page: string, data: CaptionData): string | null =>
  DATA.test(page)
    ? page.replace(DATA, (_, opening: string, closing: string) => opening + dataText(data) + closing)
    : null;
