import type { Graphic, GraphicSource } from '@vantora/studio-contracts/podcast/graphics.ts';
import { isDeepStrictEqual } from 'node:util';
import { isRecord } from './checkEntry.ts';

/** What an agent writes of a graphic. Everything else is known of it by the app alone. */
const written = ['kind', 'from', 'to', 'text', 'label', 'items', 'figures', 'why'] as const;

/**
 * What an agent has written, with what the app and the person know of the graphics of the same ids. Only a person
 * approves: what has changed since is proposed again.
 */
export function mergeGraphics(stored: readonly Graphic[], entries: readonly unknown[]): unknown[] {
  const known = new Map(stored.map((graphic) => [graphic.id, graphic]));
  const merged = entries.map((given) => {
    if (!isRecord(given)) return given;
    const entry = withoutNulls(given);
    const before = known.get(entry.id as string);
    const source = builtSource(entry.source, before?.source);
    const now = {
      id: entry.id,
      ...Object.fromEntries(written.flatMap((key) => (entry[key] === undefined ? [] : [[key, entry[key]]]))),
      why: entry.why ?? '',
      source,
    };
    if (!before) return { ...now, status: 'proposed' };
    const { failed, frame, removed, status, ...same } = before;
    // Who approves a Moment approves what is made of it.
    const moment = same.source.moment?.id;
    const made = moment !== undefined && (source as GraphicSource | undefined)?.custom?.moment === moment;
    const isSame = isDeepStrictEqual({ ...same, why: same.why ?? '' }, made ? { ...now, source: same.source } : now);
    return {
      ...now,
      status: isSame ? status : 'proposed',
      ...(removed && { removed }),
      ...(frame !== undefined && { frame }),
      ...(isSame && !made && failed !== undefined && { failed }),
    };
  });
  const ids = new Set(merged.map((entry) => isRecord(entry) && entry.id));
  return [...merged, ...stored.filter(({ id, removed }) => removed && !ids.has(id))];
}

/** Agents like to say of every part that it is not there. */
const withoutNulls = (entry: Record<string, unknown>): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(entry).flatMap(([key, value]) =>
      value === null && key !== 'source' ? [] : [[key, isRecord(value) ? withoutNulls(value) : value]],
    ),
  );

/** What the build has made of a source stays, where the agent names that source again. */
function builtSource(given: unknown, before: GraphicSource | undefined): unknown {
  if (given === undefined) return {};
  if (!isRecord(given)) return given;
  // Only the build cuts people out, and knows where they lie.
  const source = given.matte === undefined ? given : { ...given, matte: isRecord(given.matte) ? {} : given.matte };
  if (!before) return source;
  const names = (kind: keyof GraphicSource) => isRecord(source[kind]) && Object.keys(source).length === 1;
  if (before.matte && names('matte')) return before;
  const moment = source.moment as { id?: unknown } | undefined;
  if (before.custom?.moment !== undefined && names('moment') && moment?.id === before.custom.moment) return before;
  return source;
}
