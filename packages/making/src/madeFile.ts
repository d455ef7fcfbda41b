import type { MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import { z } from 'zod';

/** The project may be a stranger's, and so may its records. */
export const madeFile: z.ZodType<MadeFile> = z.object({
  path: z.string().regex(/^assets\/(?!.*(?:^|\/)\.\.(?:\/|$))[^\\]+$/),
  sha: z.string().optional(),
  bytes: z.number().optional(),
  seconds: z.number().positive().optional().catch(undefined),
  job: z.string().max(128).optional().catch(undefined),
});
