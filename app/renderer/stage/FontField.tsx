import { cssText } from '@vantora/core/source/fontFaces.ts';
import { FontPicker } from '@vantora/kit/fonts/FontPicker.tsx';
import type { EditCallbacks } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useRef, useState } from 'react';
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
  /** Grows with each pick: a typeface that arrives after a newer one was picked is not set. */
  const latest = useRef(0);

  async function bring(name: string) {
    const wish = latest.current;
    const isOfBrand = brand?.fonts.includes(name) === true;
    setCopied(name);
    // A brand may only name a typeface that others have.
    const own = isOfBrand ? await readKitFont(brand.id, name).catch(() => null) : null;
    const isCopied = own !== null || isOnComputer(name);
    const copy = isCopied ? await copyFont(name, edits, own ? () => Promise.resolve(own) : readInstalled) : null;
    if (wish !== latest.current) return;
    setCopied(null);
    if (copy !== null) onPick(cssText(copy));
    else if (!isCopied) void edits.installElementFont(selection, name);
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
        latest.current += 1;
        setCopied(null);
        if (!download || isEverywhere(name)) onPick(cssText(name));
        else void bring(name);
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
