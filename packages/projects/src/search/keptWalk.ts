/*
 * Reads back the record that projectSearch.ts writes when a walk has ended, so that a new launch
 * can offer what an earlier one found. The JSON is checked piece by piece, and a file that cannot
 * be used gives undefined, as if no walk had been kept.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';

import { isRecord } from '../projectFolder.ts';
import type { Candidate } from '../walk/walkMessages.ts';

export interface Found {
  projects: Candidate[];
  remotion: { sourcePath: string; name: string }[];
}

/** A walk that has ended. Its file holds the same, and the `home` that was walked. */
export interface Walked extends Found {
  /** It was not called off. */
  complete: boolean;
  truncated: boolean;
  at: Epoch;
  costMs: number;
}

export async function readKeptWalk(file: string, home: string): Promise<Walked | undefined> {
  const kept = await readJsonOr(file, undefined).catch(() => undefined);
  // Without `at` nobody could tell how old the walk is, and paths found under another home are no
  // use here.
  if (!isRecord(kept) || kept.home !== home || typeof kept.at !== 'number') return undefined;
  // A damaged entry is dropped by itself, and a value that is no list counts as an empty one.
  const folders = (list: unknown) =>
    (Array.isArray(list) ? list : []).filter(isRecord).filter(({ sourcePath }) => typeof sourcePath === 'string');
  return {
    projects: folders(kept.projects).filter(({ names }) => Array.isArray(names)) as unknown as Found['projects'],
    remotion: folders(kept.remotion).filter(({ name }) => typeof name === 'string') as Found['remotion'],
    complete: true,
    truncated: kept.truncated === true,
    at: kept.at,
    costMs: typeof kept.costMs === 'number' ? kept.costMs : 0,
  };
}
