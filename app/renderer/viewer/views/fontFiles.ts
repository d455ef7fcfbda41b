interface LoadedFont {
  face: FontFace;
  family: string;
}

/** By address. A font that several places show is loaded once, and leaves the page with the last of them. */
const entries = new Map<string, { users: number; font: Promise<LoadedFont> }>();
let count = 0;

async function load(address: string, variable: boolean): Promise<LoadedFont> {
  const family = `vna-tile-font-${(count += 1)}`;
  const face = new FontFace(family, `url(${JSON.stringify(address)})`, variable ? { weight: '1 1000' } : {});
  document.fonts.add(await face.load());
  return { face, family };
}

/** A project's font file for the page, under a name that no other font has. `release` counts once. */
export function loadFontFile(address: string, variable: boolean) {
  const entry = entries.get(address) ?? { users: 0, font: load(address, variable) };
  entries.set(address, entry);
  entry.users += 1;
  let isReleased = false;
  return {
    font: entry.font,
    release() {
      if (isReleased) return;
      isReleased = true;
      entry.users -= 1;
      if (entry.users > 0) return;
      entries.delete(address);
      entry.font.then(
        ({ face }) => document.fonts.delete(face),
        () => {},
      );
    },
  };
}
