/*
 * Sells the brand of a website and lets the buyer ask until it is ready. An order is noted in two
 * maps, one by kit id and one by buyer and idempotency key, so a client that lost the answer can
 * find its order again. Both maps live in memory and are gone when the process ends.
 */
import { randomUUID } from 'node:crypto';
import type { House } from '../house.ts';

const priceUsd = 0.02;

/** Reads brands from websites; one whose address has "empty" in it has none. */
export function install({ app, buy, buyer }: House): void {
  const kits = new Map<string, { accountId: string; url: string; asked: number }>();
  const ordered = new Map<string, string>();
  const route = '/v3/brand-kits';
  const notFound = { error: { code: 'not_found', message: 'No such brand kit' } };

  app.post(route, async (context) => {
    const { url } = await context.req.json<{ url: string }>();
    const accountId = buyer(context);
    const id = await buy(context, priceUsd, () => {
      const made = randomUUID().replaceAll('-', '');
      kits.set(made, { accountId, url, asked: 0 });
      // The account id is part of the key, so two buyers who send the same idempotency key don't
      // get each other's order.
      ordered.set(`${accountId} ${context.req.header('idempotency-key')}`, made);
      return made;
    });
    return context.json({ data: { brand_kit_id: id, status: 'processing' } });
  });
  app.get(`${route}/by-key/:key`, (context) => {
    const id = ordered.get(`${buyer(context)} ${context.req.param('key')}`);
    return id ? context.json({ data: { brand_kit_id: id } }) : context.json(notFound, 404);
  });
  app.get(`${route}/:id`, (context) => {
    const kit = kits.get(context.req.param('id'));
    // A kit of another buyer is answered just like one that does not exist.
    if (kit?.accountId !== buyer(context)) return context.json(notFound, 404);
    // The count is compared before it goes up: the first question sees 0 and hears "processing",
    // and the later ones get the outcome.
    if (kit.asked++ === 0) return context.json({ data: { status: 'processing' } });
    if (kit.url.includes('empty')) return context.json({ data: { status: 'error' } });
    const fonts = ['Inter', 'Fraunces'].map((name, at) => ({ font_id: `f${at}`, name }));
    const logos = [{ logo_id: 'l0', url: `${kit.url}/logo.svg` }];
    // The title role points to f1, which is Fraunces. The logo role names an id that is not among
    // the logos, so a client meets a reference that leads nowhere.
    const roles = { font_roles: { title_text: { font_id: 'f1' } }, logo_roles: { primary: 'gone' } };
    return context.json({
      data: { status: 'completed', name: 'Holm Ferries', colors: ['#1f2a44'], fonts, logos, ...roles },
    });
  });
}
