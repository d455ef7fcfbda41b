/*
 * Turns one job from a project's log, an `unknown` value, into a `JobFacts`, or into undefined
 * when it cannot pass as an ended job. `readLoggedJob` hands the value to `job`, whose `shape`
 * puts together the smaller schemas above it for log entries, failures, questions, cards and
 * changed files. Damage is contained as far down as possible: many members have a fallback, a
 * record of entries loses just the bad ones, and a few members without a fallback refuse the whole
 * job. No state is kept between calls. The schemas are constants built from top to bottom, so each
 * has to stand above those that use it.
 */
import type { JobFacts, LineCount } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ProposedSelection } from '@vantora/studio-contracts/media/pictureSelection.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { z } from 'zod';

import { isSessionId } from '@vantora/agents/engines.ts';
import { isPeekable } from '@vantora/studio-server/changes/countLines.ts';
import { readChatOffer, readMotionCard, readPlan } from './cards/cards.ts';
import { attachment, fields, listOfSound, orNothing, requestShape, text, texts, yes } from './requestSchema.ts';
import { readTarget } from './requests/readPointing.ts';

// An ended job as its project's log holds it. The log goes wherever its project goes, and may have been written by an
// earlier version or by anybody: pages and agents get nothing of it that was not read here.

const time = z.number();
/**
 * Keeps a logged false apart from a missing value.
 */
const flag = z.boolean();
/**
 * Whole numbers from 0 up: 3 passes, while -1 and 2.5 fail.
 */
const count = z.int().min(0);
/**
 * For members that have no meaning once the job has ended: whatever the log holds there, even a
 * well-formed value, reads as undefined and does not fail the job.
 */
const absent = z.undefined().catch(undefined);
/**
 * `time` serves here as a plain finite number. All four are needed, but no range is checked, so a
 * negative width passes.
 */
const box = z.object({ x: time, y: time, width: time, height: time });

/**
 * Spread into both the `step` and the `command` entry, so a change here changes both. Without `id`
 * or `startedAt` the entry fails.
 */
const call = {
  id: text,
  startedAt: time,
  endedAt: orNothing(time),
  failed: orNothing(yes),
  blocked: orNothing(text),
  declined: orNothing(yes),
  output: orNothing(text),
  outputCut: orNothing(yes),
  exitCode: orNothing(time),
};
/**
 * Null is a value of its own here: an `edit` entry must have both `before` and `after`, and null
 * passes where a missing one fails.
 */
const place = z.object({ start: time, duration: time, track: time, held: orNothing(yes) }).nullable();
const paid = z.object({
  id: orNothing(text),
  what: orNothing(text),
  how: orNothing(text),
  credits: orNothing(time),
  files: orNothing(texts),
});
/**
 * A literal with an array takes one of its members, not the array: each label is 0 or 1, and
 * `pick` is 0, 1 or 2. `box` may be null but not missing.
 */
const selection: z.ZodType<ProposedSelection> = z.object({
  prompts: z.object({
    points: z.array(z.tuple([time, time])),
    labels: z.array(z.literal([0, 1])),
    box: z.tuple([time, time, time, time]).nullable(),
  }),
  pick: z.literal([0, 1, 2]),
  label: text,
});
const stageRow = z.object({
  key: text,
  id: orNothing(text),
  kind: text,
  label: text,
  from: orNothing(time),
  to: orNothing(time),
});

const at = orNothing(time);
/**
 * `kind` alone picks the branch, and the others are not tried, so an entry of an unknown kind
 * fails even if its members would fit elsewhere. A new kind of `LogEntry` needs its branch here,
 * or it is lost when the log is read back.
 */
