/*
 * Runs the download of the agent's package against a local pack store: the resources folder holds
 * no launcher, so the launcher has to come from the archive that the pack list names for this
 * computer.
 */
import { thisComputer } from '@vantora/system/packs/packList.ts';
import { openPackStore } from '@vantora/system/packs/packStore.testkit.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createOwnAgent } from './ownAgent.ts';

test("an app that came without its agent's package downloads it for the first run", async () => {
  const store = await openPackStore();
  const env = { VANTORA_PACK_LIST: join(store.folder, 'packs.json') };
  const archive = await store.offerArchive(`agent-${thisComputer}-1/pack.tar.gz`, {
    'node_modules/vantora-agent/launcher.mjs': 'start',
  });
  // Written before the agent is created, because the list is read once, at creation.
  await writeFile(
    env.VANTORA_PACK_LIST,
    JSON.stringify({ baseUrl: store.baseUrl, runtimes: { agent: { [thisComputer]: archive } } }),
  );
  const { harness } = createOwnAgent({
    ...{ paths: { data: store.folder, pages: '', resources: store.folder }, env, vantora: [] },
    ...{ account: () => undefined, vodi: { isOn: () => false, isStaff: () => true } },
  });
  const launcher = () => harness.launcher(new AbortController().signal);
  // That read is not awaited by anyone, so early calls may still give undefined; polling goes on
  // until the list has arrived.
  await expect.poll(launcher).toMatch(/launcher\.mjs$/);
  expect(await readFile((await launcher())!, 'utf8')).toBe('start');
});
