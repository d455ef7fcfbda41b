/** The time that a composition leaves out, as it is kept on the composition's own element. */
import type { HiddenTime } from '@vantora/studio-contracts/words/cutRecords.ts';
import { z } from 'zod';

const edge = z.number().nullable();
const hiddenTime = z.array(
  z.object({
    at: z.number(),
    seconds: z.number().positive(),
    beside: z
      .object({ id: z.string(), by: z.union([z.number(), z.literal('end')]), isOwn: z.literal(true).optional() })
      .optional(),
    fades: z.tuple([z.number(), z.number()]).optional(),
    tone: z.string().optional(),
    agent: z.array(z.tuple([z.number(), z.number()])).optional(),
    edges: z.record(z.string(), z.tuple([edge, edge])),
  }),
);

/** Pages are written by anyone: what cannot be read is no hidden time. */
export function readHiddenTime(attribute: string | null): HiddenTime[] {
  try {
    return hiddenTime.parse(JSON.parse(attribute ?? '[]')) as HiddenTime[];
  } catch {
    return [];
  }
}

export const hiddenTimeText = (hidden: readonly HiddenTime[]): string | null =>
  hidden.length > 0 ? JSON.stringify(hidden) : null;
