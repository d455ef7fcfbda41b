import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { knownEfforts } from '@vantora/agents/models.data.ts';
import { readGestures, readMark, readReviewCompletion, readSeconds, readStill } from './requests/readPointing.ts';

type Read = (value: unknown) => unknown;

const text: Read = (value) => (typeof value === 'string' ? value : undefined);
const id: Read = (value) => (typeof value === 'string' && /^[\w:.-]{1,200}$/.test(value) ? value : undefined);
const texts: Read = (value) => (Array.isArray(value) ? value.filter((item) => typeof item === 'string') : undefined);
const yes: Read = (value) => (value === true ? true : undefined);
const record: Read = (value) => fieldsOf(value);
const count: Read = (value) => (Number.isSafeInteger(value) ? Math.max(0, Number(value)) : undefined);

/** What a page may send with a request; anything else is left out. */
const readers: { [Key in keyof Required<RequestDetails>]: Read } = {
  ask: text,
  attachments: (value) => (value === undefined ? undefined : readAttachments(value)),
  // It stands among an agent's arguments, where a dash would make an option of it.
  model: (value) => (value === undefined ? undefined : known(value, /^\w[\w./:[\]-]{0,119}$/, 'model')),
  effort: (value) =>
    value === undefined ? undefined : known(value, new RegExp(`^(?:${knownEfforts.join('|')})$`), 'effort level'),
  fast: yes,
  scene: text,
  playhead: readSeconds,
  moment: readSeconds,
  mark: readMark,
  still: readStill,
  gestures: readGestures,
  sent: (value) => fieldsOf(value) && { rows: listOf(fieldsOf(value)?.rows), words: textOf(fieldsOf(value)?.words) },
  threadIds: texts,
  steers: texts,
  brandKit: (value) => (value === null ? null : text(value) || undefined),
  abilities: texts,
  formatSkill: text,
  plugin: text,
  noGeneration: yes,
  shownOn: (value) => (value === 'card' ? value : undefined),
  fresh: yes,
  signInRetried: yes,
  behind: id,
  takesPlaceOf: id,
  retryOf: id,
  motionFrom: id,
  recipeOf: id,
  approves: id,
  replaces: texts,
  clientId: id,
  zibboRequestId: (value) =>
    value === undefined ? undefined : known(value, /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i, 'guide request'),
  inspirationCount: count,
  transitionAsk: yes,
  cutsCount: count,
  cutsSlots: text,
  momentIds: texts,
  pillKinds: texts,
  sentFrom: text,
  commentRetry: record,
  reviewFrame: text,
  reviewCompletion: readReviewCompletion,
};

export function readRequestDetails(details: unknown): RequestDetails {
  const given = fieldsOf(details) ?? {};
  const read = Object.entries(readers).map(([name, reader]) => [name, reader(given[name])] as const);
  return Object.fromEntries(read.filter(([, value]) => value !== undefined)) as RequestDetails;
}

function known(value: unknown, form: RegExp, name: string): string {
  if (typeof value === 'string' && form.test(value)) return value;
  throw new Refusal(`Vantora does not know this ${name}. Choose another one, then send again.`);
}

function readAttachments(value: unknown): unknown {
  const items = listOf(value);
  const whole = Array.isArray(value) && items.length === value.length;
  if (whole && items.every(({ path, kind }) => textOf(path) && textOf(kind))) return items;
  throw new Refusal('A file of this request could not be read. Take it out, add it again and send once more.');
}
