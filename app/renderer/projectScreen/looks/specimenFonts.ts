import { useEffect } from 'react';
import { create } from 'zustand';
import { noteError } from '../../frame/reports.ts';

/** Written behind the person in the preview. */
export const specimenWord = 'forget';
/** Tiles carry names of looks as well. */
const letters = `${specimenWord} abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.-`;

/** By family: the name under which the page has loaded it, and those that could not be had. */
const useFaces = create<{ faces: Record<string, string>; failed: readonly string[] }>(() => ({
  faces: {},
  failed: [],
}));
const asked = new Set<string>();

function loadSpecimenFont(family: string) {
  if (!family || asked.has(family)) return;
  asked.add(family);
  const name = `c3-${family.toLowerCase().replaceAll(/[^a-z\d]+/g, '-')}`;
  const hold = (face: string) => useFaces.setState(({ faces }) => ({ faces: { ...faces, [family]: face } }));
  desktop.fonts
    .preview(family, letters)
    .then(async (source) => {
      if (!source) throw new Error('There is no such font.');
      document.fonts.add(await new FontFace(name, `url("${source}")`, { weight: '100 900' }).load());
      hold(name);
    })
    .catch((failure: unknown) => {
      noteError(failure, 'specimenFont');
      useFaces.setState(({ failed }) => ({ failed: [...failed, family] }));
      hold('system-ui');
    });
}

/** How CSS names the family, and whether another font stands in its place. */
export function useSpecimenFont(family: string): { fontFamily: string; failed: boolean } {
  useEffect(() => loadSpecimenFont(family), [family]);
  const face = useFaces(({ faces }) => faces[family]);
  const failed = useFaces((fonts) => fonts.failed.includes(family));
  return { fontFamily: `"${face ?? family.replaceAll('"', '')}", system-ui`, failed };
}
