/*
 * Feeds payloads to the readers of launch banners and reference examples, and compares what they
 * keep and what they report. The banner reader gets callbacks that write into one list, so a test
 * sees the kind of report, its content and the order. Payloads come both as JSON text and as
 * values already parsed.
 */
import { expect, test } from 'vitest';
import { createBannerReader } from './launchBanners.ts';
import { readReferenceExamples } from './referenceExamples.ts';

const podcast = { featureFlag: 'desktop-podcast', html: '<p>Hear</p>', label: 'Podcasts' };

/**
 * `again` hands the same payload to the same reader and adds to the same `told`, which shows what
 * a reader remembers between two calls.
 */
function read(payload: unknown, build: string | undefined = '2.1.0') {
  const told: unknown[] = [];
  const tell =
    (name: string) =>
    (...what: unknown[]) =>
      void told.push([name, ...what]);
  const reader = createBannerReader({
    build,
    log: tell('log'),
    refused: tell('refused'),
    skipped: tell('skipped'),
    trimmed: tell('trimmed'),
  });
  return { banners: reader(payload), again: () => reader(payload), told };
}

// Against build 2.1.0 a rule that names only 2.0.9 and 2.0.12 can no longer be met and is refused;
// one that names 3.0.0 is merely logged.
test.each([
  { why: 'one banner needs no list', payload: JSON.stringify(podcast), kept: 1, told: [] },
  { why: 'text that is not JSON', payload: '{', kept: 0, told: [['refused', { path: 'payload', reason: 'not JSON' }]] },
  {
    why: 'a banner for older builds alone',
    payload: [{ ...podcast, builds: ['2.0.9', '2.0.12'] }],
    kept: 0,
    told: [['refused', { path: '0.builds', reason: 'builds-ran-out', featureFlag: 'desktop-podcast' }]],
  },
  {
    why: 'of a single one the path has no number',
    payload: { ...podcast, builds: ['1.0.0'] },
    kept: 0,
    told: [['refused', { path: 'builds', reason: 'builds-ran-out', featureFlag: 'desktop-podcast' }]],
  },
  {
    why: 'a banner for a later build waits for it',
    payload: [{ ...podcast, builds: ['3.0.0'] }, podcast],
    kept: 1,
    told: [['log', 'launch banner: skipped a banner whose build rule leaves out 2.1.0']],
  },
  {
    why: 'a flag of tomorrow is no fault',
    payload: { ...podcast, featureFlag: 'desktop-time-travel' },
    kept: 0,
    told: [['skipped', 'desktop-time-travel']],
  },
  {
    why: 'a name that no plain object may answer to',
    payload: { ...podcast, featureFlag: 'constructor' },
    kept: 0,
    told: [['refused', { path: 'featureFlag', reason: 'invalid-value' }]],
  },
])('banners: $why', ({ kept, payload, told }) => {
  const answer = read(payload);
  // The reports are compared as a whole, so one too many fails the test too.
  expect([answer.banners.length, answer.told]).toEqual([kept, told]);
});

test('the Make tab takes five banners, and says so once', () => {
  // Of the seven for the tab five stay, and the one without a tab is not counted against them: 5 +
  // 1 = 6.
  const { again, banners, told } = read([...Array.from({ length: 7 }, () => ({ ...podcast, tab: 'make' })), podcast]);
  expect([banners.length, again().length]).toEqual([6, 6]);
  // The second reading has run by now, so a repeated report would show up here.
  expect(told.filter((one) => (one as string[])[0] === 'trimmed')).toEqual([
    ['trimmed', { variant: '', kept: 5, dropped: 2 }],
  ]);
});

test('of two examples with one id the first counts; a series has no template', () => {
  const examples = [
    { id: 'a', name: 'Slow citrus' },
    { id: 'a', name: 'Twice' },
    { id: 'b', name: 'Series', kind: 'series' },
    { id: 3 },
  ];
  // `b` is given a template on purpose: as a series it must come out without it, yet with its
  // views. The entry with a number as its id is left out.
  const payload = JSON.stringify({ examples, templates: { a: 1, b: 2 }, views: { b: 9 } });
  expect(readReferenceExamples(payload, () => {})).toEqual([
    { id: 'a', name: 'Slow citrus', template: 1 },
    { id: 'b', name: 'Series', kind: 'series', views: 9 },
  ]);
});
