import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { createHash } from 'node:crypto';
import { z } from 'zod';
import { type PaidBy, paidBy } from './payer.ts';

const folder = '.vantora/paid-calls';
const mostSends = 64;

/** A request that left, or was about to: under this idempotency key the service answers it again and charges nothing. */
export interface PaidSend {
  key: string;
  by: PaidBy;
  at: Epoch;
}

/** What a call has brought into the project. Callers add fields of their own. */
export interface SavedResult {
  path: string;
  [field: string]: unknown;
}

/**
 * `''`: nothing was sent. `unconfirmed`: `sends` went out, and perhaps arrived. `unsaved`: accepted as `zentrikId`, the
 * results are to be fetched. `damaged` counts as paid: the person is asked, nothing is sent.
 */
type Content =
  | { reason: ''; sends: [] }
  | { reason: 'unconfirmed'; sends: PaidSend[] }
  | { reason: 'unsaved'; sends: []; zentrikId?: string; by?: PaidBy }
  | { reason: 'saved'; sends: []; saved: SavedResult[] }
  | { reason: 'damaged'; sends: [] };

const path = z
  .string()
  .regex(/^(assets|\.vantora\/spoken)\/[^\\]+$/)
  .refine((name) => !name.split('/').includes('..'));
const content = z.discriminatedUnion('reason', [
  z.object({
    reason: z.literal('unconfirmed'),
    sends: z.array(z.object({ key: z.string().min(1), by: paidBy, at: z.number() })).max(mostSends),
  }),
  z.object({ reason: z.literal('unsaved'), zentrikId: z.string().regex(/^[a-z\d]{1,128}$/i), by: paidBy.optional() }),
  z.object({ reason: z.literal('saved'), saved: z.array(z.looseObject({ path })).min(1) }),
]);

/**
 * Opens what is known of one paid call: a small file of the project, so that neither a second press nor a restart pays
 * again. `callKey` names the wish, the same at every try: the project, the request, what is asked for; no times.
 */
export async function paidCallRecord(project: Folder, callKey: string) {
  const file = `${folder}/${createHash('sha256').update(callKey).digest('hex')}`;
  const text = await unlessMissing(readInside(project, file).then(String));
  const exists = text !== undefined;
  const write = async (value: object) => {
    written = true;
    await writeInside(project, file, JSON.stringify(value), { mode: 0o600 });
  };
  let claimed: Promise<boolean> | undefined;
  let written = false;

  return {
    exists,
    ...parse(text ?? ''),
    /** Whether this call made the record, with its first sends; of several that try at once, one does. */
    claim: (sends: PaidSend[] = []) =>
      (claimed ??= writeInside(project, file, sends.length ? JSON.stringify({ reason: 'unconfirmed', sends }) : '', {
        mode: 0o600,
        exclusive: true,
      }).then(
        () => true,
        (failure: unknown) => {
          if (codeOf(failure) === 'EEXIST') return false;
          throw failure;
        },
      )),
    /** Before a request leaves: what is not written down here could be paid again. */
    unconfirmed: (sends: PaidSend[]) => write({ reason: 'unconfirmed', sends }),
    unsaved: (zentrikId: string, by?: PaidBy) => write({ reason: 'unsaved', zentrikId, by, sends: [] }),
    keepSaved: (saved: SavedResult[]) => write({ reason: 'saved', saved }),
    async clear() {
      if (exists || written || (await claimed)) await removeInside(project, file);
    },
  };
}

export type PaidCallRecord = Awaited<ReturnType<typeof paidCallRecord>>;

function parse(text: string): Content {
  // Earlier copies wrote the bare word.
  if (text === '' || text === 'unsaved' || text === 'unconfirmed') return { reason: text, sends: [] };
  try {
    return { sends: [], ...content.parse(JSON.parse(text)) };
  } catch {
    return { reason: 'damaged', sends: [] };
  }
}
