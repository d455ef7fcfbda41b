import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

const mostKept = 10_000;
const saveAfterMs = 2000;

/** What takes long to find out, kept in a file by a key that changes with its source. */
export function createKeptFacts<Fact>(file: string) {
  let reading: Promise<Map<string, Fact>> | undefined;
  const asked = new Map<string, Promise<Fact | undefined>>();
  let due: NodeJS.Timeout | undefined;

  const read = async () => {
    const kept = await readJsonOr(file, []).catch(() => []);
    return new Map(Array.isArray(kept) ? (kept as [string, Fact][]) : []);
  };
  const save = async (facts: Map<string, Fact>) => {
    due = undefined;
    await writeJson(file, [...facts].slice(-mostKept)).catch((failure: unknown) => noteError(failure, 'keptFacts'));
  };

  return {
    /** What `find` cannot tell is asked again next time. */
    async get(key: string, find: () => Promise<Fact | undefined>): Promise<Fact | undefined> {
      const facts = await (reading ??= read());
      const kept = facts.get(key);
      if (kept !== undefined) return kept;
      const finding = asked.get(key) ?? find().finally(() => asked.delete(key));
      asked.set(key, finding);
      const fact = await finding;
      if (fact === undefined) return undefined;
      facts.set(key, fact);
      due ??= setTimeout(() => void save(facts), saveAfterMs).unref();
      return fact;
    },
  };
}
