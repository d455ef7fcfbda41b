/*
 * Turns a brand kit into the short list of things that stand for it, also while its scan still
 * runs. `foundLook` merges what the kit holds with the scan's early finds, the kit's own coming
 * first. `kitPieces` takes a limited number of each kind from that look, adds files and
 * screenshots, and drops doubles by the text that `pieceId` makes of a piece's content.
 */
import type { BrandKit, BrandMark } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import {
  contextFiles,
  headlineOf,
  kitColors,
  kitFiles,
  kitFonts,
  kitMarks,
  kitTextStyles,
  mainMark,
  notRemoved,
  sameHex,
  screenshots,
} from '../kitRecord.ts';

interface Face {
  family: string;
  weight: number;
}

/** What has been found of a brand so far, in the kit and by the scan that still runs. */
export interface FoundLook {
  marks: BrandMark[];
  main: BrandMark | undefined;
  display: Face | undefined;
  /**
   * Path of the main mark, else the address of the first mark the scan came upon.
   */
  logo: string | undefined;
  colors: string[];
  fonts: Face[];
}

export function foundLook(kit: BrandKit): FoundLook {
  const early = kit.summary?.scan?.early;
  const main = mainMark(kit);
  const headline = headlineOf(kitTextStyles(kit));
  // Kit colours go first: of two equal hexes the earlier one stays, so an early find cannot push a
  // kit colour back.
  const hexes = [...kitColors(kit), ...(early?.colours ?? [])].map(({ hex }) => hex);
  const fonts = kitFonts(kit).map(({ family, weight = 400 }) => ({ family, weight }));
  // Early fonts come without a weight here, so they are matched by exact family name and later
  // given 400.
  const seen = (early?.fonts ?? []).filter(({ name }) => !fonts.some(({ family }) => family === name));
  return {
    marks: kitMarks(kit),
    main,
    display: headline && { family: headline.family, weight: headline.weight ?? 400 },
    logo: main?.path ?? early?.marks?.[0]?.url,
    colors: hexes.filter((hex, place) => hexes.findIndex((other) => sameHex(other, hex)) === place),
    fonts: [...fonts, ...seen.map(({ name }) => ({ family: name, weight: 400 }))],
  };
}

export type Piece =
  | { kind: 'logo' }
  | { kind: 'color'; hex: string }
  | { kind: 'blend'; from: string; to: string }
  | { kind: 'file'; name: string }
  | { kind: 'mark'; path: string }
  | ({ kind: 'font' } & Face)
  | ({ kind: 'heading' } & Face)
  | { kind: 'shot'; path: string };

/** What floats in the scene, at most 19 things. */
export function kitPieces(kit: BrandKit, logoAlways: boolean): Piece[] {
  const { colors, display, fonts, logo, main, marks } = foundLook(kit);
  // Both colours are needed: with three colours, the second call has no partner for `colors[2]`
  // and adds nothing.
  const blend = (from: string | undefined, to: string | undefined): Piece[] =>
    from && to ? [{ kind: 'blend', from, to }] : [];
  const files = notRemoved(kit, [...kitFiles(kit), ...contextFiles(kit)]);
  const pieces: Piece[] = [
    ...(logo || logoAlways ? [{ kind: 'logo' } as const] : []),
    ...colors.slice(0, 6).map((hex) => ({ kind: 'color', hex }) as const),
    ...blend(colors[0], colors[1]),
    ...blend(colors[2], colors[3]),
    ...files.slice(0, 2).map(({ name }) => ({ kind: 'file', name }) as const),
    ...marks
      .filter((mark) => mark !== main)
      .slice(0, 2)
      .map(({ path = '' }) => ({ kind: 'mark', path }) as const),
    ...fonts.slice(0, 2).map((font) => ({ kind: 'font', ...font }) as const),
    ...(display ? [{ kind: 'heading', ...display } as const] : []),
    ...notRemoved(kit, screenshots(kit))
      .slice(0, 3)
      .map(({ path }) => ({ kind: 'shot', path }) as const),
  ];
  // Two files may have one name, and an upright face the weight of its italic.
  return [...new Map(pieces.map((piece) => [pieceId(piece), piece])).values()];
}

/**
 * Joins the values in the order they were written, kind first: a font gives "font Inter 400", a
 * heading in the same face "heading Inter 400", so both stay.
 */
export const pieceId = (piece: Piece): string => Object.values(piece).join(' ');
