import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Answers nothing for a format that the clipboard does not hold. */
export type ReadClipboard = (format: string) => Promise<Uint8Array | undefined>;

/** File managers leave addresses, a line each; some of them in a format of their own, after a line with what to do. */
const lists = ['text/uri-list', 'x-special/gnome-copied-files'];

function pathsIn(list: string): string[] {
  return list.split('\n').flatMap((line) => {
    if (!line.startsWith('file://')) return [];
    try {
      return [fileURLToPath(line.trim())];
    } catch {
      return []; // on another computer
    }
  });
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/** The Finder leaves a property list. */
const pathsInPropertyList = (list: string) =>
  [...list.matchAll(/<string>([^<]*)<\/string>/g)].map(([, path]) =>
    path!.replaceAll(/&(amp|lt|gt|quot|apos);/g, (_, name: string) => entities[name]!),
  );

export interface PastedFiles {
  paths: string[];
  /** Made for this paste; to be removed when it is over. */
  folder?: string;
}

/** The files that were copied in another program, else a picture that was. */
export async function clipboardFiles(read: ReadClipboard, platform = process.platform): Promise<PastedFiles> {
  const listed = platform === 'darwin' ? await read('NSFilenamesPboardType') : undefined;
  const named = pathsInPropertyList(new TextDecoder().decode(listed));
  if (named.length) return { paths: [...new Set(named)] };
  for (const format of lists) {
    const paths = pathsIn(new TextDecoder().decode(await read(format)));
    if (paths.length) return { paths: [...new Set(paths)] };
  }
  const picture = await read('image/png');
  if (!picture?.length) return { paths: [] };
  const folder = await mkdtemp(join(tmpdir(), 'vna-paste-'));
  const file = join(folder, 'Pasted image.png');
  await writeFile(file, picture);
  return { paths: [file], folder };
}
