/*
 * Plays the parts of Twitch that a stream watcher talks to, with its state in memory for as long
 * as the service runs. A client asks for a device code, polls the token route until the code is
 * entered, then uses the access token for chat, users and clips. `POST /dev/twitch` makes things
 * happen: it enters codes, sets the clips, and sends lines to the chats or closes them. `GET
 * /dev/twitch` shows what clients have said and asked so far.
 */
import { upgradeWebSocket } from '@hono/node-server';
import type { Context } from 'hono';
import type { WSContext } from 'hono/ws';
import { randomBytes } from 'node:crypto';
import { z } from 'zod';
import type { House } from '../house.ts';

/**
 * Each wish is optional and one request may carry several. They are carried out in the order of
 * the handler, not in that of the JSON.
 */
const wish = z.object({
  /** So many people write this. */
  say: z.object({ text: z.string(), times: z.number().int().default(1) }).optional(),
  /** Another channel sends so many viewers. */
  raid: z.number().int().optional(),
  /** Clips that viewers have made. */
  clips: z.array(z.object({ createdAt: z.number(), views: z.number().int() })).optional(),
  /** Somebody enters the code that is out. */
  enter: z.boolean().optional(),
  /** Lines to everybody, as they are: "PING :x", "RECONNECT". */
  tell: z.string().optional(),
  /** Ends every connection to the chat. */
  hangUp: z.boolean().optional(),
});

const secret = () => randomBytes(15).toString('hex');
const lastsSeconds = 4 * 60 * 60;

