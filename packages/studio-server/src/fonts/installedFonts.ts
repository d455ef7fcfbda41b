import { extractCollectionFace, readFontFaces, type FaceInfo } from '@vantora/parsers/fonts/sfnt.ts';
import { familyKey } from '@vantora/core/fonts/families.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { constants, open, readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { createSlots } from '@vantora/studio-contracts/slots.ts';

export interface InstalledFace {
  file: string;
  /** Where the face begins in a collection; 0 for a font of its own. */
  offset: number;
  isCollection: boolean;
  weight: string;
  style: FaceInfo['style'];
}

interface InstalledFamily {
  family: string;
  faces: InstalledFace[];
}

/** Fonts come and go seldom, and not while somebody picks one. */
const keptMs = 5 * 60_000;
const readAtOnce = 16;
const largestFont = 64 * 1024 * 1024;
const fontFile = /\.(?:ttf|otf|ttc|otc)$/i;

function systemFontFolders(platform = process.platform, env = process.env, home = homedir()): string[] {
  switch (platform) {
    case 'darwin':
      return [
        join(home, 'Library/Fonts'),
        '/Library/Fonts',
        '/System/Library/Fonts',
        '/System/Library/AssetsV2', // fonts that the system fetches when they are first used
      ];
    case 'win32':
      return [
        join(env.WINDIR || 'C:\\Windows', 'Fonts'),
        join(env.LOCALAPPDATA || join(home, 'AppData', 'Local'), 'Microsoft', 'Windows', 'Fonts'),
      ];
    default:
      return [join(home, '.fonts'), join(home, '.local/share/fonts'), '/usr/local/share/fonts', '/usr/share/fonts'];
  }
}

async function* fontFiles(folder: string, depth = 0): AsyncGenerator<string> {
  const entries = (await unlessMissing(readdir(folder, { withFileTypes: true }).catch(() => []))) ?? [];
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.isDirectory() && depth < 8) yield* fontFiles(path, depth + 1);
    else if (entry.isFile() && fontFile.test(entry.name)) yield path;
  }
}

async function facesOf(file: string): Promise<{ families: string[]; face: InstalledFace }[]> {
  const handle = await open(file, 'r').catch(() => undefined);
  if (!handle) return [];
  try {
    const read = async (offset: number, length: number) => {
      const bytes = new Uint8Array(length);
      const { bytesRead } = await handle.read(bytes, 0, length, offset);
      return bytes.subarray(0, bytesRead);
    };
    const isCollection = Buffer.from(await read(0, 4)).toString('latin1') === 'ttcf';
    const faces = await readFontFaces(read);
    return faces.map(({ families, offset, weight, style }) => ({
      families,
      face: { file, offset, isCollection, weight, style },
    }));
  } catch {
    return []; // one file that the disk does not give ends no search
  } finally {
    await handle.close();
  }
}

/** The fonts of this computer, by the names that they answer to. */
export function createInstalledFonts(folders: readonly string[] = systemFontFolders()) {
  let known: { at: number; families: Promise<Map<string, InstalledFamily>> } | undefined;

  async function search(): Promise<Map<string, InstalledFamily>> {
    const inSlot = createSlots(readAtOnce);
    const reads: ReturnType<typeof facesOf>[] = [];
    for (const folder of folders) for await (const file of fontFiles(folder)) reads.push(inSlot(() => facesOf(file)));
    const families = new Map<string, InstalledFamily>();
    for (const { families: names, face } of (await Promise.all(reads)).flat())
      for (const family of names) {
        // Hidden ones are the system's own.
        if (family.startsWith('.')) continue;
        const key = familyKey(family);
        const entry = families.get(key) ?? { family, faces: [] };
        entry.faces.push(face);
        families.set(key, entry);
      }
    return families;
  }

  function families() {
    if (!known || Date.now() - known.at > keptMs) known = { at: Date.now(), families: search() };
    return known.families;
  }

  return {
    list: async () =>
      [...(await families()).values()]
        .map(({ family, faces }) => ({ family, weights: [...new Set(faces.map(({ weight }) => weight))].toSorted() }))
        .toSorted((a, b) => a.family.localeCompare(b.family, 'en')),

    /** Faces of a family, the upright one of usual weight first. */
    async facesOf(family: string): Promise<InstalledFace[]> {
      const distance = ({ weight, style }: InstalledFace) =>
        Math.abs(Number(weight) - 400) + (style === 'italic' ? 1000 : 0);
      return ((await families()).get(familyKey(family))?.faces ?? []).toSorted((a, b) => distance(a) - distance(b));
    },
  };
}

export type InstalledFonts = ReturnType<typeof createInstalledFonts>;

/** The face as a font of its own, since a page cannot name one inside a collection. Null for a file that is too large. */
export async function readInstalledFace({
  file,
  offset,
  isCollection,
}: InstalledFace): Promise<{ bytes: Uint8Array; format: 'otf' | 'ttf' } | null> {
  const handle = await open(file, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    if ((await handle.stat()).size > largestFont) return null;
    const bytes = await handle.readFile();
    if (isCollection) return extractCollectionFace(bytes, offset);
    return { bytes, format: bytes.subarray(0, 4).toString('latin1') === 'OTTO' ? 'otf' : 'ttf' };
  } finally {
    await handle.close();
  }
}
