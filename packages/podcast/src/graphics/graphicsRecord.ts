/*
 * Reads the stored list of graphics and turns it back into text. Reading is lenient: optional
 * parts that do not fit fall away, and entries that are no known graphic are set aside as
 * `others`. Writing puts those entries back behind the known ones, so a list survives being read
 * and saved by code that does not understand all of it.
 */
import type { GraphicsList } from '@vantora/studio-contracts/podcast/graphics.ts';
import { graphicRegisters } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readOnce } from '../readOnce.ts';
import { parseRecord } from '../readRecord.ts';
import { isGraphic } from './checkEntry.ts';
import { isHex } from './look/lookOf.ts';

const registers = Object.keys(graphicRegisters) as (keyof typeof graphicRegisters)[];

/**
 * Plain strings are not enough: anything that fails `isHex`, such as "red;}", is refused as a
 * colour.
 */
const colour = z.string().refine(isHex);

/**
 * `schema` and `items` have no fallback, so a record without them does not fit at all. Keys that
 * are not named here are stripped by zod and would be lost on the next write; a new field has to
 * be added here first.
 */
const record = z.object({
  schema: z.literal(1),
  // What cannot be read is as if it were not there: the graphics themselves are worth more.
  stage: z.enum(['proposed', 'built']).default('proposed').catch('proposed'),
  register: z.enum(registers).optional().catch(undefined),
  accent: colour.optional().catch(undefined),
  settled: z.enum(['skipped', 'done']).optional().catch(undefined),
  items: z.array(z.unknown()),
  look: z
    .object({
      ...{ panel: colour, text: colour, accent: colour, display: z.string(), body: z.string() },
      fonts: z.array(z.object({ family: z.string(), weight: z.number(), file: z.string() })),
    })
    .optional()
    .catch(undefined),
});

/**
 * Each entry lands in exactly one of the two lists. A graphic stored without a source gets an
 * empty one, so later code can read `source.catalog` and the like without asking first.
 */
const parseGraphics = (text: string): GraphicsList | undefined => {
  const list = parseRecord(text, record);
  if (!list) return undefined;
  const items = list.items.filter(isGraphic).map((graphic) => ({ ...graphic, source: graphic.source ?? {} }));
  const others = list.items.filter((entry) => !isGraphic(entry));
  return { ...list, items, ...(others.length > 0 && { others }) };
};

/** Nothing before graphics were proposed for the cut. */
export const readGraphics = (project: Folder): Promise<Readonly<GraphicsList> | undefined> =>
  readOnce(project, records.graphics, parseGraphics);

/**
 * `others` is taken out of the list and never stored under its own name, which is why the record
 * above does not know it.
 */
export const graphicsText = ({ items, others = [], ...list }: GraphicsList): string =>
  jsonText({ schema: 1, ...list, items: [...items, ...others] });
