/*
 * Runs `renderInCloud` against a small local HTTP server and checks which failure code each pair
 * of answers leads to. A POST gets the `order` answer and any other request the `look` answer, so
 * a row sets what the service says first and what it says when asked for progress.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { renderInCloud } from './renderInCloud.ts';

const rendering = { status: 200, answer: { data: { id: 'r1', status: 'rendering' } } };
const refused = (status: number, code: string) => ({ status, answer: { error: { code, message: `No: ${code}.` } } });

test.each([
  { order: rendering, look: refused(401, 'vantora_sign_in_required'), code: 'cloud_lost' },
  { order: rendering, look: refused(404, 'not_found'), code: 'cloud_lost' },
  { order: refused(402, 'vna_usage_exhausted'), code: 'cloud_lost', says: 'No: vna_usage_exhausted.' },
  { order: refused(503, 'plan_unconfirmed'), code: 'cloud_lost', says: 'No: plan_unconfirmed.' },
  { order: refused(400, 'bad_request'), code: 'cloud_failed' },
  { order: rendering, look: { status: 200, answer: { data: { id: 'r1', status: 'failed' } } }, code: 'cloud_failed' },
])('only a render that has come to its end is over: $order.status, then $look.status', async (told) => {
  const { code, look = told.order, order, says = '' } = told;
  const service = createServer((request, response) => {
    // Asking for progress has no body and so comes as a GET, which is how the two answers are kept
    // apart.
    const { answer, status } = request.method === 'POST' ? order : look;
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(answer));
  });
  // Port 0 lets the system choose a free port; the address below reads it back.
  await new Promise<void>((settle) => service.listen(0, '127.0.0.1', settle));
  onTestFinished(() => void service.close());
  // With an `assetId` no files are sent, so the order is the first request; 0.01 seconds makes 10
  // ms between looks.
  const work = renderInCloud({
    ...{ folder: '.', entry: 'index.html', files: [], output: 'film.mp4', assetId: 'a1', key: 'k1', pollSeconds: 0.01 },
    settings: { format: 'mp4', resolution: '1080p', quality: 'standard', fps: 30 },
    service: { address: `http://127.0.0.1:${(service.address() as AddressInfo).port}`, token: 't' },
    signal: new AbortController().signal,
    tell: () => undefined,
  });
  await expect(work).rejects.toMatchObject({ code, message: expect.stringContaining(says) });
});
