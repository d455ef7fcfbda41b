/** Captions in the texts of a film: a scene for each layer, and in the film's page what shows it. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath, Span } from '@vantora/studio-contracts/units.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { scenePathOf } from '../references/projectPaths.ts';
import { openSource } from '../source/openSource.ts';
import { readClipTiming } from '../timing/clipTiming.ts';
import type { FilmTexts } from '../words/openFilm.ts';
import { buildCaptionLayers, type BuiltLayer, type CaptionDescriptor } from './captionLayers.ts';
import { fillCaptionTemplate, isCaptionPage, replaceCaptionData } from './captionPage.ts';
import { recordingClips } from './recordingClips.ts';
import { wordsAsWritten } from './retypeCaption.ts';

const WORDLESS = 'no-words';

/** Its words as they are said, in seconds of the recording. */
export interface SaidRecording {
  src: ProjectPath;
  words: readonly (Span & { text: string; seat?: number | undefined })[];
  /** Only what the people in these seats say; the others have captions of their own. */
  seats?: readonly number[] | undefined;
  language?: string | undefined;
}

interface CaptionLookPage extends CaptionDescriptor {
  id: string;
  template: string;
}

export interface LaidCaptions {
  html: string;
  files: Record<ProjectPath, string>;
  /** Files of captions that nothing shows any more. */
  removed: ProjectPath[];
  layers: number;
  lines: number;
}

const hostsIn = (page: Pick<HtmlElement, 'querySelectorAll'>) =>
  page.querySelectorAll(`[${CAPTION_ATTRIBUTES.recording}][${ATTRIBUTE.compositionSrc}]`);
const srcOf = (host: HtmlElement) => host.getAttribute(CAPTION_ATTRIBUTES.recording)!;
const fileOf = (host: HtmlElement) => scenePathOf(host.getAttribute(ATTRIBUTE.compositionSrc)!, FILM_PAGE);

const seatsText = (seats: readonly number[] | undefined) => seats?.join(' ') ?? '';
const seatsTextOf = (host: HtmlElement) => host.getAttribute(CAPTION_ATTRIBUTES.seats) ?? '';

export interface Captioned extends Pick<SaidRecording, 'src' | 'seats'> {
  style: string;
}

/** The recordings whose words stand in the picture, and in which look. */
export function captionedIn(html: string): Captioned[] {
  const hosts = hostsIn(parseComposition(html)).toReversed();
  const found = hosts.map((host): [string, Captioned] => {
    const [src, seats] = [srcOf(host), seatsTextOf(host)];
    const style = host.getAttribute(CAPTION_ATTRIBUTES.style) ?? '';
    return [`${src}\n${seats}`, { src, style, ...(seats && { seats: seats.split(' ').map(Number) }) }];
  });
  return [...new Map(found).values()];
}

/** The captions of a recording in a look, in place of those that it has. Null: the film plays none of its words. */
export function layCaptions(texts: FilmTexts, said: SaidRecording, look: CaptionLookPage): LaidCaptions | null {
  const source = openSource(texts.html);
  const root = source.page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  if (!root?.sourceCodeLocation)
    throw new Error("The project's index.html has no composition root to put captions in.");
  const resolution = sizeOf(root);
  const clips = recordingClips(texts, said.src);
  // Captions of everybody take the place of those that some people had for themselves.
  const hosts = hostsIn(source.page).filter(
    (host) => srcOf(host) === said.src && (!said.seats || seatsTextOf(host) === seatsText(said.seats)),
  );
  const words = wordsAsWritten(said.words, hosts);
  const layers = buildCaptionLayers({ ...said, words, clips, descriptor: look, resolution });
  if (layers.length === 0) return null;

  // A host can be led anywhere: only what was written as captions is written over, or goes.
  const isOurs = (host: HtmlElement) => isCaptionPage(texts.files[fileOf(host) ?? ''] ?? '');
  const track = hosts[0] ? readClipTiming(hosts[0]).trackIndex : freeTrack(root);
  const ids = freeIds(texts, source.page.querySelectorAll('[id]'), said.src);
  const files: LaidCaptions['files'] = {};
  const markup: string[] = [];
  for (const [at, layer] of layers.entries()) {
    const host = hosts[at];
    const known = host && isOurs(host) ? host : undefined;
    const id = known?.id || ids.next().value;
    const path = (known && fileOf(known)) ?? `compositions/${id}.html`;
    files[path] = fillCaptionTemplate(look.template, layer, id);
    const attributes = {
      id,
      class: 'clip',
      [ATTRIBUTE.compositionId]: id,
      [ATTRIBUTE.compositionSrc]: path,
      ...timesOf(layer),
      [ATTRIBUTE.trackIndex]: String(track),
      [ATTRIBUTE.trackKind]: 'captions',
      [ATTRIBUTE.label]: 'Captions',
      [CAPTION_ATTRIBUTES.style]: look.id,
      [CAPTION_ATTRIBUTES.recording]: said.src,
      [CAPTION_ATTRIBUTES.layer]: String(at + 1),
      ...(said.seats && { [CAPTION_ATTRIBUTES.seats]: seatsText(said.seats) }),
      [ATTRIBUTE.width]: String(resolution.width),
      [ATTRIBUTE.height]: String(resolution.height),
    };
    if (host) for (const [name, value] of Object.entries(attributes)) source.setAttribute(host, name, value);
    else markup.push(markupOf({ ...attributes, style: 'position: absolute; inset: 0' }));
    if (host) source.setAttribute(host, ATTRIBUTE.hidden, null);
  }
  const stale = hosts.slice(layers.length);
  const removed = hosts.flatMap((host) => {
    const path = fileOf(host);
    return path !== null && isOurs(host) && !Object.hasOwn(files, path) ? [path] : [];
  });
  for (const host of stale) source.remove(host);
  if (markup.length > 0) source.insertInside(root, markup.map((host) => `  ${host}\n    `).join(''));
  const lines = layers.reduce((sum, { data }) => sum + data.segments.length, 0);
  return { html: source.text(), files, removed, layers: layers.length, lines };
}

