/*
 * Turns a flag's payload into a list of examples, joining each with its template and views from
 * two tables keyed by id. A payload without a list of examples gives an empty result, while a
 * faulty entry costs itself alone.
 */
import type { ReferenceExample } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { z } from 'zod';
import { parsePayload } from './launchBanners.ts';

const mostRead = 60;

const example = z.looseObject({ id: z.string().min(1), name: z.string().min(1), kind: z.string().optional() });
/**
 * A missing or malformed table becomes an empty one, so the examples survive it.
 */
const table = z.record(z.string(), z.unknown()).catch({});
const payloadForm = z.object({ examples: z.array(z.unknown()), templates: table, views: table });

/** Reads the videos that can be remade. `trimmed` hears how many were read and how many were too many. */
export function readReferenceExamples(
  payload: unknown,
  trimmed: (kept: number, dropped: number) => void,
): ReferenceExample[] {
  const read = payloadForm.safeParse(parsePayload(payload)).data;
  if (!read) return [];
  const { examples, templates, views } = read;
  // Counted before entries are checked: of 75, 15 are surplus, and refused ones among the first 60
  // are not replaced.
  const surplus = examples.length - mostRead;
  if (surplus > 0) {
    console.warn(`reference examples: ${surplus} past the ${mostRead} read`);
    trimmed(mostRead, surplus);
  }
  const kept = new Map<string, ReferenceExample>();
  for (const [place, entry] of examples.slice(0, mostRead).entries()) {
    const { data, error } = example.safeParse(entry);
    if (!data) {
      const path = error.issues[0]!.path.join('.');
      console.warn(`reference examples: payload entry ${place} refused at ${path}`);
      continue;
    }
    const { id, kind } = data;
    // The first valid entry with an id wins.
    if (kept.has(id)) continue;
    const template = kind !== 'series' && Object.hasOwn(templates, id) ? templates[id] : undefined;
    const view = Object.hasOwn(views, id) ? views[id] : undefined;
    // An entry's own template and views are discarded, so these come from the tables or not at
    // all.
    const { template: _own, views: _ownViews, ...fields } = data;
    kept.set(id, {
      ...fields,
      id,
      ...(template !== undefined && { template }),
      ...(view !== undefined && { views: view }),
    } as ReferenceExample);
  }
  return [...kept.values()];
}
