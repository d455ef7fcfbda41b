/*
 * Lets a phone hand a recording to a session that was opened on a computer. The computer creates a
 * code and asks for its status, the phone opens a form with that code and posts the take, and from
 * then on the status is done and carries a link to the video. All of them work on one session
 * object in memory.
 */
import { randomUUID } from 'node:crypto';
import type { House } from '../house.ts';

interface Session {
  accountId: string;
  status: 'waiting' | 'done';
  bytes?: Uint8Array<ArrayBuffer>;
}

/** A phone follows a code, records a take and sends it. */
export function install({ app, buyer }: House): void {
  const sessions = new Map<string, Session>();

  app.post('/v1/qr_code/create', (context) => {
    // The first eight characters of a UUID are hex digits before its first dash, so the code
    // passes unchanged through the form, which strips other signs.
    const code = randomUUID().slice(0, 8);
    sessions.set(code, { accountId: buyer(context), status: 'waiting' });
    return context.json({ data: { mobile_code: code, duration_in_sec: 600 } });
  });
  app.get('/v1/qr_code/:code', (context) => {
    const code = context.req.param('code');
    const session = sessions.get(code);
    if (session?.accountId !== buyer(context)) return context.json({ error: { code: 'not_found' } }, 404);
    // Until a take has arrived this is undefined, and JSON leaves the field out.
    const download_url = session.bytes && new URL(`/phone-takes/${code}.mp4`, context.req.url).href;
    return context.json({ data: { status: session.status, download_url } });
  });
  app.get('/phone-recording', (context) =>
    context.html(
      `<form method="post" enctype="multipart/form-data"><input type="hidden" name="code" value="${context.req.query('code')?.replaceAll(/\W/g, '')}"><input type="file" name="take" accept="video/*" capture="user"><button>Send</button></form>`,
    ),
  );
  app.post('/phone-recording', async (context) => {
    const form = await context.req.formData();
    // No account is asked for here; the code alone ties the take to its session.
    const [session, take] = [sessions.get(String(form.get('code'))), form.get('take')];
    if (!session || !(take instanceof File)) return context.text('This code is not known any more.', 404);
    // The session is changed in place, so the next status request sees it. A second take replaces
    // the first.
    Object.assign(session, { status: 'done', bytes: new Uint8Array(await take.arrayBuffer()) });
    return context.html('<p>Sent. Go on at your computer.</p>');
  });
  app.get('/phone-takes/:name', (context) => {
    // The last four characters are the ".mp4" that the status link adds to the code.
    const { bytes } = sessions.get(context.req.param('name').slice(0, -4)) ?? {};
    return bytes ? context.body(bytes, 200, { 'content-type': 'video/mp4' }) : context.notFound();
  });
}
