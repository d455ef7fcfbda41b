/** Letters that a family of the program does not have come from a similar one of the font service, under its name. */
import { optionalGoogleFontFaces, type FamilyRequest, type FontFace } from './googleFonts.ts';
import { holdsAny } from './usedCharacters.ts';

export interface BuiltInFamily {
  /** Those that the page needs; all span the same weights. */
  faces: FontFace[];
  /** A variable family of the font service. */
  supplement?: string;
}

/** Nothing is asked for while the family has every letter of the page. */
export async function supplementFaces(
  { faces, supplement }: BuiltInFamily,
  request: Omit<FamilyRequest, 'path'>,
): Promise<FontFace[]> {
  const characters = request.characters.filter(
    (point) =>
      /\p{L}/u.test(String.fromCodePoint(point)) && !faces.some(({ unicodeRange }) => holdsAny(unicodeRange, [point])),
  );
  if (supplement === undefined || characters.length === 0) return [];
  const fetched = await optionalGoogleFontFaces(supplement, [], { ...request, characters, path: 'bundled_supplement' });

  // A browser chooses by weight and style first, and joins only faces that say the same of all.
  const kinds = new Map(faces.map(({ stretch, style, weight }) => [style, { stretch, weight }]));
  return [...new Set(fetched.map(({ unicodeRange }) => unicodeRange))].flatMap((range) => {
    const files = fetched.filter(({ unicodeRange }) => unicodeRange === range);
    return [...kinds].map(([style, kind]) => ({
      ...(files.find((file) => file.style === style) ?? files[0]!),
      style,
      ...kind,
    }));
  });
}
