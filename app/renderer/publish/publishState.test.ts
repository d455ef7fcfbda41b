/*
 * Pins down how the publish state turns into what the panel shows. A table runs publishView over
 * single situations; the tests after it send a state through withProgress, withStatus or
 * withLastForm and then look at the view and the form. Each starts from freshState with a few
 * fields laid over it, so a case names just what matters to it. No component or service takes
 * part.
 */
import type { PublishJob, PublishProgress, PublishStatus } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { expect, test } from 'vitest';
import {
  formOf,
  freshState,
  publishView,
  withLastForm,
  withProgress,
  withStatus,
  type PublishState,
} from './publishState.ts';

/**
 * The plain case that the others vary: connected, with nothing posted. Instagram is left out of
 * offered, which a later test relies on.
 */
const status: PublishStatus = { enabled: true, connection: { connected: true }, offered: ['youtube', 'linkedin'] };
const job = (fields: Partial<PublishJob>): PublishJob => ({ job_id: '1', status: 'published', ...fields });
/**
 * Builds the error part of a state, to be spread over a fresh one. The code is 422 unless a case
 * passes another, such as 0 for 'offline'.
 */
const failed = (error_code: string, code = 422, more: object = {}): Partial<PublishState> => ({
  error: { failure: { error_code, status: code, ...more }, from: 'press' },
});

// Each row gives just its difference from a connected fresh state, so the empty one stands for a
// form nobody has sent. The two rows with a full day differ in features.schedule: where posts can
// wait for a time, the form stays open instead of giving way to 'day_full'.
test.each<{ why: string; is: Partial<PublishState>; view: string }>([
  { why: 'nothing is known', is: { status: null }, view: 'loading' },
  { why: 'the first look fails offline', is: { status: null, ...failed('offline', 0) }, view: 'offline' },
  { why: 'nothing is connected', is: { status: { ...status, connection: { connected: false } } }, view: 'connect' },
  { why: 'nothing was posted', is: {}, view: 'form' },
  { why: 'a post is on its way', is: { progress: { stage: 'uploading' } }, view: 'uploading' },
  { why: 'the last one is out', is: { status: { ...status, lastJob: job({}) } }, view: 'published' },
  { why: 'that was put away', is: { status: { ...status, lastJob: job({}) }, dismissed: true }, view: 'form' },
  {
    why: 'the last one was called off',
    is: { status: { ...status, lastJob: job({ status: 'canceled' }) } },
    view: 'form',
  },
  { why: 'the day is full', is: { status: { ...status, quota_full: true } }, view: 'day_full' },
  {
    why: 'the day is full, and posts can wait',
    is: {
      status: { ...status, quota_full: true, features: { actions: true, schedule: true, covers: true, drafts: true } },
    },
    view: 'form',
  },
  { why: 'the film is not exported', is: failed('no_export', 0), view: 'retry' },
  { why: 'the answer to the order was lost', is: failed('submit_unanswered', 0), view: 'unknown_outcome' },
  { why: 'access was taken away', is: failed('auth_revoked'), view: 'reconnect' },
  { why: 'the line went before anything left', is: failed('offline', 0), view: 'offline' },
])('$why: the panel shows "$view"', ({ is, view }) => {
  // The row is spread last, so it can replace even the status, as the rows with null do.
  expect(publishView({ ...freshState('Boat'), status, ...is })).toBe(view);
});

/**
 * Fills in the fields that a progress report needs, so a test names just the stage and its
 * outcome.
 */
const told = (fields: Partial<PublishProgress>): PublishProgress => ({
  ...{ runId: '1', projectPath: '/a', platform: 'youtube', stage: 'uploading' },
  ...fields,
});

test('a post that is called off leaves the form as it was, one that came takes its own answers along', () => {
  const written = { ...freshState('Boat'), status, submitting: true };
  // The answers must differ from null here, or the reset after a finished post could not be told
  // from no change.
  written.youtube = { ...written.youtube, title: 'First boat', madeForKids: false, scheduledAt: '2026-12-30T10:00' };
  // Calling off is not treated as a failure: the view is the form again, and no field has changed.
  const off = withProgress(written, told({ stage: 'failed', error_code: 'cancelled' }));
  expect([publishView(off), off.youtube]).toEqual(['form', written.youtube]);
  // Once the post is out, the title stays for a next one, while the answer about kids and the time
  // return to null and have to be given anew.
  const out = withProgress(written, told({ stage: 'done', job: job({}) }));
  expect([publishView(out), out.youtube]).toMatchObject([
    'published',
    { title: 'First boat', madeForKids: null, scheduledAt: null },
  ]);
});

test('a missing export is over once there is one, and a platform that is not offered any more gives way', () => {
  // Two things are out of date at once: the 'no_export' error, and a platform that the status does
  // not offer.
  const state = { ...freshState(), status, platform: 'instagram' as const, ...failed('no_export', 0) };
  // The seconds tell that there is a film now, which ends the error. As 'instagram' is not in
  // offered, the platform falls back to 'youtube'.
  const next = withStatus(state, { ...status, seconds: 9 });
  expect([publishView(next), next.platform]).toEqual(['form', 'youtube']);
});

test('the line is back: what failed for want of it is over, and a post that is under way shows', () => {
  const state = { ...freshState(), status, ...failed('offline', 0) };
  // Any status that arrives proves the line works, so the 'offline' error goes without a new try.
  expect(publishView(withStatus(state, status))).toBe('form');
  const publishing = { projectPath: '/a', platform: 'youtube', stage: 'posting' } as const;
  // A different error is used on purpose: a post that the status reports as under way is shown
  // even over a failure that has nothing to do with the line.
  expect(publishView(withStatus({ ...state, ...failed('strange') }, { ...status, publishing }))).toBe('posting');
});

test('a time that the service refuses is said beside the time', () => {
  // The refusal goes to timeRefused and not to a failure screen, so the form stays open and
  // ScheduleRow can put the words under the time.
  const next = withProgress({ ...freshState(), status }, told({ stage: 'failed', error_code: 'schedule_too_soon' }));
  expect([publishView(next), next.timeRefused]).toEqual(['form', 'schedule_too_soon']);
});

test('after a new start the form is as it was sent, but for what belongs to a post that is out', () => {
  // So far ahead that the time is still to come whenever the test runs.
  const at = '2199-12-30T10:00:00.000Z';
  const last = { title: 'Boats!', share_to_feed: false, scheduled_at: at, thumbnail_at_seconds: 2 };
  const state = { ...freshState('Boat'), status, platform: 'instagram' as const };
  // There and back: the sent fields go into the form and come out of formOf unchanged. The time is
  // part of it, so its way through local text must end at the same instant.
  expect(formOf(withLastForm(state, 'instagram', last))).toEqual(last);
  // The last job carries the same title, so that form has already been posted. Title, time and
  // cover are then dropped, while the choice about the feed is kept.
  const posted = { ...state, status: { ...status, lastJobs: { instagram: job({ title: 'Boats!' }) } } };
  expect(formOf(withLastForm(posted, 'instagram', last))).toEqual({ title: '', share_to_feed: false });
  // A touched field was edited since the start and keeps its text; the untouched title takes the
  // one that was sent.
  const written = { ...freshState('Boat'), status, touched: { description: true as const } };
  written.youtube = { ...written.youtube, description: 'Mine' };
  expect(withLastForm(written, 'youtube', { title: 'First', description: 'Old' }).youtube).toMatchObject({
    ...{ title: 'First', description: 'Mine' },
  });
});
