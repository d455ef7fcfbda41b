import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isDeepStrictEqual } from 'node:util';

interface LastEnginesParts {
  file: string;
  /** Settles when no film waits for its first picture. */
  whenQuiet: () => Promise<unknown>;
  /** What was answered from the last launch has turned out to be otherwise. */
  onChanged: () => void;
}

/**
 * The first list of a launch starts a program for each agent, and a film that opens comes before those. Until it is
 * there, the list of the last launch is the answer.
 */
export function createLastEngines({ file, onChanged, whenQuiet }: LastEnginesParts) {
  const last = readJsonOr(file, []).then(
    (saved) => (Array.isArray(saved) ? (saved as EngineRow[]) : []),
    () => [],
  );
  let checked: EngineRow[] | undefined;
  let checking: Promise<unknown> | undefined;

  async function keep(looking: Promise<EngineRow[]>): Promise<EngineRow[]> {
    const rows = JSON.parse(JSON.stringify(await looking)) as EngineRow[];
    const before = checked ?? (await last);
    checked = rows;
    // They hold the addresses of accounts.
    if (!isDeepStrictEqual(before, rows)) await writeJson(file, rows, { mode: 0o600 }).catch(noted);
    return rows;
  }

  return {
    keep,
    async read(look: () => Promise<EngineRow[]>): Promise<EngineRow[]> {
      const known = await last;
      if (checked || !known.length) return keep(look());
      checking ??= whenQuiet()
        .then(() => keep(look()))
        .then((rows) => isDeepStrictEqual(rows, known) || onChanged(), noted);
      return known;
    },
  };
}

export type LastEngines = ReturnType<typeof createLastEngines>;

const noted = (failure: unknown) => noteError(failure, 'lastEngines');