/** Twitch, as far as streams are watched with it: chat, the sign-in by a code, and the clips that viewers make. */
export function install({ app }: House): void {
  // One entry for each open connection. `channel` is set once a JOIN is accepted, and `refused`
  // stays until the connection closes.
  const chats = new Map<WSContext, { said: string[]; channel?: string; refused?: true }>();
  const devices = new Map<string, { userCode: string; entered: boolean }>();
  const access = new Set<string>();
  /** Each serves once. */
  const refresh = new Set<string>();
  // A log in order of arrival: the grant type of each token request, and the query string of each
  // clip request whose token was good.
  const asked: string[] = [];
  let clips: { createdAt: number; views: number }[] = [];

  const toAll = (line: (channel: string) => string) => {
    // A connection that has not joined gets nothing, since a line may need its channel. Chat lines
    // end in CRLF, which is added here and so must not be in `line`.
    for (const [socket, { channel }] of chats) if (channel) socket.send(`${line(channel)}\r\n`);
  };
  const tokenOf = (context: Context) => /^(?:OAuth|Bearer) (.+)$/.exec(context.req.header('authorization') ?? '')?.[1];
  const holds = (context: Context) => access.has(tokenOf(context) ?? '');
  // Makes and records a new pair. Earlier access tokens stay valid until they are revoked;
  // `expires_in` is only told to the client, and no timer here enforces it.
  function grant() {
    const tokens = { access_token: secret(), refresh_token: secret(), expires_in: lastsSeconds, token_type: 'bearer' };
    access.add(tokens.access_token);
    refresh.add(tokens.refresh_token);
    return tokens;
  }

  app.get(
    '/twitch/chat',
    upgradeWebSocket(() => ({
      onOpen: (_event, socket) => void chats.set(socket, { said: [] }),
      onClose: (_event, socket) => void chats.delete(socket),
      onMessage({ data }, socket) {
        const chat = chats.get(socket)!;
        // One message may hold several lines, such as PASS, NICK and JOIN together. They are
        // handled in order, so a bad PASS already counts for the JOIN after it.
        for (const line of String(data).split('\r\n').filter(Boolean)) {
          chat.said.push(line);
          const token = /^PASS oauth:(.+)$/.exec(line)?.[1];
          // Lines other than PASS leave `token` undefined and must not count as a failed login. A
          // refused connection stays open, but its later JOINs get no answer.
          if (token !== undefined && !access.has(token)) {
            chat.refused = true;
            socket.send(':tmi.twitch.tv NOTICE * :Login authentication failed\r\n');
          }
          const [, channel] = /^JOIN #(\w+)$/.exec(line) ?? [];
          if (!channel || chat.refused) continue;
          chat.channel = channel;
          socket.send(
            `:me!me@me.tmi.twitch.tv JOIN #${channel}\r\n:me.tmi.twitch.tv 366 me #${channel} :End of /NAMES list\r\n`,
          );
        }
      },
    })),
  );

  app.post('/twitch/oauth2/device', async (context) => {
    const { client_id: client } = await context.req.parseBody();
    if (!client) return context.json({ status: 400, message: 'missing client id' }, 400);
    const code = secret();
    // Six bytes become eight base64url characters. Its two signs, "-" and "_", turn into X, so the
    // code is made of capitals and digits alone.
    const userCode = randomBytes(6).toString('base64url').replaceAll(/\W|_/g, 'X').toUpperCase();
    devices.set(code, { userCode, entered: false });
    const page = new URL('/twitch/activate', context.req.url).href;
    return context.json({
      device_code: code,
      user_code: userCode,
      verification_uri: page,
      expires_in: 1800,
      interval: 1,
    });
  });
  app.get('/twitch/activate', (context) => context.html('<h1>Enter your code</h1>'));
  app.post('/twitch/oauth2/token', async (context) => {
    const { device_code: code, grant_type: kind, refresh_token: spent } = await context.req.parseBody();
    asked.push(String(kind));
    // `delete` tells whether the token was there, so checking and spending it are one step. A
    // second use of the same token gets the 400.
    if (kind === 'refresh_token')
      return refresh.delete(String(spent))
        ? context.json(grant())
        : context.json({ status: 400, message: 'Invalid refresh token' }, 400);
    const device = devices.get(String(code));
    if (!device) return context.json({ status: 400, message: 'invalid device code' }, 400);
    // A client keeps polling on this answer. Once the code is entered, the device is deleted
    // before the grant, so one device code yields one pair of tokens.
    if (!device.entered) return context.json({ status: 400, message: 'authorization_pending' }, 400);
    devices.delete(String(code));
    return context.json(grant());
  });
  app.get('/twitch/oauth2/validate', (context) =>
    holds(context) ? context.json({ login: 'holmferries', user_id: '7' }) : context.json({ status: 401 }, 401),
  );
  app.post('/twitch/oauth2/revoke', async (context) => {
    access.delete(String((await context.req.parseBody()).token));
    return context.body(null, 200);
  });

  app.get('/twitch/helix/users', (context) => {
    if (!holds(context)) return context.json({ status: 401 }, 401);
    const login = context.req.query('login');
    return context.json({ data: login === 'holmferries' ? [{ id: '7', login }] : [] });
  });
  app.get('/twitch/helix/clips', (context) => {
    if (!holds(context)) return context.json({ status: 401 }, 401);
    asked.push(new URL(context.req.url).search);
    // A missing or unreadable date becomes NaN, and as comparisons with NaN are false, no clip is
    // found then. Both ends of the range are included.
    const [from, to] = ['started_at', 'ended_at'].map((name) => Date.parse(context.req.query(name) ?? ''));
    const data = clips
      .filter(({ createdAt }) => createdAt >= from! && createdAt <= to!)
      .map(({ createdAt, views }) => ({ created_at: new Date(createdAt).toISOString(), view_count: views }));
    return context.json({ data });
  });

  app.get('/dev/twitch', (context) =>
    context.json({ chats: [...chats.values()], codes: [...devices.values()].map(({ userCode }) => userCode), asked }),
  );
  app.post('/dev/twitch', async (context) => {
    // A body of the wrong shape throws here, before any wish has been carried out.
    const { clips: made, enter, hangUp, raid, say, tell } = wish.parse(await context.req.json());
    if (say)
      for (let time = 0; time < say.times; time++)
        toAll((channel) => `@id=${time} :viewer${time}!v@v.tmi.twitch.tv PRIVMSG #${channel} :${say.text}`);
    if (raid !== undefined)
      toAll((channel) => `@msg-id=raid;msg-param-viewerCount=${raid} :tmi.twitch.tv USERNOTICE #${channel}`);
    if (tell) toAll(() => tell);
    if (made) clips = made;
    // Enters the codes that are out now; a code handed out later waits for another wish.
    if (enter) for (const device of devices.values()) device.entered = true;
    // Comes last, so that lines from the same request are sent before the connections close.
    if (hangUp) for (const socket of chats.keys()) socket.close();
    return context.body(null, 204);
  });
}
