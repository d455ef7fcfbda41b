import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useState } from 'react';
import { kitFonts } from './kitRecord.ts';

/** The main process lets go of what was shown long ago, and has twice as many. */
const mostKnown = 100;
/** By path. What could not be served is asked for again by whoever shows it next. */
const addresses = new Map<string, string | Promise<string | null>>();

function addressOf(path: string): string | Promise<string | null> {
  const known = addresses.get(path);
  if (known) return known;
  const asked = desktop.brandKits.media(path).then(
    (address) => {
      if (!address) addresses.delete(path);
      else if (addresses.has(path)) addresses.set(path, address);
      return address;
    },
    () => {
      addresses.delete(path);
      return null;
    },
  );
  addresses.set(path, asked);
  if (addresses.size > mostKnown) addresses.delete(addresses.keys().next().value!);
  return asked;
}

export const forgetMedia = (): void => addresses.clear();

/** Where the page can load a file of a kit; nothing until that is known and for no path, null when it cannot be had. */
export function useKitMedia(path: string | undefined): string | null | undefined {
  const [answer, setAnswer] = useState<{ path: string; address: string | null }>();
  useEffect(() => {
    if (!path) return;
    let isWanted = true;
    void Promise.resolve(addressOf(path)).then((address) => isWanted && setAnswer({ path, address }));
    return () => {
      isWanted = false;
    };
  }, [path]);
  if (!path) return undefined;
  if (answer?.path === path) return answer.address;
  const known = addresses.get(path);
  return typeof known === 'string' ? known : undefined;
}

const sans = 'var(--face)';
const loading = new Map<string, Promise<void>>();
const familyIn = (kitId: string, family: string) => `kit ${kitId} ${family}`;

/** The kit's own font first, under a name that no font of this computer has. */
export const fontStack = (kitId: string, family: string | null | undefined): string =>
  family ? `${JSON.stringify(familyIn(kitId, family))}, ${JSON.stringify(family)}, ${sans}` : sans;

/** Each file once; one that did not load is tried again the next time its kit is shown. */
export async function loadKitFonts(kit: BrandKit): Promise<void> {
  await Promise.all(
    kitFonts(kit).map(async (font) => {
      const key = [kit.brand_kit_id, font.family, font.weight, font.hosted_url].join('|');
      if (!font.hosted_url || loading.has(key)) return loading.get(key);
      const loaded = loadKitFont(kit.brand_kit_id, font).catch((failure: unknown) => {
        loading.delete(key);
        console.warn(`[brandKits] font ${font.family} ${font.weight ?? 400} did not load:`, failure);
      });
      loading.set(key, loaded);
      return loaded;
    }),
  );
}

async function loadKitFont(kitId: string, { family, hosted_url: path, weight = 400 }: ReturnType<typeof kitFonts>[0]) {
  const address = await addressOf(path!);
  if (!address) throw new Error('the kit media route gave no file');
  const face = new FontFace(familyIn(kitId, family), `url(${JSON.stringify(address)})`, { weight: String(weight) });
  document.fonts.add(await face.load());
}
