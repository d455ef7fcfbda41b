/*
 * Sells readings of videos and answers each with a prepared result. An order names a video by
 * address or by asset, pays through `buy` and gets an id. The first look at that id already finds
 * the reading completed, and the idempotency key leads back to the id. The video itself is not
 * opened: its address and the prompt decide the answer.
 */
import { randomUUID } from 'node:crypto';
import type { House } from '../house.ts';

const priceUsd = 0.05;

/**
 * The presenter has to stay first, because a motion reading drops it with `slice(1)`.
 */
const inputs = [
  { label: 'Presenter', replaces: 'Who speaks', kind: 'person', from_s: 2, times: [[2, 17]] },
  { label: 'Company logo', replaces: 'The logo in the corner', kind: 'logo', from_s: 0, times: [[0, 1.5]] },
  { label: 'Product', replaces: 'The bottle on the table', kind: 'product', from_s: 4, times: [[4, 6]] },
  { label: 'Headline', replaces: 'The words at the end', kind: 'words', from_s: 8, times: [[8, 10]] },
];

/** Reads videos: in each somebody speaks from second 2 to 17. What an address calls "motion" has no presenter. */
export function install({ app, assets, buy, buyer }: House): void {
  const jobs = new Map<string, { accountId: string; prompt: string; isMotion: boolean }>();
  const ordered = new Map<string, string>();
  const route = '/v3/models/video-readings';
  const notFound = { error: { code: 'not_found', message: 'No such reading' } };

  app.post(route, async (context) => {
    const { prompt, video } = await context.req.json<{ prompt: string; video: { asset_id?: string; url?: string } }>();
    const accountId = buyer(context);
    // A video given by address skips this check. An asset must belong to the buyer, and an unknown
    // one is refused the same way.
    if (!video.url && assets.get(video.asset_id ?? '')?.accountId !== accountId)
      return context.json({ error: { code: 'invalid_parameter', message: 'No such asset' } }, 400);
    // The job and its key are recorded inside the callback, so they exist only if `buy` runs it.
    const id = await buy(context, priceUsd, () => {
      const made = randomUUID().replaceAll('-', '');
      jobs.set(made, { accountId, prompt, isMotion: video.url?.includes('motion') ?? false });
      // The account is part of the key, so two buyers may use the same idempotency key.
      ordered.set(`${accountId} ${context.req.header('idempotency-key')}`, made);
      return made;
    });
    return context.json({ data: { id, status: 'processing' } });
  });
  app.get(`${route}/by-key/:key`, (context) => {
    const id = ordered.get(`${buyer(context)} ${context.req.param('key')}`);
    return id ? context.json({ data: { id } }) : context.json(notFound, 404);
  });
  app.get(`${route}/:id`, (context) => {
    const job = jobs.get(context.req.param('id'));
    // Somebody else's reading looks exactly like one that does not exist.
    if (job?.accountId !== buyer(context)) return context.json(notFound, 404);
    const talk = job.prompt.includes('samples') ? 'A long talk' : 'A talk';
    const json = job.isMotion
      ? { kind: 'motion', title: 'A launch in moving type', inputs: inputs.slice(1) }
      : { kind: 'aroll', title: talk, inputs };
    return context.json({ data: { id: context.req.param('id'), status: 'completed', output: { json } } });
  });
}