const entry: z.ZodType<LogEntry> = z.discriminatedUnion('kind', [
  z.object({ at, kind: z.enum(['text', 'thinking']), text }),
  z.object({ at, kind: z.literal('step'), ...call, name: text, target: text.catch(''), file: orNothing(text) }),
  z.object({ at, kind: z.literal('command'), ...call, command: text, description: orNothing(text) }),
  z.object({
    at,
    kind: z.literal('write'),
    path: text,
    times: orNothing(z.array(time)),
    movedFrom: orNothing(text),
    created: orNothing(yes),
    unheard: orNothing(yes),
  }),
  z.object({
    at,
    kind: z.literal('edit'),
    key: text,
    before: place,
    after: place,
    write: orNothing(time),
    label: orNothing(text),
    range: orNothing(z.tuple([time, time])),
    frame: orNothing(z.object({ selector: text })),
    section: orNothing(z.object({ key: text })),
  }),
  z.object({ at, kind: z.literal('stage'), row: stageRow, write: orNothing(time) }),
  z.object({ at, kind: z.enum(['accessLimited', 'imageRemoved', 'compacted']) }),
  z.object({
    at,
    kind: z.literal('still'),
    key: text,
    was: text,
    after: text,
    rect: box,
    boxes: z.array(z.object({ was: orNothing(box), after: orNothing(box) })),
  }),
  z.object({ at, kind: z.literal('strip'), key: text, dir: text, start: time, fps: time, frames: time }),
  z.object({
    at,
    kind: z.literal('picture'),
    verb: text,
    asset: text,
    label: text,
    from: orNothing(text),
    selection: orNothing(selection),
    shownBy: orNothing(z.object({ vnaId: text, file: text })),
  }),
  z.object({
    at,
    kind: z.literal('zentrikKey'),
    need: text,
    key: orNothing(text),
    stopped: orNothing(flag),
    makes: orNothing(text),
    prompt: orNothing(text),
    model: orNothing(text),
  }),
  z.object({ at, kind: z.literal('brandKit'), kitId: text, name: text, colors: texts }),
  z.object({ at, kind: z.literal('credits'), used: time, paid: orNothing(listOfSound(paid)) }),
]);

/**
 * `kind`, `engine` and `message` fall back, so a failure that lost them is still shown as one:
 * with none of the three it reads as 'failed' with two empty texts.
 */
const failure: z.ZodType<RunFailure> = z.object({
  kind: text.catch('failed'),
  engine: text.catch(''),
  message: text.catch(''),
  detail: orNothing(text),
  failureKind: orNothing(text),
  cause: orNothing(text),
  stage: orNothing(z.enum(['launch', 'spawn'])),
  notTaken: orNothing(yes),
  resets: orNothing(text),
  resetsAt: orNothing(time),
  have: orNothing(text),
  need: orNothing(text),
  model: orNothing(text),
  modelName: orNothing(text),
  update: orNothing(text),
  updateFailed: orNothing(text),
  updateWhy: orNothing(text),
  signIn: orNothing(text),
  needsFullAccess: orNothing(yes),
  command: orNothing(text),
  step: orNothing(text),
  missingFile: orNothing(text),
  procs: orNothing(listOfSound(fields)),
  startStage: orNothing(text),
  toolsListed: orNothing(flag),
  toolsListedS: orNothing(time),
});

const option = z.object({
  label: text,
  description: text.catch(''),
  picture: orNothing(text),
  recommended: orNothing(flag),
  variant: orNothing(z.enum(['primary', 'ghost'])),
});
/**
 * Just `id` and `question` must be sound. An item with those two alone reads with no options,
 * `multiple` false, `other` true and `secret` false.
 */
const item: z.ZodType<QuestionItem> = z.object({
  id: text,
  header: text.catch(''),
  question: text,
  options: listOfSound(option).catch([]),
  multiple: flag.catch(false),
  other: flag.catch(true),
  secret: flag.catch(false),
  details: orNothing(texts),
  place: orNothing(fields),
  asked: orNothing(text),
  upload: orNothing(flag),
  avatar: orNothing(z.object({ seconds: time })),
  kitIds: orNothing(texts),
  makes: orNothing(fields),
  note: orNothing(text),
  compact: orNothing(flag),
  subtitle: orNothing(text),
  stepGroups: orNothing(listOfSound(z.object({ app: text, steps: texts }))),
  described: orNothing(flag),
  addCredits: orNothing(flag),
});
/**
 * A question without a single item is refused, since there would be nothing to show. It serves the
 * expired and the asynchronous question; the open one, `question`, is not taken from a log at all.
 */
const question = orNothing(z.object({ items: listOfSound(item).refine(({ length }) => length > 0) }));

