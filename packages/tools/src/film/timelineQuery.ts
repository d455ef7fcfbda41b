/*
 * Checks an unknown input rule by rule and returns that same object, with no defaults written into
 * it. The first broken rule throws a Refusal with its own message. The object test has to come
 * first, because the later steps take the fields apart.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';

export interface TimelineQuery {
  at?: Seconds;
  range?: [Seconds, Seconds];
  /** Where one action hands over to the next. */
  boundary?: Seconds;
  component?: { selector?: string; vnaId?: string; ref?: string };
  /** The place of the first group to tell. */
  offset?: number;
  generation?: string;
}

/**
 * A field added to TimelineQuery must be named here too, or it is refused as unknown.
 */
const members = new Set(['at', 'range', 'boundary', 'component', 'offset', 'generation']);
const time = z.number().min(0);
const words = z.string().min(1);

/** Throws what is wrong with it. */
export function readTimelineQuery(given: unknown): TimelineQuery {
  const refuse = (message: string) => {
    throw new Refusal(message);
  };
  if (typeof given !== 'object' || given === null || Array.isArray(given)) return refuse('Expected query object');
  const query = given as TimelineQuery;
  const { at, boundary, component, generation, offset = 0, range } = query;
  if (Object.keys(query).some((name) => !members.has(name))) refuse('Unknown timeline query parameter');
  if ([at, range, boundary].filter((one) => one !== undefined).length > 1)
    refuse('at, range and boundary are mutually exclusive');
  // A range that is no array is passed over here and refused by the range check below.
  const times = [at, boundary, ...(Array.isArray(range) ? range : [])].filter((one) => one !== undefined);
  if (!z.array(time).safeParse(times).success) refuse('Times must be finite non-negative seconds');
  // Equal ends are refused as well: [2, 2] is no range, and a single moment is asked for with at.
  if (range !== undefined && !(Array.isArray(range) && range.length === 2 && range[0] < range[1]))
    refuse('range must be [start,end] with start < end');
  const one = z.strictObject({ selector: words.optional(), vnaId: words.optional(), ref: words.optional() });
  // The count of keys does what the optional fields cannot: {} gives 0 and { selector, ref } gives
  // 2, and both are refused.
  if (component !== undefined && (!one.safeParse(component).success || Object.keys(component).length !== 1))
    refuse('component requires one selector, vnaId or ref');
  if (!z.int().min(0).safeParse(offset).success) refuse('offset must be non-negative integer');
  // Offset 0 is the first page and needs no generation; a later page continues an earlier answer
  // and has to name it.
  if (offset !== 0 && !generation) refuse('pagination requires generation');
  return query;
}
