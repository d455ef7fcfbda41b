/*
 * Starts five copies at once on one data folder in which a dead socket lies, and checks that one
 * becomes the first while the other four get its answers.
 */
import { once } from 'node:events';
import { link, mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Launch } from '../launchArguments.ts';
import { becomeOnlyCopy } from './singleInstance.ts';

test('of many starts at once, over the socket of a killed copy, one runs and hears the others', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-copy-'));
  // A second name for a socket stays when its server ends, as that of a killed process does.
  const killed = createServer().listen(join(folder, 'old.sock'));
  // The file of the socket is there only once the server listens, so the link has to wait for it.
  await once(killed, 'listening');
  await link(join(folder, 'old.sock'), join(folder, 'running.sock'));
  killed.close();

  const heard: string[] = [];
  const hear = async ({ args }: Launch) => {
    heard.push(args[0]!);
    return `opened ${args[0]}`;
  };
  const starts = ['a', 'b', 'c', 'd', 'e'].map((name) => becomeOnlyCopy(folder, { args: [name], folder }, hear));
  const copies = await Promise.all(starts);
  const first = copies.filter((copy) => copy.first);
  expect(first).toHaveLength(1);
  // Both sides are sorted, as the order in which the later copies get through is open.
  expect(copies.flatMap((copy) => (copy.first ? [] : [copy.said])).toSorted()).toEqual(
    heard.map((name) => `opened ${name}`).toSorted(),
  );
  expect(heard).toHaveLength(4);
  first[0]!.stop();
  await rm(folder, { recursive: true });
});
