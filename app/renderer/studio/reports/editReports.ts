/** Usage records of edits that went wrong. They hold kinds and shapes alone. */
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { failureSentence, track } from '../../frame/reports.ts';
import { fileOf } from '../clipKey.ts';
import { StudioRequestError } from '../saves/saveErrors.ts';
import type { SavePause } from '../saves/saveQueue.ts';
import { attemptOf } from '../saves/withSaveRetry.ts';
import { errorShapeFields, pathFields, type UsageFields } from './usageFields.ts';

export interface EditAbout {
  kind: 'move' | 'resize' | 'split' | 'razor' | 'fx' | 'group' | 'delete';
  cut?: ReturnType<typeof cutFacts>;
}

/** The first that a sentence fits. */
const REASONS = {
  conflict: /changed outside|changed while|file conflict|changed elsewhere/,
  locked: /is locked|locked clip|is editing|folder is gone/,
  'not-found': /not in its file|was not found|made by/,
  'outside-clip': /playhead inside/,
  paused: /is paused/,
};
const STEPS = { read: /Failed to read/, write: /could not be saved|Could not save/ };
const CAUSES = { network: /fetch|network/i, timeout: /timed out/i, 'disk-full': /disk|space/i };
/**
 * A verb outside this list is reported as 'other', so no free word of a message gets into a
 * record.
 */
const VERBS = new Set('add cut fix freeze group open patch paste read replace save toggle ungroup'.split(' '));

/**
 * The order of a table decides: a message with both 'fetch' and 'timed out' is 'network', as that
 * key comes first.
 */
const classify = (table: Record<string, RegExp>, message: string) =>
  Object.keys(table).find((name) => table[name]!.test(message));

/**
 * Without details of an edit, a message must fit a known reason or step to be counted; a cause
 * alone is not enough. A failed move with 'Could not save (404): gone' becomes
 * timeline_edit_failed:other:move:write:none:na:na:na.
 */
export function reportEditFailure(message: string, about?: EditAbout): void {
  const [reason, step] = [classify(REASONS, message), classify(STEPS, message)];
  if (!about && !reason && !step) return;
  // An edit without a cut still fills both places, so the fields after them keep their position in
  // the joined record.
  const { duration, cut } = about?.cut ?? { duration: 'na', cut: 'na' };
  const cause = classify(CAUSES, message) ?? 'none';
  const shape = reason || step ? 'na' : failureShape(message);
  const fields = [reason ?? 'other', about?.kind ?? 'unknown', step ?? 'unmatched', cause, duration, cut, shape];
  track(['timeline_edit_failed', ...fields].join(':'));
}

/**
 * Reduces a message to a verb and a class of status, for messages that no reason or step fits.
 * 'Cannot open (500)' gives open-5xx.
 */
export function failureShape(message: string): string {
  const verb = /^(?:Failed to|Couldn't|Could not|Cannot|Can't|Unable to) +(\w+)/i.exec(message)?.[1]?.toLowerCase();
  // A status counts in brackets before a colon or the end, or after HTTP at the very end; at most
  // one of the two groups is filled.
  const [, inBrackets, atEnd] = /\((\d)\d\d\)(?::|$)|HTTP (\d)\d\d$/.exec(message) ?? [];
  const status = /^[45]$/.test(inBrackets ?? atEnd ?? '') ? `${inBrackets ?? atEnd}xx` : undefined;
  if (!verb) return status ? `other-${status}` : 'plain';
  return `${VERBS.has(verb) ? verb : 'other'}-${status ?? 'none'}`;
}

const EDGE: Seconds = 0.03;

/**
 * Tells where a cut fell in a clip without giving its times. For a clip from 1 to 3, a cut at 1.02
 * is 0.02 from the start and so 'edge', one at 2 is 'inside', and one at exactly 1 or 3 is
 * outside.
 */