/** A card is read as if an agent had just sent it, and keeps what became of it. */
function card<Card extends object, Outcome extends z.ZodRawShape>(
  read: (value: unknown) => Card | undefined,
  outcome: Outcome,
) {
  // Read apart from the card itself, because `read` returns the card's own members and need not
  // know of an outcome.
  const kept = z.object(outcome);
  return z
    .unknown()
    .optional()
    .transform((value) => {
      // Gets the raw value, which is undefined when the job has no such card, so `read` has to
      // bear that.
      const sound = read(value);
      // Without a sound card its outcome is dropped too. With one, an outcome that fails to parse
      // has undefined as `data`, and spreading that adds nothing: the card stays. Where both name
      // a member, the outcome wins.
      return sound && { ...sound, ...kept.safeParse(value).data };
    });
}

/**
 * Needs a text or at least one attachment; an attachment list of length 0 counts as none.
 */
const message = z
  .object({ text: orNothing(text.min(1)), attachments: orNothing(listOfSound(attachment)) })
  .refine((said) => said.text !== undefined || said.attachments?.length);

/**
 * Strict, unlike the objects around it: a member of another name fails the count instead of being
 * stripped. An empty object fails as well, and `byName` then leaves that path out.
 */
const lineCount: z.ZodType<LineCount> = z
  .strictObject({
    added: count.optional(),
    removed: count.optional(),
    peek: z.array(z.object({ sign: text, text })).optional(),
  })
  .refine((counts) => Object.keys(counts).length > 0);
/**
 * `from` and `to` pass unread, so whoever uses them gets whatever the log held and must check it
 * there.
 */
const fileEdit = z.object({
  kind: text.min(1),
  props: orNothing(texts),
  name: z.object({ id: orNothing(text), vna: orNothing(text) }),
  from: z.unknown().optional(),
  to: z.unknown().optional(),
});

/** A record of entries by name. A damaged entry is left out, and the others stay. */
function byName<Schema extends z.ZodType>(value: Schema) {
  // With `count`, { a: 3, b: -1 } becomes { a: 3 }. Parsing the record as a whole would lose `a`
  // along with `b`.
  return fields.transform((all) => {
    const sound = Object.entries(all).flatMap(([name, one]) => {
      const read = value.safeParse(one);
      // `flatMap` takes off one level of array, hence the pair inside another: it adds one pair,
      // and the empty array adds none. `read.data` rather than `one` carries on the schema's
      // fallbacks and stripped members.
      return read.success ? [[name, read.data] as const] : [];
    });
    return Object.fromEntries(sound) as Record<string, z.output<Schema>>;
  });
}

/** This app shows lines of some kinds of files only; those of others were put there by somebody else. */
function withoutForeignLines(counts: Record<string, LineCount>): Record<string, LineCount> {
  // `count` is here the rest of the entry, `added` and `removed`, and hides the schema of that
  // name.
  const shown = Object.entries(counts).map(([path, { peek, ...count }]) => {
    // For a path that is not peekable, { added: 4, removed: 1, peek } keeps its two numbers and
    // loses `peek`. Spreading false or undefined adds no key, which the next step relies on.
    return [path, { ...count, ...(peek && isPeekable(path) && { peek }) }] as const;
  });
  // An entry that held nothing but a foreign `peek` is empty by now. It goes, as `lineCount`
  // refuses empty ones too.
  return Object.fromEntries(shown.filter(([, count]) => Object.keys(count).length > 0));
}

/** Each public field of a job has its line here: the compiler asks for a new one's. */
type Shape = { [Name in keyof Required<JobFacts>]: z.ZodType<JobFacts[Name]> };

/**
 * `id`, `status` and `startedAt` have no fallback, so a job without them is refused.
 * `requestShape` comes first, so a line below wins over one of the same name there. `activity`
 * always comes out as an empty text, since nothing goes on in an ended job. A new member should
 * have a fallback or be optional, or jobs logged before it existed would no longer be read.
 */
