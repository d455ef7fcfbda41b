import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { SyncManifest } from '@vantora/sync/records.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { openInside } from '@vantora/system/files/insideProject.ts';
import { createWriteStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';

/** Pictures, films and sound are packed already. */
const packed = /\.(?:aac|flac|gif|jpe?g|m4a|mkv|mov|mp3|mp4|ogg|png|webm|webp|woff2?|zip)$/i;

export interface PackedProject {
  file: string;
  size: number;
  sha256: string;
}

/**
 * Puts all files of a manifest into one archive; never through a link, and one after another. The project's own file, which
 * does not travel, is written anew: by it whoever opens the archive knows a film.
 */
export async function packProject(
  project: Folder,
  { files }: SyncManifest,
  { archive, name }: { archive: string; name: string },
): Promise<PackedProject> {
  const zip = new ZipFile();
  const failed = new AbortController();
  zip.on('error', (failure) => failed.abort(failure));
  for (const { path } of files) {
    zip.addReadStreamLazy(path, { compress: !packed.test(path) }, (give) => {
      openInside(project, path).then(
        (opened) => give(null, opened.createReadStream()),
        (failure: unknown) => give(failure as Error, undefined as never),
      );
    });
  }
  zip.addBuffer(Buffer.from(jsonText({ name })), 'project.json');
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(archive, { flags: 'wx', mode: 0o600 }), { signal: failed.signal });
  return { file: archive, size: (await stat(archive)).size, sha256: await hashOfFile(archive) };
}
