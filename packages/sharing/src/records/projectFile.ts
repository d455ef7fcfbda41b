import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import type { z } from 'zod';

/** What the project says of its sharing cannot be read, or is another service's. */
export class RecordRefused extends Refusal {}

/**
 * A small record in a project's `.vantora` folder. Those named "review…" and "share" are set aside when a project comes
 * from elsewhere, so that it does not go on writing to the links of whoever made it.
 */
export function projectFile<Record extends object>(name: string, schema: z.ZodType<Record>) {
  const path = `.vantora/${name}`;
  return {
    /** Nothing where there is none. One that is damaged fails, since whoever took it for missing would share anew. */
    async read(project: Folder): Promise<Record | undefined> {
      const text = await readInside(project, path).catch((failure: unknown) => {
        if (codeOf(failure) !== 'ENOENT') throw failure;
        return undefined;
      });
      if (text === undefined) return undefined;
      try {
        return schema.parse(JSON.parse(String(text)));
      } catch (cause) {
        const sentence = `Vantora can't read how this project is shared: ${path} is damaged. Move that file away, then share again.`;
        throw new RecordRefused(sentence, { cause });
      }
    },
    async write(project: Folder, record: Record): Promise<void> {
      await writeJsonInside(project, path, record, { mode: 0o600 });
    },
    remove: (project: Folder) => removeInside(project, path),
  };
}
