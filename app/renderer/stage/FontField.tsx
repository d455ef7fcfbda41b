import { cssText } from '@vantora/core/source/fontFaces.ts';
import { FontPicker } from '@vantora/kit/fonts/FontPicker.tsx';
import type { EditCallbacks } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useState } from 'react';
import { useStore } from 'zustand';
import { useFilm } from '../studio/FilmContext.ts';
import { readKitFont, showKitFonts } from './kitFonts.ts';
import { isEverywhere, useFonts } from './useFonts.ts';
import { useProjectKit } from './useProjectKit.ts';

interface FontFieldProps {
  selection: DomEditSelection;
  family: string;
  compact?: boolean;
  disabled?: boolean;
  wide?: boolean;
  /** What stands in the film already, or on every computer. */
  onPick: (family: string) => void;
}

/** The typeface of a thing. One that the film does not have yet comes into the project first. */
export function FontField({ selection, family, onPick, ...look }: FontFieldProps) {
  const { edits } = useFilm();
  const { read, isOnComputer, ...fonts } = useFonts();
  const brand = useProjectKit();
  const fetched = useStore(edits.installingFont, ({ wish }) => (wish?.of === selection.handle ? wish.family : null));
  const [copied, setCopied] = useState<string | null>(null);

  async function copy(name: string, read = readInstalled) {
    setCopied(name);
    const copy = await copyFont(name, edits, read);
    setCopied(null);
    if (copy !== null) onPick(cssText(copy));
  }

  return (
    <FontPicker
      {...fonts}
      {...look}
      brand={brand ?? undefined}
      family={family || 'Font'}
      downloading={fetched ?? copied}
      onOpen={() => {
        void read();
        if (brand) showKitFonts(brand.id, brand.fonts);
      }}
      onPick={(name, download) => {
        if (!download || isEverywhere(name)) onPick(cssText(name));
        else if (brand?.fonts.includes(name)) void copy(name, (family) => readKitFont(brand.id, family));
        else if (isOnComputer(name)) void copy(name);
        else void edits.installElementFont(selection, name);
      }}
    />
  );
}

/** Brings a font into the project, of this computer unless said; answers its family there, null where that failed and was told. */
export async function copyFont(
  name: string,
  { importFonts, onNotice }: Pick<EditCallbacks, 'importFonts' | 'onNotice'>,
  read = readInstalled,
): Promise<string | null> {
  const file = await read(name).catch(() => null);
  const [font] = file ? await importFonts([file]) : [];
  if (!font) onNotice(`Couldn't import "${name}", so the font was not applied.`, 'error');
  return font?.family ?? null;
}

async function readInstalled(family: string): Promise<File | null> {
  const answer = await fetch(`/api/fonts/file?family=${encodeURIComponent(family)}`);
  if (!answer.ok) return null;
  const ending = /\.(\w+)"?$/.exec(answer.headers.get('content-disposition') ?? '')?.[1] ?? 'ttf';
  const bytes = await answer.blob();
  return new File([bytes], `${family}.${ending}`, { type: bytes.type || 'font/ttf' });
}
