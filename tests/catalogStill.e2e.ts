import { cp } from 'node:fs/promises';
import { resolve } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { captureStill } from '../app/main/catalogue/captureStill.ts';
import { installCatalog, type Catalog } from '../app/main/catalogue/installCatalog.ts';
import { startInHome, type AppInHome } from '../app/main/projects/app.testkit.ts';

let app: AppInHome;
const catalog = {
  list: async () => [],
  installed: async (name: string) => (name === 'harbour' ? resolve('dev/films/launch') : undefined),
} as unknown as Catalog;

beforeAll(async () => {
  app = await startInHome({}, [{ name: 'catalog', install: (host) => installCatalog(host, catalog) }]);
  await cp(process.env.VANTORA_PAGES!, app.at('.pages'), { recursive: true });
  // Run from its sources, the app first has to build its page scripts: that is no part of the time a still may take.
  await vi.waitFor(() => app.run(`fetch('/catalog/harbour/preview').then((answer) => answer.text())`), 90_000);
});
afterAll(() => app.close());

function stillOf(name: string) {
  const address = new URL(app.host.links.toApp());
  address.pathname = '/catalog-still.html';
  address.searchParams.set('name', name);
  return captureStill(app.host.shell.hidden, address.href, new AbortController().signal);
}

// A blank picture is refused by the capture itself.
test('the still page shows an item of the catalogue at rest, and says so of one that is not there', async () => {
  expect((await stillOf('harbour')).length).toBeGreaterThan(20_000);
  await expect(stillOf('nobody')).rejects.toThrow('the still page said failed');
});
