/*
 * Checks an unknown input against an ordered list of small schemas and builds an inspect query
 * from it with the defaults filled in. The schemas only judge: the result is read from the given
 * object itself, so each schema is loose and looks at its own fields alone. The first one that
 * fails decides the message of the Refusal.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';

export interface QueryTarget {
  selector?: string;
  vnaId?: string;
  ref?: string;
  within?: string;
}

export interface InspectQuery {
  targets: QueryTarget[];
  descendants: boolean;
  maxBytes: number;
  time?: number;
  snippets: string[];
  generation?: string;
}

const word = z.string().min(1).max(1000);
/**
 * within is not counted: { selector, within } passes, while { within } gives 0 and { selector, ref
 * } gives 2, and both are refused.
 */
const target = z
  .looseObject({ selector: word.optional(), vnaId: word.optional(), ref: word.optional(), within: word.optional() })
  .refine(({ selector, vnaId, ref }) => [selector, vnaId, ref].filter((one) => one !== undefined).length === 1);

/**
 * Order matters: the broad shape of targets is proved before its entries are judged, so the
 * narrower message is not given for input of the wrong shape. targets must be an array even when
 * just snippets are asked for; it may then be empty.
 */
const fields = [
  {
    message: 'Provide 1–20 targets, or snippet IDs from a previous query.',
    schema: z
      .looseObject({ targets: z.array(z.unknown()).max(20), snippets: z.array(word).max(200).optional() })
      .refine(({ targets, snippets }) => targets.length > 0 || snippets?.length),
  },
  { message: 'Invalid target', schema: z.looseObject({ targets: z.array(z.looseObject({})) }) },
  {
    message: 'Each target needs exactly one selector, vnaId or ref; within is optional.',
    schema: z.looseObject({ targets: z.array(target) }),
  },
  {
    message: 'maxBytes must be 2048–256000',
    schema: z.looseObject({ maxBytes: z.int().min(2048).max(256_000).optional() }),
  },
  {
    message: 'time must be a finite non-negative number',
    schema: z.looseObject({ time: z.number().min(0).optional() }),
  },
  {
    message: 'snippet continuation requires generation',
    schema: z
      .looseObject({ snippets: z.unknown().optional(), generation: z.string().optional() })
      .refine(({ snippets, generation }) => !snippets || generation),
  },
];

/** The query, or an error that tells what is wrong with it. */
export function readInspectQuery(given: unknown): InspectQuery {
  for (const { message, schema } of fields) if (!schema.safeParse(given).success) throw new Refusal(message);
  const query = given as Partial<InspectQuery>;
  return {
    targets: query.targets!,
    descendants: query.descendants !== false,
    maxBytes: query.maxBytes ?? 12_000,
    snippets: query.snippets ?? [],
    ...(query.time !== undefined && { time: query.time }),
    ...(query.generation !== undefined && { generation: query.generation }),
  };
}
