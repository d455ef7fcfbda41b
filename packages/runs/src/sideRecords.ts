import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { fieldsOf, numberOf } from '@vantora/agents/parsers/parser.ts';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';

const handedFreshMs = 600_000;

const readFields = async (file: string) => fieldsOf(await readJsonOr(file, {}).catch(() => undefined)) ?? {};

/** The query with which a project opens on the storyboard that the web page has just handed over. */
export async function handedDocQuery(project: Folder, now: Epoch = Date.now()) {
  const { at, doc } = await readFields(join(project, '.vantora', 'desktop-cta.json'));
  const age = now - (numberOf(at) ?? Infinity);
  return doc === 'storyboard' && age >= 0 && age < handedFreshMs ? { doc, handedAt: String(at) } : undefined;
}

/** What was read out of plans, kept because reading them costs a model's time. Losing it costs only that. */
export function keptPlanReads(file: string) {
  let reading: Promise<Map<string, unknown>> | undefined;
  let writing = Promise.resolve();
  const all = () => (reading ??= readFields(file).then((fields) => new Map(Object.entries(fields))));
  const inTurn = (work: () => Promise<unknown>) =>
    (writing = writing.then(work).then(
      () => {},
      (failure: unknown) => noteError(failure, 'planReadsKept'),
    ));

  return {
    load: async (key: string) => (await all()).get(key) ?? null,
    save: (key: string, value: unknown) =>
      inTurn(async () => writeJson(file, Object.fromEntries((await all()).set(key, value)))),
    clear: () =>
      inTurn(() => {
        reading = Promise.resolve(new Map());
        return rm(file, { force: true });
      }),
  };
}

/** Each of `removed` takes one of its kind out of the list. */
export function without<Item>(list: readonly Item[], removed: readonly Item[]): Item[] {
  const left = [...removed];
  return list.filter((item) => !left.includes(item) || left.splice(left.indexOf(item), 1).length === 0);
}
