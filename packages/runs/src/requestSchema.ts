import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { z } from 'zod';

import { knownEfforts } from '@vantora/agents/models.data.ts';
import { readGestures, readMark, readReviewCompletion, readSeconds, readStill } from './requests/readPointing.ts';

// What a request says, whether a page sends it or a project's log remembers it.

/** What does not fit is left out; the rest still counts. */
export const orNothing = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);

/** A damaged item costs itself alone. */
export const listOfSound = <Schema extends z.ZodType>(item: Schema) =>
  z.array(z.unknown()).transform((items) =>
    items.flatMap((one): z.output<Schema>[] => {
      const read = item.safeParse(one);
      return read.success ? [read.data] : [];
    }),
  );

export const text = z.string();
export const texts = listOfSound(text);
export const yes = z.literal(true);
export const fields = z.record(z.string(), z.unknown());
const id = z.string().regex(/^[\w:.-]{1,200}$/);
const count = z.int().transform((value) => Math.max(0, value));
const readBy = <Value>(read: (value: unknown) => Value) => z.unknown().optional().transform(read);

export const attachment = z.object({
  path: text.min(1),
  kind: text.min(1),
  name: orNothing(text),
  readOnly: orNothing(z.boolean()),
  origin: orNothing(z.enum(['list', 'dialog'])),
  role: orNothing(z.literal('reference')),
  brand: orNothing(fields),
  film: orNothing(fields),
  moment: orNothing(fields),
});

/** Rows of the chat's box. The pages made them and read them again; the words are what counts here. */
const sentRow = z.looseObject({ label: text, instruction: text });
type SentRow = NonNullable<RequestDetails['sent']>['rows'][number];

type Shape = { [Name in keyof Required<RequestDetails>]: z.ZodType<RequestDetails[Name]> };

export const requestShape: Shape = {
  ask: orNothing(text),
  attachments: orNothing(listOfSound(attachment)),
  // It stands among an agent's arguments, where a dash would make an option of it.
  model: orNothing(text.regex(/^\w[\w./:@[\]-]{0,119}$/)),
  effort: orNothing(z.enum(knownEfforts)),
  fast: orNothing(yes),
  scene: orNothing(text),
  playhead: readBy(readSeconds),
  moment: readBy(readSeconds),
  mark: readBy(readMark),
  still: readBy(readStill),
  gestures: readBy(readGestures),
  sent: orNothing(z.object({ rows: listOfSound(sentRow as unknown as z.ZodType<SentRow>), words: text.catch('') })),
  threadIds: orNothing(texts),
  steers: orNothing(texts),
  brandKit: orNothing(text.min(1).nullable()),
  abilities: orNothing(texts),
  formatSkill: orNothing(text),
  plugin: orNothing(text),
  noGeneration: orNothing(yes),
  shownOn: orNothing(z.literal('card')),
  fresh: orNothing(yes),
  signInRetried: orNothing(yes),
  behind: orNothing(id),
  takesPlaceOf: orNothing(id),
  retryOf: orNothing(id),
  motionFrom: orNothing(id),
  recipeOf: orNothing(id),
  approves: orNothing(id),
  replaces: orNothing(texts),
  clientId: orNothing(id),
  zibboRequestId: orNothing(text.regex(/^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i)),
  inspirationCount: orNothing(count),
  transitionAsk: orNothing(yes),
  cutsCount: orNothing(count),
  cutsSlots: orNothing(text),
  momentIds: orNothing(texts),
  pillKinds: orNothing(texts),
  sentFrom: orNothing(text),
  commentRetry: orNothing(fields),
  reviewFrame: orNothing(text),
  reviewCompletion: readBy(readReviewCompletion),
};
