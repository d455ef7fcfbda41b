import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { fieldsOf, numberOf } from '@vantora/agents/parsers/parser.ts';
import { join } from 'node:path';

const handedFreshMs = 600_000;

const readFields = async (file: string) => fieldsOf(await readJsonOr(file, {}).catch(() => undefined)) ?? {};

/** The query with which a project opens on the storyboard that the web page has just handed over. */
export async function handedDocQuery(project: Folder, now: Epoch = Date.now()) {
  const { at, doc } = await readFields(join(project, '.vantora', 'desktop-cta.json'));
  const age = now - (numberOf(at) ?? Infinity);
  return doc === 'storyboard' && age >= 0 && age < handedFreshMs ? { doc, handedAt: String(at) } : undefined;
}
