/*
 * Lays a card, and a punchline if one is asked for, over a film's HTML, and returns the page texts
 * and font paths for the caller to write. The film page itself gets only empty divs that point to
 * separate composition pages, so the folder names and clip number in the divs must match those of
 * the pages built further down. Layers from an earlier run are taken out before new ones go in,
 * and the film's text is read after both steps.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { channelAddress } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { clipFrame } from '../clips/clipFrame.ts';
import { anton } from '../overlays/cards.ts';
import { compositionFile, showSeconds } from '../overlays/compositionFile.ts';
import { overlayFor } from '../overlays/overlayFor.ts';
import { punchlineFile } from '../overlays/punchline.ts';

export interface OverlayRequest {
  choice: string;
  /** From 0. */
  clipIndex: number;
  camH: number;
  caption: string;
  channel: string | null;
  punchline: { text: string; from: Seconds; to: Seconds } | null;
}

interface LaidOverlay {
  /** The film's page first. */
  pages: { path: ProjectPath; text: string }[];
  /** Fonts beside them, by where they go. */
  fonts: { path: ProjectPath; file: string }[];
}

/** The film with its card and its punchline. Laid again, they take the place of those before. */
export function layOverlay(html: string, request: OverlayRequest): LaidOverlay {
  const { camH, caption, channel, choice, clipIndex, punchline } = request;
  const source = openSource(html);
  // Laid divs carry this attribute too. They go inside the root, so the first match in document
  // order is still the film's own composition.
  const root = source.page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  if (!root?.sourceCodeLocation) throw new Error('The stream clip project has no composition.');
  const filmSeconds = Number(root.getAttribute(ATTRIBUTE.duration));
  const { accent, member } = overlayFor(choice, { clipIndex, hasCam: camH > 0 });
  const { fonts = [], intro } = member;
  const number = clipIndex + 1;
  // Clip index 0 gives `overlays/clip-1` and `punchlines/clip-1`.
  const folderOf = (name: string) => `${name}s/clip-${number}`;

  // Each layer is cut to the film's length. In a film of 20 seconds, a punchline from 18 to 25
  // lasts 2 seconds, and one from 21 comes out at -1 and is dropped.
  const laid = [
    { name: 'overlay', label: 'Overlay', start: 0, end: showSeconds + intro },
    ...(punchline ? [{ name: 'punchline', label: 'Punchline', start: punchline.from, end: punchline.to }] : []),
  ]
    .map((one) => ({ ...one, duration: Math.min(filmSeconds, one.end) - one.start }))
    .filter(({ duration }) => duration > 0);
  for (const id of ['stream-overlay', 'stream-punchline']) {
    const before = source.page.getElementById(id);
    if (before?.sourceCodeLocation) source.remove(before);
  }
  for (const [at, { duration, label, name, start }] of laid.entries()) {
    const attributes = {
      id: `stream-${name}`,
      [ATTRIBUTE.compositionId]: `stream-${name}-${number}`,
      [ATTRIBUTE.compositionSrc]: `${folderOf(name)}/index.html`,
      [ATTRIBUTE.start]: rounded(start),
      [ATTRIBUTE.duration]: rounded(duration),
      [ATTRIBUTE.trackIndex]: String(10 + at),
      [ATTRIBUTE.label]: label,
      [ATTRIBUTE.width]: String(clipFrame.width),
      [ATTRIBUTE.height]: String(clipFrame.height),
      style: 'position: absolute; inset: 0',
    };
    const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeAttribute(value, '"')}"`);
    source.insertInside(root, `  <div${written.join('')}></div>\n    `);
  }

  const card = member.build({
    ...{ accent, camH, caption },
    ...(channel !== null && { channel, source: channelAddress(channel) }),
  });
  const id = `stream-overlay-${number}`;
  const files = fonts.map(({ file }) => ({ path: `${folderOf('overlay')}/${file}`, file }));
  const pages = [
    { path: FILM_PAGE, text: source.text() },
    { path: `${folderOf('overlay')}/index.html`, text: compositionFile({ ...card, id, fonts, intro }) },
  ];
  // Two layers mean that the punchline outlived the filter. Without this check, a dropped one
  // would still get a page and a font that no div points to.
  if (punchline && laid.length > 1) {
    const text = punchlineFile({ text: punchline.text, camH, compositionId: `stream-punchline-${number}` });
    pages.push({ path: `${folderOf('punchline')}/index.html`, text });
    files.push({ path: `${folderOf('punchline')}/${anton.file}`, file: anton.file });
  }
  return { pages, fonts: files };
}

/**
 * Whole milliseconds keep floating-point tails out of the attributes: 3.3 - 1.1 is written as 2.2.
 */
const rounded = (seconds: Seconds) => String(Math.round(seconds * 1000) / 1000);
