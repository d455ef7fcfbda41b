import { showFace } from './useFonts.ts';

/** The upright one of usual weight, where the brand has several. */
async function addressOf(kitId: string, family: string): Promise<string | null> {
  const { doc } = await desktop.brandKits.read(kitId);
  const faces = (doc?.spec?.fonts ?? []).filter((font) => font.family === family && font.hosted_url);
  const path = (faces.find(({ weight }) => weight === 400) ?? faces[0])?.hosted_url;
  return path ? desktop.brandKits.media(path) : null;
}

export async function readKitFont(kitId: string, family: string): Promise<File | null> {
  const address = await addressOf(kitId, family);
  const answer = address === null ? undefined : await fetch(address);
  if (!answer?.ok) return null;
  const bytes = await answer.blob();
  return new File([bytes], `${family}${/\.\w+$/.exec(address!)?.[0] ?? '.woff2'}`, { type: bytes.type });
}

/** For a list that names them each in its own letters. */
export function showKitFonts(kitId: string, families: readonly string[]): void {
  for (const family of families)
    addressOf(kitId, family)
      .then((address) => showFace(family, address))
      .catch((failure: unknown) => console.warn('[fonts]', failure));
}
