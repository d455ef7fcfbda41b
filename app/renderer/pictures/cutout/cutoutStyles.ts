import type { CutoutStyles } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

export interface TextureEntry {
  id: string;
  name: string;
  /** Its address. */
  picture: string;
}

interface ChosenTexture {
  entry: TextureEntry;
  /** 0 to 1. */
  strength: number;
  blend: string;
  /** The person has chosen the blend themselves. */
  blendChosen: boolean;
  scale: number;
  /** "#" and six digits; null: as it is. */
  tint: string | null;
}

export interface CutoutDraft {
  outline: boolean;
  shadow: boolean;
  texture: ChosenTexture | null;
  /** Under the pointer in the menu. */
  hover: TextureEntry | null;
}

export type DraftChange =
  | { type: 'outline' | 'shadow'; on: boolean }
  | { type: 'pick' | 'hover'; entry: TextureEntry | null }
  | { type: 'strength' | 'scale'; value: number }
  | { type: 'blend'; blend: string }
  | { type: 'tint'; tint: string | null };

export const plainCutout: CutoutDraft = { outline: false, shadow: false, texture: null, hover: null };

export const blends = ['multiply', 'screen', 'overlay', 'soft-light', 'normal'] as const;
const STRENGTH = 0.45;

/** Within an outline a texture may be strong; without, it would eat the edge. */
const usualBlend = (outline: boolean) => (outline ? 'multiply' : 'soft-light');
const within = (value: number, least: number, most: number) =>
  Math.round(Math.max(least, Math.min(most, value)) * 100) / 100;

export function changeCutout(draft: CutoutDraft, change: DraftChange): CutoutDraft {
  const { texture } = draft;
  const set = (next: Partial<ChosenTexture>) => (texture ? { ...draft, texture: { ...texture, ...next } } : draft);
  switch (change.type) {
    case 'outline':
      return {
        ...(texture && !texture.blendChosen ? set({ blend: usualBlend(change.on) }) : draft),
        outline: change.on,
      };
    case 'shadow':
      return { ...draft, shadow: change.on };
    case 'pick': {
      const { entry } = change;
      // Pressed once more, it is taken off.
      if (!entry || entry.id === texture?.entry.id) return { ...draft, texture: null, hover: null };
      const fresh = { strength: STRENGTH, blendChosen: false, scale: 1, tint: null, ...texture };
      const blend = fresh.blendChosen && texture ? texture.blend : usualBlend(draft.outline);
      return { ...draft, texture: { ...fresh, entry, blend } };
    }
    case 'hover':
      return { ...draft, hover: change.entry };
    case 'strength':
      return set({ strength: within(change.value, 0, 1) });
    case 'scale':
      return set({ scale: within(change.value, 0.25, 4) });
    case 'blend':
      return set({ blend: change.blend, blendChosen: true });
    case 'tint':
      return set({ tint: change.tint });
  }
}

/** What is to be seen now: a texture under the pointer with the settings of the chosen one. */
export function shownCutout({ outline, shadow, texture, hover }: CutoutDraft) {
  const entry = hover ?? texture?.entry;
  const blend = texture && entry?.id === texture.entry.id ? texture.blend : usualBlend(outline);
  const { strength = STRENGTH, scale = 1, tint = null } = texture ?? {};
  return { outline, shadow, texture: entry ? { entry, strength, scale, tint, blend } : null };
}

/** As it is written into the film; the texture comes into the project for that. */
export async function resolveCutout(draft: CutoutDraft, project: Folder): Promise<CutoutStyles> {
  const { texture, ...look } = shownCutout({ ...draft, hover: null });
  if (!texture) return { ...look, texture: null };
  const { entry, ...settings } = texture;
  const { projectPath } = await desktop.textures.ensure({ projectId: project, id: entry.id });
  return { ...look, texture: { id: entry.id, projectPath, ...settings } };
}
