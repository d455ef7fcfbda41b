/*
 * Reads and writes the motion blur of a composition as one of three levels. Reading parses the
 * page and looks at the attributes of its root; writing goes through the editor's commit, with the
 * same root selector. The level is never stored by its name, only as a switch and an angle.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { readMotionBlurSettings } from '@vantora/core/contract/motionBlur.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Film } from '../../studio/film.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';

/** How long a frame is open, in degrees of its time. */
const shutters = { off: 0, natural: 180, strong: 360 };
export type BlurLevel = keyof typeof shutters;
export const blurLevels: { value: BlurLevel; label: string }[] = [
  { value: 'off', label: 'Off' },
  { value: 'natural', label: 'Natural' },
  { value: 'strong', label: 'Strong' },
];

const root = `[${names.compositionId}]`;

/** Null: the page holds no film. */
export async function readBlurLevel({ picture }: Pick<Film, 'picture'>, page: ProjectPath): Promise<BlurLevel | null> {
  const film = parseComposition(await picture.read(page)).querySelector(root);
  if (!film) return null;
  const { enabled, shutterDeg } = readMotionBlurSettings((name) => film.getAttribute(name));
  if (!enabled) return 'off';
  // A page may hold other angles than the ones written here. The border lies midway between 180
  // and 360: 200 reads as natural, 300 as strong.
  return shutterDeg > 270 ? 'strong' : 'natural';
}

/** Answers whether it was written; why not, the editor has told by then. */
export async function writeBlurLevel({ edits }: Pick<Film, 'edits'>, page: ProjectPath, level: BlurLevel) {
  const set = (property: string, value: string | null) => ({ type: 'html-attribute' as const, property, value });
  // Switch and angle go in one commit, so they are saved or refused together.
  const saved = await edits.handleDomAttributesCommit({ selector: root, sourceFile: page, label: 'motion blur' }, [
    set(names.motionBlur, level === 'off' ? null : 'on'),
    set(names.motionBlurShutter, level === 'off' ? null : String(shutters[level])),
  ]);
  return saved.status === 'saved';
}
