import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { CSSProperties } from 'react';
import { contrast, mix } from '../../frame/appearance/themeColours.ts';
import { hexOf, inkOn } from '../colour.ts';
import { fontStack } from '../kitMedia.ts';
import {
  bodyOf,
  headlineOf,
  kitFiles,
  kitName,
  kitTextStyles,
  mainColor,
  mainMark,
  notRemoved,
  otherColors,
  sameHex,
  screenshots,
  siteOf,
} from '../kitRecord.ts';

/** What the sample frames of a brand are drawn from. */
export interface KitLook {
  kitId: string;
  name: string;
  site: string | undefined;
  main: string | null;
  second: string | null;
  logo: string | null;
  /** Pictures that may stand behind words. */
  footage: string[];
  headline: string | null;
  body: string | null;
}

const MOST_FOOTAGE = 8;

/** What a scan has found so far stands in for what the kit does not have yet. */
export function kitLook(kit: BrandKit): KitLook {
  const early = kit.summary?.scan?.early;
  const styles = kitTextStyles(kit);
  const seen = (early?.colours ?? []).map(({ hex }) => hex);
  const main = mainColor(kit) ?? seen[0] ?? null;
  return {
    kitId: kit.brand_kit_id,
    name: kitName(kit),
    site: siteOf(kit),
    main,
    second: otherColors(kit)[0] ?? seen.find((hex) => !sameHex(hex, main ?? undefined)) ?? null,
    logo: mainMark(kit)?.path ?? early?.marks?.find(({ type }) => type === 'logo')?.url ?? null,
    footage: footageCandidates(kit),
    headline: headlineOf(styles)?.family ?? early?.fonts?.[0]?.name ?? null,
    body: bodyOf(styles)?.family ?? early?.fonts?.[1]?.name ?? null,
  };
}

/** Drawings are marks and signs rather than pictures. */
function footageCandidates(kit: BrandKit): string[] {
  const pictures = notRemoved(kit, [
    ...screenshots(kit),
    ...kitFiles(kit).filter(({ path }) => /\.(?:jpe?g|png|webp|avif)$/i.test(path)),
  ]);
  return [...new Set(pictures.map(({ path }) => path))]
    .filter((path) => !/\.(?:svg|ico)$/i.test(path))
    .slice(0, MOST_FOOTAGE);
}

export type PreviewMode = 'paper' | 'night';

const grounds = { paper: { ground: '#f2f0ed', ink: '#1f1c18' }, night: { ground: '#201e1b', ink: '#ebe6de' } };
const MAIN = '#3f6f5f';

/** The look as a frame's style sheet reads it. */
export function lookVariables({ body, headline, kitId, main, second }: KitLook, mode: PreviewMode): CSSProperties {
  const { ground, ink } = grounds[mode];
  const own = apartFrom(main ?? MAIN, ground, ink);
  return {
    '--preview-bg': ground,
    '--preview-ink': ink,
    '--kit-main': own,
    '--kit-on-main': inkOn(own),
    '--kit-second': second ? apartFrom(second, ground, ink) : own,
    '--kit-headline': fontStack(kitId, headline),
    '--kit-body': fontStack(kitId, body),
  } as CSSProperties;
}

/** A colour that would be lost on the ground moves toward the ink until it shows. */
function apartFrom(colour: string, ground: string, ink: string): string {
  const from = hexOf(colour);
  for (let share = 0; from && share < 1; share += 0.1) {
    const mixed = mix(from, ink, share);
    if (contrast(mixed, ground) >= 1.6) return mixed;
  }
  return ink;
}
