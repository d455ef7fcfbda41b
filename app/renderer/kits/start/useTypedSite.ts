import { useEffect, useState } from 'react';
import { hostOf, isSite } from '../kitRecord.ts';
import { readPixels } from '../marks/pictureFacts.ts';
import { pictureTones } from '../marks/pictureTones.ts';

export interface TypedSite {
  host: string;
  icon: string | null;
  main: string;
  second: string | undefined;
}

const TYPING_PAUSE_MS = 350;
const SIDE = 32;

const calm = ['#38585a', '#4a4e7c', '#7c4a58', '#5c6b3c', '#80592f', '#3d6585'];

/** A colour for a site of which nothing is known yet: always the same for the same name. */
const colourOf = (host: string) =>
  calm[new TextEncoder().encode(host).reduce((sum, letter) => sum + letter, 0) % calm.length]!;

/** What the typed text names, with its icon and the colours of that once they are known. Nothing while it is no site. */
export function useTypedSite(text: string): TypedSite | null {
  const host = isSite(text) ? hostOf(text.trim()) : undefined;
  const [found, setFound] = useState<{ host: string; icon: string; tones: string[] | null }>();
  useEffect(() => {
    if (!host) return;
    let isWanted = true;
    // Half a name may be somebody else's site.
    const pause = setTimeout(async () => {
      const icon = await desktop.brandKits.siteIcon(host).catch(() => null);
      if (icon && isWanted) setFound({ host, icon, tones: await tonesOf(icon) });
    }, TYPING_PAUSE_MS);
    return () => {
      isWanted = false;
      clearTimeout(pause);
    };
  }, [host]);
  if (!host) return null;
  const own = found?.host === host ? found : undefined;
  const [main = colourOf(host), , second] = own?.tones ?? [];
  return { host, icon: own?.icon ?? null, main, second };
}

async function tonesOf(address: string): Promise<string[] | null> {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = address;
  try {
    await picture.decode();
  } catch {
    return null;
  }
  const pixels = readPixels(picture, SIDE, SIDE);
  return pixels && pictureTones(pixels);
}
