/*
 * Gathers the licence texts that the settings show: that of ffmpeg, and those lying beside
 * downloaded models and runtimes. `licencesIn` walks each model folder to a limited depth and
 * gives one text per licence file, headed by the folder it was found in.
 */
import { ffmpegLicence } from '@vantora/ffmpeg/licence.ts';
import type { licencesBridge } from '@vantora/studio-contracts/bridge/areas/licences.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Host } from '../host.ts';

/** In the data folder. */
const MODEL_FOLDERS = ['image-models', 'video-models', 'voice-models', 'podcast-models', 'runtimes'];

/** What the app uses of others, as its settings tell it. */
export function installLicences({ handlers, paths }: Host): void {
  handlers.add({
    'licences:ffmpeg': ffmpegLicence,
    async 'licences:models'() {
      // Depth 2 reaches two levels below each of these folders: `voice-models/a/b` is still read,
      // folders inside `b` are not.
      const texts = await Promise.all(MODEL_FOLDERS.map((name) => licencesIn(join(paths.data, name), 2)));
      return texts.flat().join('\n\n');
    },
  } satisfies Handlers<typeof licencesBridge>);
}

/** Models bring theirs along, at the top of their folders. */
async function licencesIn(folder: Folder, depth: number): Promise<string[]> {
  // A folder that does not exist yet counts as empty.
  const entries = await unlessMissing(readdir(folder, { withFileTypes: true }), []);
  const found = entries.map(async (entry) => {
    const place = join(folder, entry.name);
    if (entry.isDirectory()) return depth > 0 ? licencesIn(place, depth - 1) : [];
    // The word must end there: `LICENSE`, `license.txt` and `NOTICE-2` match, `licenses.txt` does
    // not.
    if (!entry.isFile() || !/^(?:licen[cs]e|notice|copying)\b/i.test(entry.name)) return [];
    return [`${basename(folder)}\n\n${(await readFile(place, 'utf8')).trim()}`];
  });
  return (await Promise.all(found)).flat();
}
