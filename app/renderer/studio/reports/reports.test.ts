/*
 * Holds the usage reports to fixed results and checks that made-up names, words and addresses are
 * reduced to kinds, counts and hashes. Most functions get plain objects in place of the browser's;
 * the device line also reads globals, so its test stubs them.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { cutFacts, failureShape } from './editReports.ts';
import { deviceSummary } from './deviceInfo.ts';
import { errorShapeFields, pathFields, studioContextFields, studioRolloutDecision } from './usageFields.ts';

// 'dance' is not a listed verb, and 302 is neither 4xx nor 5xx, so both halves fall back.
test.each([
  ['Could not save (404): gone', 'save-4xx'],
  ['Unable to dance HTTP 302', 'other-none'],
  ['Oh HTTP 503', 'other-5xx'],
  ['Oh', 'plain'],
])('"%s" has the shape %s', (message, shape) => expect(failureShape(message)).toBe(shape));

test('a cut is told by where it falls', () => {
  const cuts = [1, 1.02, 2, 3, NaN].map((time) => cutFacts({ start: 1, duration: 2 }, time).cut);
  expect(cuts).toEqual(['before-start', 'edge', 'inside', 'after-end', 'na']);
});

test('nothing of a person’s files, words or projects is in what is reported', () => {
  expect(pathFields('f', 'Holiday/Anna.MP4, b.png')).toMatchObject({
    f_ext: 'mp4',
    f_kind: 'video',
    f_depth: 1,
    f_count: 2,
  });
  // A dot starts an extension just where something stands before it in the name.
  expect(pathFields('f', '.secret')).toMatchObject({ f_ext: 'none', f_kind: 'other' });
  // Once address, selector, quoted name and number are replaced by marks, both messages are the
  // same text, so the hashes agree and the status alone differs.
  const [one, other] = ['failed: 503 https://a/b #title "Anna"', 'failed: 404 file:///c .logo "Ben"'];
  expect(errorShapeFields('e', one)).toEqual({ ...errorShapeFields('e', other), e_status: 503 });
  const page = { screen: {}, navigator: {}, location: { hash: '#/project/Anna' } };
  expect(studioContextFields(page as never)).toMatchObject({ url_hash: '#project', url_route_id: 'project' });
});

// A forced record comes before the person's override, and either comes before the refusal to share
// usage.
test.each([
  [{}, 'in_cohort'],
  [{ sharesUsage: false }, 'telemetry_opt_out'],
  [{ sharesUsage: false, override: true }, 'forced_on'],
  [{ override: true, record: { forced: true, enabled: false } }, 'forced_off'],
  [{ exclude: true }, 'excluded'],
  [{ rollouts: new Map() }, 'out_of_cohort'],
])('a rollout with %j is %s', (facts, reason) => {
  const usual = {
    rollouts: new Map([['x', { name: 'x', percentage: 100 }]]),
    sharesUsage: true,
    exclude: false,
    unitId: 'u',
  };
  expect(studioRolloutDecision('x', { ...usual, ...facts }).reason).toBe(reason);
});

test('a device is told in a line, without what it keeps to itself', () => {
  const page = { screen: { width: 1440, height: 900 }, navigator: { language: 'nb' }, location: { hash: '' } };
  // The facts are read once and kept, so the stubs must stand before the first summary; the second
  // one reuses them.
  vi.stubGlobal('window', page).stubGlobal('navigator', page.navigator).stubGlobal('devicePixelRatio', 2);
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(deviceSummary({} as never)).toBe('ua=unknown screen=1440x900@2x lang=nb');
  const known = { platform: 'Linux', deviceMemory: 8, connection: { effectiveType: '4g' }, hardwareConcurrency: 4 };
  expect(deviceSummary(known as never)).toBe('ua=Linux screen=1440x900@2x lang=nb mem=8GB net=4g cpu=4cores');
});
