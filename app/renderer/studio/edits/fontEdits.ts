/*
 * Brings typefaces into the project and declares them in a page, either by family name for one
 * element or from font files of the person's own. Both ways get the file first and write the font
 * faces through `edit` afterwards. The store `installingFont` holds the newest wish, and a slow
 * installation compares itself with it to learn whether it was overtaken.
 */
import { addFontFaces, cssText } from '@vantora/core/source/fontFaces.ts';
import { familyFromFileName } from '@vantora/parsers/fonts/fontFacts.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { fileOf } from '../clipKey.ts';
import { addressFrom } from '../saves/filmFiles.ts';
import { importFiles } from '../saves/importFiles.ts';
import { fail, refuse, type EditParts } from './editParts.ts';
import { changeLayers, editOfLayers, styleChanges } from './layerSteps.ts';

type FontEdits = Pick<EditCallbacks, 'importFonts'> & {
  /** Brings a typeface into the project, and sets it on an element. A newer wish ends an older one without a word. */
  installElementFont(of: DomEditSelection, family: string): Saved;
  /** The typeface that is being fetched, and for which element. */
  installingFont: StoreApi<{ wish: { of: Handle; family: string } | null }>;
};

export function createFontEdits(
  parts: Pick<EditParts, 'projectId' | 'projectPath' | 'edit' | 'page' | 'blockReason' | 'tell'>,
): FontEdits {
  const { projectId, projectPath, edit, page, blockReason, tell } = parts;
  const installingFont: FontEdits['installingFont'] = createStore(() => ({ wish: null }));

  return {
    installingFont,
    async installElementFont(of, family) {
      // Wishes are told apart by object identity, so asking twice for the same family on the same
      // element still makes two, and the older one gives way.
      const wish = { of: of.handle, family };
      const isCurrent = () => installingFont.getState().wish === wish;
      installingFont.setState({ wish });
      const overtaken = { status: 'refused', reason: 'Another typeface was chosen meanwhile.' } as const;
      const { 'font-weight': weight, 'font-style': style } = of.computedStyles;
      try {
        const { path, ...face } = await desktop.fonts.install(
          projectPath,
          family,
          Number(weight) || 400,
          style === 'italic',
        );
        // Fetching can outlast the wish. An overtaken one stops here, before the page is touched.
        if (!isCurrent()) return overtaken;
        const faces = [{ ...face, family, address: addressFrom(fileOf(of), path) }];
        // The face and the style that uses it go into the same text, so one edit carries both.
        const set = (html: string) =>
          changeLayers(addFontFaces(html, faces), [of], () => styleChanges({ 'font-family': cssText(family) }));
        // Without `await` here a failing edit would slip past the `catch`, and the wish would be
        // cleared before the edit had ended.
        return await edit(editOfLayers(`Restyle ${of.label}`, [of], set));
      } catch (failure) {
        return isCurrent() ? fail(tell, failure) : overtaken;
      } finally {
        // An overtaken call must leave the store alone, or it would wipe out the newer wish.
        if (isCurrent()) installingFont.setState({ wish: null });
      }
    },

    async importFonts(files) {
      const fonts = files.filter(({ name }) => kindOf(name) === 'font');
      // Other files are dropped silently while at least one font is among them; the sentence
      // appears only when none is.
      const reason = blockReason() ?? (fonts.length > 0 ? null : 'Only font files become typefaces.');
      if (reason !== null) {
        refuse(tell, reason);
        return [];
      }
      // The import and the page edit below get the same key, which ties them together as one step
      // for undo.
      const undo = { key: `fonts:one-undo:${crypto.randomUUID()}`, label: 'Add fonts' };
      const { files: paths, note } = await importFiles(projectId, fonts, undo);
      if (note) tell(note);
      const faces = paths.map((path) => ({
        family: familyFromFileName(path.replace(/^.*\//, '')) ?? 'Font',
        address: addressFrom(page(), path),
      }));
      const change = new Map([[page(), (html: string) => addFontFaces(html, faces)]]);
      const saved = await edit({ label: undo.label, coalesceKey: undo.key, coalesceMs: null, files: change });
      // The families are reported only once the page that declares them is saved.
      return saved.status === 'saved' ? faces.map(({ family }) => ({ family })) : [];
    },
  };
}
