import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { z } from 'zod';

import { fieldsOf } from '@vantora/agents/parsers/parser.ts';
import { requestShape } from './requestSchema.ts';

const request = z.object(requestShape);

const unknownWords = (what: string) => `Vantora does not know this ${what}. Choose another one, then send again.`;

/** Without these the request would be another one, so it is not sent when they cannot be read. */
const needed: Partial<Record<keyof RequestDetails, string>> = {
  model: unknownWords('model'),
  effort: unknownWords('effort level'),
  zibboRequestId: unknownWords('guide request'),
  attachments: 'A file of this request could not be read. Take it out, add it again and send once more.',
};

const lengthOf = (value: unknown) => (Array.isArray(value) ? value.length : undefined);

/** What a page may send with a request; anything else is left out. */
export function readRequestDetails(details: unknown): RequestDetails {
  const given = fieldsOf(details) ?? {};
  const read: RequestDetails = request.parse(given);
  for (const [name, sentence] of Object.entries(needed)) {
    const [sent, taken] = [given[name], read[name as keyof RequestDetails]];
    if (sent !== undefined && (taken === undefined || lengthOf(taken) !== lengthOf(sent))) throw new Refusal(sentence);
  }
  // What the app adds to each request is made anew, also for one that is sent again.
  if (read.attachments) read.attachments = read.attachments.filter(({ kind }) => kind !== 'kit-context');
  return Object.fromEntries(Object.entries(read).filter(([, value]) => value !== undefined));
}
