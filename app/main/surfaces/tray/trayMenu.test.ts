/*
 * Builds one menu from hand-made runs and compares its labels, then picks the entries and compares
 * which callbacks ran and with what.
 */
import type { MenuItem } from '@vantora/shell/types.ts';
import { expect, test } from 'vitest';
import { type TrayMenuParts, trayMenu } from './trayMenu.ts';

test('the tray groups runs by what they need, and every entry does what it says', () => {
  const did: unknown[] = [];
  // Keeps only truthy arguments, so the undefined that pickAll hands to each pick leaves no trace
  // in the record.
  const does = (what: string) => (...args: unknown[]) => void did.push([what, ...args.filter(Boolean)]); // prettier-ignore
  const run = (id: string, status: string, more = {}) => ({
    id,
    status,
    projectPath: id,
    startedAt: 0,
    activity: '',
    ...more,
  });
  // Nine runs against a limit of eight bring out the entry that shows all. They start at 0 and now
  // is 120 000 ms, hence the 2 min in the labels.
  const runs = [
    run('Asking', 'running', { question: { items: [{ question: 'Which colour?' }] } }),
    run('Failed', 'failed'),
    run('Busy', 'running', { activity: 'Reading' }),
    ...Array.from({ length: 6 }, () => run('Old', 'done')),
  ] as TrayMenuParts['runs'];
  const items = trayMenu({
    runs,
    now: 120_000,
    nameOf: String,
    // Only an unseen project's ended run can need the person, so Failed is grouped there while the
    // Old ones stay recent.
    isUnseen: (project) => project === 'Failed',
    isAsleep: () => false,
    pictureOf: () => undefined,
    ...{ open: does('open'), stop: does('stop'), showAll: does('all'), showApp: does('app'), quit: does('quit') },
    newVideo: does('new'),
    update: { version: '2.0', install: does('update') },
  });
  expect(items.flatMap(({ label }) => label ?? []).filter((label) => !label.startsWith('Old'))).toEqual([
    '2 need you, 1 working',
    ...['Needs you', 'Asking: Asks you a question', 'Failed: Hit a problem · 2 min ago'],
    ...['Working', 'Busy: Reading · 2 min', 'Recent'],
    ...['Show all in Vantora…', 'New video…', 'Open Vantora', 'Restart to update to 2.0', 'Quit Vantora'],
  ]);
  // Goes down into submenus and picks the rest; headers and separators have no pick and are passed
  // over.
  const pickAll = (all: MenuItem[]) =>
    all.forEach((item) => (item.items ? pickAll(item.items) : item.pick?.(undefined)));
  pickAll(items.filter(({ label }) => !label?.startsWith('Old')));
  expect(did).toEqual([
    ['open', 'Asking', 'Asking'],
    ['stop', 'Asking'],
    ['open', 'Failed', 'Failed', { retry: true }],
    ['open', 'Failed', 'Failed'],
    ['open', 'Busy', 'Busy'],
    ['stop', 'Busy'],
    ...['all', 'new', 'app', 'update', 'quit'].map((what) => [what]),
  ]);
});
