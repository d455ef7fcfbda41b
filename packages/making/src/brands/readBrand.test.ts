/*
 * Runs `readBrand` against an opened making and checks that two calls for one site lead to a
 * single paid order. The first call loses the order's answer and may not wait at all; the second,
 * with the same records, gets the kit.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openMaking } from '../making.testkit.ts';
import { readBrand } from './readBrand.ts';

test('a website’s brand is read once, also when the answer was lost or the time ran out', async () => {
  const { close, parts, project: records, spent, tell } = await openMaking();
  onTestFinished(close);
  const how = { payer: parts.payer(), records, pollMs: 10, pausesMs: [1], signal: new AbortController().signal };
  const site = 'https://holm.example';
  await tell('orders', { path: '/v3/brand-kits', method: 'POST', how: 'drop' });
  expect(await readBrand(site, { ...how, longestMs: 0 })).toEqual({
    answer: `Zentrik is still reading ${site}. Its brand kit will be in your Zentrik account once it's done.`,
  });
  const kit = { name: 'Holm Ferries', colors: ['#1f2a44'], font: 'Fraunces', logo: `${site}/logo.svg` };
  expect(await readBrand(site, how)).toEqual({ kit });
  // Asked before the next address is read, so the one entry covers both calls above.
  expect(await spent()).toEqual(['/v3/brand-kits']);
  expect(await readBrand('https://empty.example', how)).toEqual({
    answer: "Zentrik couldn't read https://empty.example. Check the address, or try the site's home page.",
  });
});
