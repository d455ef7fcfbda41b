/** What the rows of the style section read out of styles, and what they write. */
import { insetClipPath, parseInsetClipPath, type Insets } from '@vantora/core/contract/crop.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

/** Null for what is no length in pixels. */
export function pixelsOf(text: string | undefined): number | null {
  const [, number] = /^\s*(-?[\d.]+)(?:px)?\s*$/.exec(text ?? '') ?? [];
  return number === undefined || Number.isNaN(Number(number)) ? null : Number(number);
}
const inPixels = (value: number) => `${Math.round(value * 100) / 100}px`;

/** A line without a width is not seen, and neither is one without a style. */
export function strokeStyles(width: number, style: string): Record<string, string> {
  if (width <= 0 || style === 'none') return { 'border-width': '0px', 'border-style': 'none' };
  return { 'border-width': inPixels(width), 'border-style': style };
}

export const SHADOWS = {
  none: 'none',
  soft: '0px 8px 24px 0px rgba(0, 0, 0, 0.18)',
  lift: '0px 18px 48px 0px rgba(0, 0, 0, 0.34)',
  glow: '0px 0px 32px 0px rgba(60, 230, 172, 0.45)',
} as const;
export type Shadow = keyof typeof SHADOWS | 'custom';

/** However the browser writes it: the colour first or last. */
export function shadowOf(text: string | undefined): Shadow {
  const parts = (value: string) => (value.match(/rgba?\([^)]*\)|-?[\d.]+px|[a-z]+/g) ?? []).toSorted().join(' ');
  const now = parts(text || 'none');
  return (Object.keys(SHADOWS) as (keyof typeof SHADOWS)[]).find((name) => parts(SHADOWS[name]) === now) ?? 'custom';
}

/** Of `filter` or `backdrop-filter`. */
export const blurOf = (filter: string | undefined): number =>
  Number(/\bblur\(([\d.]+)px\)/.exec(filter ?? '')?.[1] ?? 0);

/** All other effects stay, in their order. */
export function withBlur(filter: string | undefined, pixels: number): string {
  const now = filter && filter !== 'none' ? filter : '';
  const blur = pixels > 0 ? `blur(${inPixels(pixels)})` : '';
  const next = /\bblur\([^)]*\)/.test(now) ? now.replace(/\bblur\([^)]*\)/, blur) : `${now} ${blur}`;
  return next.replaceAll(/\s+/g, ' ').trim() || 'none';
}

export type Mask = 'none' | 'inset' | 'circle' | 'custom';

export function maskOf(clipPath: string | undefined): Mask {
  if (!clipPath || clipPath === 'none') return 'none';
  const [, shape] = /^(inset|circle)\(/.exec(clipPath) ?? [];
  return (shape as 'inset' | 'circle' | undefined) ?? 'custom';
}

export interface MaskedBox extends Size {
  /** Pixels. */
  radius: number;
}

/** A shape begins where the last one left off, as far as it can be told. */
export function maskStyle(mask: Exclude<Mask, 'custom'>, clipPath: string | undefined, box: MaskedBox): string {
  if (mask === 'none') return 'none';
  if (mask === 'circle') return 'circle(50% at 50% 50%)';
  return insetStyle(parseInsetClipPath(clipPath ?? '', box) ?? { top: 0, right: 0, bottom: 0, left: 0 }, box.radius);
}

export function insetStyle(insets: Insets & { round?: string }, radius: number): string {
  return insetClipPath(insets, insets.round ?? inPixels(radius)) ?? 'none';
}

/** The whole look of a box, from its computed styles. */
export function boxLookOf(
  styles: Readonly<Record<string, string | undefined>>,
  { tagName, boundingBox }: Pick<DomEditSelection, 'tagName' | 'boundingBox'>,
) {
  const [width, height] = [pixelsOf(styles.width) ?? boundingBox.width, pixelsOf(styles.height) ?? boundingBox.height];
  const smaller = Math.min(width, height);
  const corner = (styles['border-radius'] ?? styles['border-top-left-radius'] ?? '').split(' ')[0]!;
  const style = styles['border-style'] ?? styles['border-top-style'] ?? 'none';
  return {
    fill: styles['background-color'] || 'rgba(0, 0, 0, 0)',
    strokeWidth: style === 'none' ? 0 : (pixelsOf(styles['border-width'] ?? styles['border-top-width']) ?? 0),
    /** What a width needs to be seen. */
    strokeStyle: style === 'none' ? 'solid' : style,
    strokeColor: styles['border-color'] || styles['border-top-color'] || '#000000',
    /** Pixels; null: the corners of a picture are cut in its own way. */
    radius:
      tagName === 'img' || tagName === 'video'
        ? null
        : corner.endsWith('%')
          ? (Number.parseFloat(corner) / 100) * smaller
          : (pixelsOf(corner) ?? 0),
    radiusMax: Math.max(1, Math.round(smaller / 2)),
    shadow: shadowOf(styles['box-shadow']),
  };
}
