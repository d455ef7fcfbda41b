import { createHash } from 'node:crypto';
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { paidCallRecord } from './paidCallRecord.ts';

let project: string;
beforeEach(async () => {
  project = await mkdtemp(join(tmpdir(), 'vna-paid-'));
  onTestFinished(() => rm(project, { recursive: true }));
});

const by = { payer: 'plan', owner: 'ada' } as const;
const sends = (count: number) => Array.from({ length: count }, (_, at) => ({ key: `k${at}`, by, at }));
const saved = (path: string) => ({ reason: 'saved', saved: [{ path, width: 10 }] });

test.each([
  { text: '', reason: '' },
  { text: 'unsaved', reason: 'unsaved' },
  { text: 'paid', reason: 'damaged' },
  { text: '{"reason": "unsav', reason: 'damaged' },
  { text: { reason: 'unsaved', zentrikId: 'a'.repeat(128), sends: [] }, reason: 'unsaved' },
  { text: { reason: 'unsaved', zentrikId: 'a'.repeat(129), sends: [] }, reason: 'damaged' },
  { text: { reason: 'unsaved', zentrikId: 'a-b', sends: [] }, reason: 'damaged' },
  { text: { reason: 'unconfirmed', sends: sends(64) }, reason: 'unconfirmed' },
  { text: { reason: 'unconfirmed', sends: sends(65) }, reason: 'damaged' },
  { text: { reason: 'unconfirmed', sends: [{ key: 'a' }] }, reason: 'damaged' },
  { text: saved('assets/a..b.mp4'), reason: 'saved' },
  { text: saved('assets/../x.mp4'), reason: 'damaged' },
  { text: saved(String.raw`assets/a\..\x.mp4`), reason: 'damaged' },
  { text: saved('media/x.mp4'), reason: 'damaged' },
])('a record that holds $text is $reason', async ({ text, reason }) => {
  const name = createHash('sha256').update('call').digest('hex');
  await writeInside(project, `.vantora/paid-calls/${name}`, typeof text === 'string' ? text : JSON.stringify(text));
  expect(await paidCallRecord(project, 'call')).toMatchObject({ exists: true, reason });
});

test('of two who try at once one claims the call; what it wrote is there for the next, for the person alone', async () => {
  const [first, second] = await Promise.all([paidCallRecord(project, 'call'), paidCallRecord(project, 'call')]);
  await second.clear();
  expect(await readdir(project)).toEqual([]);
  const claims = await Promise.all([first, second, first].map((record) => record.claim()));
  expect(claims).toEqual(claims[0] ? [true, false, true] : [false, true, false]);

  await first.unconfirmed(sends(1));
  expect(await paidCallRecord(project, 'call')).toMatchObject({ reason: 'unconfirmed', sends: sends(1) });
  await first.keepSaved([{ path: 'assets/a.mp4', width: 3 }]);
  const last = await paidCallRecord(project, 'call');
  expect(last).toMatchObject({ reason: 'saved', saved: [{ path: 'assets/a.mp4', width: 3 }] });
  const folder = join(project, '.vantora/paid-calls');
  const [name] = await readdir(folder);
  expect((await stat(join(folder, name!))).mode & 0o777).toBe(0o600);
  await last.clear();
  expect(await readdir(folder)).toEqual([]);
});