/** Takes away the captions of a recording; answers the page, and their files. */
export function removeCaptions(
  texts: FilmTexts,
  src: ProjectPath,
  /** Those of these groups stay. */
  kept: readonly (readonly number[])[] = [],
): Pick<LaidCaptions, 'html' | 'removed'> {
  const source = openSource(texts.html);
  const gone = hostsIn(source.page).filter(
    (host) => srcOf(host) === src && !kept.some((seats) => seatsText(seats) === seatsTextOf(host)),
  );
  const removed = gone.flatMap((host) => {
    const path = fileOf(host);
    return path !== null && isCaptionPage(texts.files[path] ?? '') ? [path] : [];
  });
  for (const host of gone) source.remove(host);
  return { html: source.text(), removed };
}

/**
 * The same captions for the film as it is now. Null where they cannot follow: the look's file is gone or was written
 * anew, or the words need more layers than there are.
 */
export function refitCaptions(
  texts: FilmTexts,
  said: SaidRecording,
  look: CaptionDescriptor,
): Pick<LaidCaptions, 'html' | 'files'> | null {
  const source = openSource(texts.html);
  const hosts = hostsIn(source.page).filter(
    (host) => srcOf(host) === said.src && seatsTextOf(host) === seatsText(said.seats),
  );
  if (!hosts[0]) return null;
  const resolution = sizeOf(hosts[0]);
  const clips = recordingClips(texts, said.src);
  const words = wordsAsWritten(said.words, hosts);
  const layers = buildCaptionLayers({ ...said, words, clips, descriptor: look, resolution });
  if (layers.length > hosts.length) return null;

  const files: LaidCaptions['files'] = {};
  for (const [at, host] of hosts.entries()) {
    const layer = layers[at];
    const path = fileOf(host) ?? '';
    const data = layer?.data ?? { version: 1, displayMode: 'full', resolution, segments: [] };
    const page = replaceCaptionData(texts.files[path] ?? '', data);
    if (page === null) return null;
    if (page !== texts.files[path]) files[path] = page;
    // A layer without words keeps its place: they may be put back. What a person has hidden stays so.
    const hidden = host.getAttribute(ATTRIBUTE.hidden);
    if (!layer && hidden === null) source.setAttribute(host, ATTRIBUTE.hidden, WORDLESS);
    if (layer && hidden === WORDLESS) source.setAttribute(host, ATTRIBUTE.hidden, null);
    if (layer) for (const [name, value] of Object.entries(timesOf(layer))) source.setAttribute(host, name, value);
  }
  return { html: source.text(), files };
}

const timesOf = ({ start, end }: BuiltLayer) => ({
  [ATTRIBUTE.start]: String(start),
  [ATTRIBUTE.duration]: String(Math.round((end - start) * 1000) / 1000),
});

function sizeOf(element: HtmlElement) {
  const [width, height] = [ATTRIBUTE.width, ATTRIBUTE.height].map((name) => Number(element.getAttribute(name)));
  return { width: width || 1920, height: height || 1080 };
}

const freeTrack = (root: HtmlElement) =>
  Math.max(-1, ...root.querySelectorAll(`[${ATTRIBUTE.trackIndex}]`).map((one) => readClipTiming(one).trackIndex)) + 1;

function* freeIds({ files }: FilmTexts, named: readonly HtmlElement[], src: ProjectPath): Generator<string, never> {
  const stem = src.replace(/^.*\//, '').replace(/\.[^.]*$/, '');
  const name = `captions-${
    stem
      .toLowerCase()
      .replaceAll(/[^a-z\d]+/g, '-')
      .replaceAll(/^-|-$/g, '') || 'film'
  }`;
  const taken = new Set(named.map(({ id }) => id));
  for (let number = 1; ; number += 1) {
    const id = number === 1 ? name : `${name}-${number}`;
    if (!taken.has(id) && !Object.hasOwn(files, `compositions/${id}.html`)) yield id;
  }
}

function markupOf(attributes: Record<string, string>): string {
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
  return `<div${written.join('')}></div>`;
}
