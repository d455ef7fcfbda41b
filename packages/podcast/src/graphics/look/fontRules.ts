import { kitFolderName, safeName } from '@vantora/brands/files/kitFileCache.ts';
import { cssText } from '@vantora/core/source/fontFaces.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { KIT_FILES } from '@vantora/studio-contracts/brandKits/kitFilesFolder.ts';
import { visibleSpec } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import type { GraphicsLook } from '@vantora/studio-contracts/podcast/graphics.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { pathProblem } from '../checkFiles.ts';

interface FontFile {
  family: string;
  weight: number;
  file: ProjectPath;
}

const isFont = (name: string) => /\.(?:woff2?|ttf|otf)$/i.test(name);
/**
 * Drops characters that could end a quoted name or the style around it. Kit fonts and look fonts
 * both pass through here, or their names would not match.
 */
const plain = (family: string) => family.replaceAll(/["'<>{};\\]/g, '').trim();

/** The fonts of a brand whose files lie in the project. */
export async function kitFonts(project: Folder, kit: BrandKit | null): Promise<FontFile[]> {
  if (!kit?.brand_kit_id) return [];
  const folder = `${KIT_FILES}${kitFolderName(kit.brand_kit_id)}`;
  // A folder that cannot be read counts as empty. Sorting makes the choice below independent of
  // the order in which the disk lists files.
  const names = (await readdir(join(project, folder)).catch((): string[] => [])).toSorted((one, other) =>
    one.localeCompare(other),
  );
  return (visibleSpec(kit).fonts ?? []).flatMap(({ family, weight = 400 }) => {
    const begins = `${safeName(family) || 'font'}-${weight}`;
    // The dot or hyphen after the weight keeps a search for weight 40 from finding a file of
    // weight 400.
    const name = names.find((one) => isFont(one) && (one.startsWith(`${begins}.`) || one.startsWith(`${begins}-`)));
    return name === undefined ? [] : [{ family: plain(family), weight: Number(weight), file: `${folder}/${name}` }];
  });
}

/**
 * `@font-face` rules for the fonts of the look. A family that `isKnown` is put into the film wherever it is shown; any
 * other is hoped to be installed. Problems are added to the list.
 */
export async function fontRules(
  { body, display }: GraphicsLook,
  fonts: readonly FontFile[],
  { isKnown, problems }: { isKnown: (family: string) => Promise<boolean>; problems: string[] },
): Promise<string> {
  const families = [...new Set([display, body].map(plain))];
  const isUsed = ({ family }: FontFile) => families.some((one) => one.toLowerCase() === family.toLowerCase());
  const own = fonts.filter(isUsed).flatMap(({ family, file, weight }) => {
    const problem =
      pathProblem(file, 'font file') ??
      (/["'()<>\n]/.test(file) ? 'its font file name has a character a style cannot hold' : null);
    // A family whose file is refused is reported here and left out of `own`, so it still gets the
    // treatment of `others` below.
    if (problem) problems.push(`${family}: ${problem}; correct it.`);
    // The address climbs one folder, so whatever holds this rule must lie one level below the
    // project. A weight that is 0 or not a number becomes 400.
    const face = `@font-face{font-family:${cssText(family)};src:url("../${file}");font-weight:${weight || 400}}`;
    return problem ? [] : [{ family: family.toLowerCase(), face }];
  });
  const others = families.filter((family) => !own.some((one) => one.family === family.toLowerCase()));
  const local = await Promise.all(
    others.map(async (family) => {
      if (await isKnown(family)) return [];
      // One rule spans the weights 100 to 900, as nothing is known here of the installed cuts.
      return [`@font-face{font-family:${cssText(family)};src:local(${cssText(family)});font-weight:100 900}`];
    }),
  );
  return [...own.map(({ face }) => face), ...local.flat()].join('');
}