const shape: Shape = {
  ...requestShape,
  id: text,
  kind: z.enum(['run', 'comment', 'mcp', 'onboarding']).catch('run'),
  // One that was at work when the app stopped is none.
  status: z.enum(['done', 'failed', 'cancelled']),
  projectPath: text.catch(''),
  engine: text.catch(''),
  instruction: text.catch(''),
  target: z.unknown().optional().transform(readTarget),
  lane: text.catch(''),
  queuePlace: absent,
  from: orNothing(text),
  trigger: orNothing(z.literal('notice')),
  number: orNothing(z.int().min(1)),
  chatStart: orNothing(z.object({ id: text.min(1), at: time, forkOf: orNothing(text.nullable()) })),
  chatTurn: orNothing(flag),
  continues: orNothing(text),
  resend: orNothing(text),
  startedAt: time,
  ranAt: orNothing(time),
  heardAt: orNothing(time),
  endedAt: orNothing(time),
  asleepMs: orNothing(time),
  firstFrameAt: orNothing(time),
  runId: orNothing(text),
  activity: z
    .unknown()
    .optional()
    .transform(() => ''),
  message: orNothing(text),
  failure: orNothing(failure),
  heldUntil: orNothing(time),
  heldBy: absent,
  holdsTimeline: absent,
  notice: orNothing(text),
  accessNote: orNothing(text),
  closingNote: orNothing(text),
  log: listOfSound(entry).catch([]),
  steps: listOfSound(fields).catch([]),
  context: orNothing(z.object({ tokens: orNothing(time), window: orNothing(time) })),
  sessionId: orNothing(text.refine(isSessionId)),
  rules: orNothing(text),
  movedFrom: orNothing(text),
  steersDelivered: orNothing(count),
  steerPlaces: orNothing(byName(count)),
  steersCarriedBy: orNothing(text),
  question: absent,
  asked: orNothing(listOfSound(z.object({ label: text, answer: text, parts: orNothing(texts), after: count }))),
  expiredQuestion: question,
  asyncQuestion: question,
  permission: orNothing(z.object({ tool: text })),
  messages: orNothing(listOfSound(message)),
  motion: z.unknown().optional().transform(readMotionCard),
  plan: card(readPlan, {
    started: orNothing(listOfSound(z.object({ name: text, projectPath: text, jobId: text }))),
  }),
  chatOffer: card(readChatOffer, { opened: orNothing(z.object({ chatId: text })), ran: orNothing(flag) }),
  access: orNothing(z.enum(['auto', 'full'])),
  resolvedChoice: orNothing(z.object({ model: orNothing(text), effort: orNothing(text) })),
  computerRefusals: orNothing(count),
  retried: orNothing(flag),
  refusedPick: orNothing(text),
  fastRefused: orNothing(flag),
  changedFiles: orNothing(texts),
  historyFiles: orNothing(texts),
  unpinned: orNothing(texts),
  lineCounts: orNothing(byName(lineCount).transform(withoutForeignLines)),
  fileEdits: orNothing(byName(listOfSound(fileEdit))),
  referenceChanges: orNothing(
    listOfSound(z.object({ dir: text, entryId: text, files: texts, undone: orNothing(flag) })),
  ),
  historyEntryId: orNothing(text),
  historyPeers: orNothing(texts),
  undoEntryId: orNothing(text),
  partlyUndone: orNothing(flag),
  check: orNothing(
    z.object({
      state: z.enum(['checked', 'unchecked']).catch('unchecked'),
      why: orNothing(z.enum(['blocked', 'timed-out'])),
      cause: orNothing(text),
      problems: orNothing(listOfSound(z.object({ message: text, where: orNothing(text), at: orNothing(time) }))),
    }),
  ),
  video: orNothing(flag),
  picks: orNothing(listOfSound(z.object({ id: text, took: text }))),
  pluginOffer: orNothing(z.object({ id: text, triedBy: orNothing(text) })),
  pluginOpened: orNothing(fields),
  pluginKept: orNothing(flag),
  reviewResults: orNothing(byName(fields)),
  reviewCompletions: orNothing(byName(z.enum(['resolved', 'superseded']))),
  dismissed: orNothing(flag),
  shipped: orNothing(flag),
  cutOff: orNothing(flag),
};

/**
 * Members that `shape` does not name are stripped, so they reach nobody.
 */
const job = z.object(shape);

/** Nothing: it is no ended job. */
export function readLoggedJob(logged: unknown): JobFacts | undefined {
  // `safeParse` does not throw on unsound input; a refused job has undefined as `data`.
  const read: JobFacts | undefined = job.safeParse(logged).data;
  // Members that came out undefined, such as `queuePlace`, lose their key, so spreading this job
  // over another object cannot wipe a value there. This goes one level deep: nested objects may
  // still hold undefined members.
  return read && (Object.fromEntries(Object.entries(read).filter(([, value]) => value !== undefined)) as typeof read);
}
