/*
 * Runs the pure checks that a post meets on its way out, with plain values and no service. A form
 * goes through checkFields and its time through checkSchedule; both answer with cleaned fields or
 * a failure that holds an error_code. Failures then go through publishFailureView, and job states
 * through stageOf and hasEnded. The tables sit on the edges of the rules, and some rows break two
 * rules at once to pin which one answers first.
 */
import { expect, test } from 'vitest';
import { hasEnded, stageOf } from './jobStage.ts';
import { checkFields, checkSchedule, type PlatformLimits } from './publishFields.ts';
import { publishFailureView } from './publishFailureView.ts';
import type { PublishPlatform } from './publishRecords.ts';

/**
 * Each of these three forms passes its platform's check as it stands, so a row that spreads one
 * and changes a field is refused for that field alone.
 */
const film = { title: 'First boat', privacy_status: 'unlisted', made_for_kids: false };
const reel = { title: 'First boat', share_to_feed: true };
const post = { title: 'First boat', visibility: 'PUBLIC' };

// A row without an answer has to be accepted. Tags count with the comma between them: 249 + 250 +
// 1 = 500 still fits, 250 + 250 + 1 = 501 does not. The 31 hashtags take only 186 units, so their
// number refuses them and not the length. On LinkedIn the given limit of 99,999 replaces the
// built-in 3000, which leaves the fixed cap of 20,000 to stop the text.
test.each<{ why: string; on: PublishPlatform; form: object; limits?: PlatformLimits; answer?: string }>([
  { why: '100 letters, each of two units', on: 'youtube', form: { ...film, title: '🛥'.repeat(100) } },
  { why: '101 letters', on: 'youtube', form: { ...film, title: 'a'.repeat(101) }, answer: 'invalid_title' },
  { why: 'no title but blanks', on: 'youtube', form: { ...film, title: '  ' }, answer: 'invalid_title' },
  { why: '5000 bytes', on: 'youtube', form: { ...film, description: 'é'.repeat(2500) } },
  {
    why: '5002 bytes in 2501 letters',
    on: 'youtube',
    form: { ...film, description: 'é'.repeat(2501) },
    answer: 'invalid_description',
  },
  {
    why: 'half a character in the description',
    on: 'youtube',
    form: { ...film, description: 'Boat \ud83d' },
    answer: 'invalid_description',
  },
  { why: 'tags of 500 signs', on: 'youtube', form: { ...film, tags: ['a'.repeat(249), 'b'.repeat(250)] } },
  {
    why: 'tags of 501 signs',
    on: 'youtube',
    form: { ...film, tags: ['a'.repeat(250), 'b'.repeat(250)] },
    answer: 'invalid_tags',
  },
  {
    why: 'nobody has said whether it is for children',
    on: 'youtube',
    form: { title: 'First boat', privacy_status: 'public' },
    answer: 'made_for_kids_required',
  },
  {
    why: 'a shorter limit of the service',
    on: 'youtube',
    form: film,
    limits: { title: { max: 5 } },
    answer: 'invalid_title',
  },
  { why: '2200 units', on: 'instagram', form: { ...reel, title: '🛥'.repeat(1100) } },
  { why: '2201 units', on: 'instagram', form: { ...reel, title: `${'🛥'.repeat(1100)}a` }, answer: 'invalid_title' },
  { why: '31 hashtags', on: 'instagram', form: { ...reel, title: '#boat '.repeat(31) }, answer: 'invalid_title' },
  { why: 'where it shows is not said', on: 'instagram', form: { title: 'First boat' }, answer: 'invalid_request' },
  {
    why: 'longer than any post, whatever the service allows',
    on: 'linkedin',
    form: { ...post, title: 'a'.repeat(20_001) },
    limits: { commentary: { max: 99_999 } },
    answer: 'invalid_title',
  },
  { why: 'no words', on: 'linkedin', form: { ...post, title: '' } },
  {
    why: 'a cover before the film',
    on: 'linkedin',
    form: { ...post, thumbnail_at_seconds: -1 },
    answer: 'invalid_thumbnail_at_seconds',
  },
])('a post on $on with $why is checked', ({ answer, form, limits, on }) => {
  const checked = checkFields(on, form, limits);
  expect('error_code' in checked ? checked.error_code : undefined).toBe(answer);
});

test('a post keeps nothing that its platform does not know, and its tags once each', () => {
  // '#boat' and ' boat ' both become 'boat' before doubles are dropped, and the empty tag goes.
  const tags = ['#boat', ' boat ', 'Early  morning', ''];
  expect(checkFields('youtube', { ...film, title: ' First boat ', tags, visibility: 'PUBLIC', video_id: 'x' })).toEqual(
    {
      ...film,
      description: '',
      tags: ['boat', 'Early morning'],
    },
  );
});

// Now is 09:00 UTC on 1 January and the connection ends on 8 January. 10:20+01:00 is 09:20 UTC,
// past the five minutes needed; 09:01 is not. A year ahead breaks the 180 days, which are checked
// before the connection. No time at all is accepted, an empty one is refused.
test.each([
  { at: undefined, answer: {} },
  { at: '2026-01-01T10:20:00+01:00', answer: { scheduled_at: '2026-01-01T09:20:00.000Z' } },
  { at: '2026-01-01T09:01:00Z', answer: { error_code: 'schedule_too_soon', status: 0 } },
  { at: '2027-01-01T09:00:00Z', answer: { error_code: 'schedule_too_far', status: 0 } },
  { at: '2026-01-09T09:00:00Z', answer: { error_code: 'connection_expires', status: 0 } },
  { at: '', answer: { error_code: 'invalid_scheduled_at', status: 0 } },
  { at: 'tomorrow', answer: { error_code: 'invalid_scheduled_at', status: 0 } },
])('$at is a time to post at, or says why not', ({ answer, at }) => {
  expect(checkSchedule(at, Date.parse('2026-01-01T09:00:00Z'), '2026-01-08T00:00:00Z')).toEqual(answer);
});

// The order of the rules decides here: 'quota_full' has a view of its own, but a 503 without a job
// wins over it, while 'submit_unanswered' is settled before any status is looked at. With an
// unknown code, a job that does not say not_launched may be out already, so 'retry' would risk a
// second post.
test.each([
  { code: 'video_too_large', status: 413, view: 'too_big' },
  { code: 'bad_authorize_url', status: 0, view: 'server_error' },
  { code: 'offline', status: 0, view: 'offline' },
  { code: 'invalid_title', status: 0, view: 'retry' },
  { code: 'quota_full', status: 503, view: 'server_error' },
  { code: 'submit_unanswered', status: 502, view: 'unknown_outcome' },
  { code: 'strange', status: 422, job: {}, view: 'unknown_outcome' },
  { code: 'strange', status: 422, job: { options: { not_launched: true } }, view: 'retry' },
  { code: 'strange', status: 422, view: 'retry' },
])('$code with status $status is "$view"', ({ view, ...failed }) => {
  expect(publishFailureView(failed)).toBe(view);
});

test('a word of the service that nobody knows is one more step on the way', () => {
  expect([{ status: 'transcoding' }, { status: 'deleted' }].map((job) => [stageOf(job), hasEnded(job)])).toEqual([
    ['posting', false],
    ['failed', true],
  ]);
});
