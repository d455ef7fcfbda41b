import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { PERSONAL_FOLDERS } from '@vantora/system/files/unreadable.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { isRecord } from '../projectFolder.ts';

/** By name: whether the folder may be read. A folder that nobody has asked for is not there. */
export type PersonalAnswers = Record<string, boolean>;

/** macOS asks the person at the first look into one of these folders, so the app looks only when the person has said so. */
export function createPersonalFolders(
  file: string,
  platform: string,
  list: (folder: string) => Promise<unknown> = readdir,
) {
  return {
    async answers(): Promise<PersonalAnswers> {
      if (platform !== 'darwin') return Object.fromEntries(PERSONAL_FOLDERS.map((name) => [name, true]));
      const kept = await readJsonOr(file, {}).catch(() => ({}));
      const known = isRecord(kept) ? PERSONAL_FOLDERS.filter((name) => typeof kept[name] === 'boolean') : [];
      return Object.fromEntries(known.map((name) => [name, (kept as PersonalAnswers)[name]!]));
    },

    /** One after the other: each may show a question of the system. */
    async ask(home: string): Promise<PersonalAnswers> {
      const answers: PersonalAnswers = {};
      for (const name of PERSONAL_FOLDERS) {
        answers[name] = await unlessMissing(list(join(home, name))).then(
          () => true,
          () => false,
        );
      }
      await writeJson(file, answers);
      return answers;
    },
  };
}
