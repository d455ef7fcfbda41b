import { escapeText } from '@vantora/core/source/patchElement.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Box, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { basename } from 'node:path';
import { contrast } from '../look/lab.ts';
import { cardPlace, type Layer, type Layout, percent, templates } from './templates.ts';

/** What a graphic is drawn from; with none of these, from the app's own template. */
export interface RenderEntry {
  /** A sub-composition, and the values of its variables. */
  mount?: { src: ProjectPath; vars: Record<string, unknown> };
  picture?: ProjectPath;
  pending?: { what: 'picture' | 'moment' | 'cutout'; title: string; sub: string; marker?: string };
  /** The person alone, who stands before the words. `style` and `more`: as the camera's own clip has them. */
  matte?: { src: ProjectPath; mediaStart: number; style: string; more: string };
}

export interface GraphicLayout extends Layout, EpisodeSpan, Size {
  /** The lanes of the graphic, and of what stands before it. */
  lane: number;
  matteLane: number;
  z: number;
  /** How bright the picture is there, from 0 to 1. */
  luma: number;
  /** How far up a ready-made scene must go to leave the film's foot to captions, in percent of its height. */
  lift: number;
}

const isVideo = (path: ProjectPath) => /\.(?:mp4|m4v|mov|webm|mkv)$/i.test(path);

const attributes = (values: Record<string, string | number>) =>
  Object.entries(values)
    .map(([name, value]) => ` ${name}="${escapeAttribute(String(value), '"')}"`)
    .join('');

/** From the page of all graphics; a sign such as # would end the address. */
const addressOf = (path: ProjectPath) => `../${path.split('/').map(encodeURIComponent).join('/')}`;

const seconds = (value: number) => Math.round(value * 1000) / 1000;

export function drawGraphic(
  entry: RenderEntry,
  graphic: Graphic,
  layout: GraphicLayout,
  faces: readonly Box[],
  chapterLabel: string,
): { html: string; layers: Layer[] } {
  const { dom, end, height, lane, look, matteLane, portrait, start, width, z } = layout;
  const self: Layer = { selector: `#${dom}`, i: 0 };
  const times = { 'data-start': seconds(start), 'data-duration': seconds(end - start) };
  const known = { 'data-graphic': graphic.id, 'data-kind': graphic.kind, 'data-label': nameOf(graphic) };
  const clip = { id: dom, ...times, 'data-track-index': lane, ...known };
  const element = (classes: string, style: string, inner: string, more: Record<string, string> = {}) =>
    `<div${attributes({ ...clip, class: `clip g ${classes}`, style: `${style && `${style};`}z-index:${z}`, ...more })}>${inner}</div>`;

  if (entry.mount) {
    const { src, vars } = entry.mount;
    const { accent, panel, text } = look;
    // The app's own blocks know the same colours by other names.
    const values = { ...vars, accent, panel, text, ground: panel, ink: text };
    const mount = {
      'data-composition-src': src,
      'data-composition-id': basename(src, '.html'),
      'data-width': width,
      'data-height': height,
      'data-variable-values': JSON.stringify(values),
      style: `position:absolute;left:0;top:${graphic.source.catalog && layout.lift ? `-${layout.lift}%` : 0};width:100%;height:100%;z-index:${z}`,
    };
    return { html: `<div${attributes({ ...clip, ...mount })}></div>`, layers: [] };
  }
  if (entry.picture !== undefined) {
    // Whoever sits in one half of the picture leaves the other one free.
    const isSplit = !portrait && faces.length > 0 && Math.min(...faces.map(({ x }) => x)) >= 0.5;
    const style = isSplit ? '' : `${cardPlace(portrait, faces, 44)};aspect-ratio:16/9`;
    const look = { class: `clip g ${isSplit ? 'g-half' : 'g-picture'}`, style: `${style && `${style};`}z-index:${z}` };
    const media = attributes({ ...clip, src: addressOf(entry.picture), ...look });
    return {
      html: isVideo(entry.picture) ? `<video${media} muted playsinline></video>` : `<img${media} alt="">`,
      layers: [self],
    };
  }
  if (entry.pending) {
    const { marker, sub, title, what } = entry.pending;
    const inner = `${icons[what]}<b>${escapeText(title)}</b><span>${escapeText(sub)}</span>`;
    const style = `${cardPlace(portrait, faces, 34)};aspect-ratio:16/9`;
    return { html: element('g-pending', style, inner, { 'data-placeholder': marker ?? what }), layers: [self] };
  }
  if (entry.matte) {
    const { matte } = entry;
    const words = (graphic.text ?? '').split(/\s+/).filter(Boolean);
    const spans = words.map(
      (word, at) => `<span id="${dom}-w${at}" data-layout-allow-occlusion>${escapeText(word)}</span>`,
    );
    const ground = greyOf(layout.luma);
    const colour = contrast(look.text, ground) > contrast(look.panel, ground) ? look.text : look.panel;
    const middle = faces.length ? faces.reduce((sum, { width: w, x }) => sum + x + w / 2, 0) / faces.length : 0.5;
    const left = Math.min(28, Math.max(0, middle * 100 - 36));
    const place = portrait ? 'left:0;top:7%;width:100%' : `left:${percent(left)};top:5%;width:72%`;
    // A long word is set smaller, so that none of it is cut off.
    const longest = Math.max(...words.map((word) => word.length));
    const size = Math.min(portrait ? 25 : 15, (portrait ? 94 : 72) / (longest * 0.62));
    const own = { 'data-media-start': seconds(matte.mediaStart), 'data-matte-of': graphic.id };
    const person = attributes({
      id: `${dom}-matte`,
      class: 'clip g g-matte',
      src: addressOf(matte.src),
      ...times,
      'data-track-index': matteLane,
      ...own,
      style: `${matte.style && `${matte.style};`}z-index:${z + 1}`,
    });
    return {
      html: `${element('g-behind', `${place};color:${colour};font-size:${Math.round(size * 10) / 10}cqw`, spans.join(' '))}\n      <video${person}${matte.more} muted playsinline></video>`,
      layers: words.map((_, at) => ({ selector: `#${dom}-w${at}`, i: at })),
    };
  }
  const labelled = graphic.kind === 'chapter' && !graphic.label?.trim() ? { ...graphic, label: chapterLabel } : graphic;
  const drawn = templates[graphic.kind]!(labelled, layout, faces);
  return { html: element(drawn.look, drawn.style, drawn.inner), layers: drawn.layers };
}

/** As pages and progress call it. */
export const nameOf = ({ figures, items, kind, label, text }: Graphic): string =>
  text?.trim() || items?.join(', ') || figures?.map((figure) => figure.label).join(', ') || label?.trim() || kind;

function greyOf(luma: number): string {
  const value = Math.round(luma * 255)
    .toString(16)
    .padStart(2, '0');
  return `#${value.repeat(3)}`;
}

const icon = (path: string) =>
  `<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${path}</svg>`;

const icons = {
  picture: icon(
    '<rect x="3" y="5" width="18" height="14" rx="2"/><path d="m3 16 5-5 5 5 3-3 5 5"/><circle cx="16" cy="9.5" r="1.2"/>',
  ),
  moment: icon('<path d="M12 3v5M12 16v5M3 12h5M16 12h5M6 6l3 3M15 15l3 3M18 6l-3 3M9 15l-3 3"/>'),
  cutout: icon('<circle cx="12" cy="8" r="3.5"/><path d="M5 20c.6-4 3.4-6 7-6s6.4 2 7 6" stroke-dasharray="2.5 2.5"/>'),
};
