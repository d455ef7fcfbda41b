import { randomUUID } from 'node:crypto';
import type { House } from '../house.ts';

const priceUsd = 0.05;

/** Reads videos: in each somebody speaks from second 2 to 17. */
export function install({ app, assets, buy, buyer }: House): void {
  const jobs = new Map<string, { accountId: string; prompt: string }>();
  const ordered = new Map<string, string>();
  const route = '/v3/models/video-readings';
  const notFound = { error: { code: 'not_found', message: 'No such reading' } };

  app.post(route, async (context) => {
    const { prompt, video } = await context.req.json<{ prompt: string; video: { asset_id?: string; url?: string } }>();
    const accountId = buyer(context);
    if (!video.url && assets.get(video.asset_id ?? '')?.accountId !== accountId)
      return context.json({ error: { code: 'invalid_parameter', message: 'No such asset' } }, 400);
    const id = await buy(context, priceUsd, () => {
      const made = randomUUID().replaceAll('-', '');
      jobs.set(made, { accountId, prompt });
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
    if (job?.accountId !== buyer(context)) return context.json(notFound, 404);
    const presenter = { label: 'Presenter', replaces: 'Who speaks', kind: 'person', from_s: 2, times: [[2, 17]] };
    const title = job.prompt.includes('samples') ? 'A long talk' : 'A talk';
    const json = { kind: 'aroll', title, inputs: [presenter] };
    return context.json({ data: { id: context.req.param('id'), status: 'completed', output: { json } } });
  });
}