export function cutFacts({ start, duration }: Pick<TimelineElement, 'start' | 'duration'>, time: Seconds) {
  if (!(Number.isFinite(duration) && duration > 0)) return { duration: 'missing', cut: 'na' };
  const [after, before] = [time - start, start + duration - time];
  if (!Number.isFinite(after)) return { duration: 'known', cut: 'na' };
  if (after <= 0 || before <= 0) return { duration: 'known', cut: after <= 0 ? 'before-start' : 'after-end' };
  return { duration: 'known', cut: Math.min(after, before) <= EDGE ? 'edge' : 'inside' };
}

function trackFields(event: string, fields: UsageFields): void {
  track([event, ...Object.entries(fields).map((pair) => pair.join('='))].join(':'));
}

const statusOf = (error: unknown) => (error instanceof StudioRequestError ? error.status : 'none');

/**
 * The details are taken apart before the mutation because its fallback reads them; the other way
 * round would throw. Of several targets the first alone is described.
 */
export function reportSaveFailure(
  error: unknown,
  paths: readonly ProjectPath[],
  { about, mutation = about?.kind, label, targets: [target] = [] }: StepInfo & { about?: EditAbout; mutation?: string },
): void {
  trackFields('save_failure', {
    source: 'dom_edit',
    status_code: statusOf(error),
    attempt: attemptOf(error) ?? 'none',
    mutation_type: mutation ?? 'unknown',
    // The rest of a label, and what an element is called, are the person's own words.
    label: label.split(' ')[0]!,
    target_kind: target ? (target.id ? 'id' : target.vnaId ? 'edit-id' : 'selector') : 'none',
    ...pathFields('file', paths.join(',')),
    ...errorShapeFields('error', failureSentence(error)),
  });
}

/** Half an order is none: one thing that is not in the picture holds up all that were to change places with it. */
export function reportUnmatched(layers: readonly (PatchTarget & { label: string })[]): void {
  const targets = layers.map(({ id, vnaId, selector, label }) => id ?? vnaId ?? selector ?? label).join(', ');
  const paths = [...new Set(layers.map(fileOf))].join(',');
  // The console names files and targets in full; the usage record below gets a fixed sentence and
  // the shape of the paths.
  console.warn(`[studio] z-index reorder: could not match ${layers.length} target(s) in ${paths}: ${targets}`);
  trackFields('save_failure', {
    source: 'dom_edit',
    mutation_type: 'z-reorder-unmatched',
    ...pathFields('file', paths),
    ...errorShapeFields('error', 'Batch patch target(s) unmatched'),
  });
}

/** Answers what the person is told. */
export function describeSaveQueuePause({ error, consecutiveFailures }: SavePause): string {
  // Each call sends a record, so asking twice about one pause counts it twice.
  const fields = { source: 'dom_edit', status_code: statusOf(error), consecutive_failures: consecutiveFailures };
  trackFields('save_queue_paused', fields);
  return 'Auto-save is paused. Check your connection.';
}

const SLOW_DELETE_MS = 3_000;

/** A delete that seems to do nothing is the fault that people forgive least. */
export async function timedDelete<Result extends { status: string }>(
  route: string,
  deleting: Promise<Result>,
): Promise<Result> {
  const began = performance.now();
  const warn = () => console.warn(`[timeline] Delete from the ${route} still waiting after ${SLOW_DELETE_MS} ms`);
  const timer = setTimeout(warn, SLOW_DELETE_MS);
  // A rejected delete clears the timer too, then passes to the caller without a record.
  const result = await deleting.finally(() => clearTimeout(timer));
  const ms = performance.now() - began;
  const done = ms >= SLOW_DELETE_MS ? 'slow' : 'done';
  const outcome = result.status === 'saved' ? done : result.status === 'refused' ? 'refused-other' : 'kept';
  // The bound of 3 seconds matches SLOW_DELETE_MS, so 'slow' does not go with '1-3s'; a change to
  // one needs the other. A delete saved after 3,400 ms is 'slow' and '3-10s'.
  const waited = ms < 1_000 ? 'under-1s' : ms < 3_000 ? '1-3s' : ms < 10_000 ? '3-10s' : 'over-10s';
  track(`timeline_delete_press:${route}:${outcome}:${waited}`);
  return result;
}
