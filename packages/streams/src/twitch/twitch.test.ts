/*
 * Runs channel names, chat, sign-in, clip listing and the code teller through their paths, the
 * networked ones against a local development house. The tests steer that house over HTTP: posts to
 * /dev/twitch make it speak in chat, enter the code or hold clips, and reading the same path tells
 * what it has heard and been asked. The house is shared, so what one test leaves in its record is
 * still there for the next.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { channelName } from '../chat/channelName.ts';
import { type ChatEvent, eventOf, parseLine } from '../chat/chatLines.ts';
import { joinChat } from '../chat/joinChat.ts';
import { createSecretFile } from '@vantora/account/secrets/secretFile.ts';
import { createCodeTeller } from './codeTeller.ts';
import { createHelix } from './helix.ts';
import { createTwitchSignIn } from './twitchSignIn.ts';
import { twitchSite } from './twitchSite.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let folder: string;
beforeAll(async () => {
  house = await openHouse();
  folder = await mkdtemp(join(tmpdir(), 'twitch-'));
});
afterAll(async () => {
  await house.close();
  await rm(folder, { recursive: true, force: true });
});

const headers = { 'content-type': 'application/json' };
const post = (path: string, order: object) =>
  fetch(house.address + path, { method: 'POST', headers, body: JSON.stringify(order) });
/**
 * Reads the house's record afresh on each call, which is why the tests poll it instead of keeping
 * one answer.
 */
const known = async () =>
  (await (await fetch(`${house.address}/dev/twitch`)).json()) as { chats: { said: string[] }[]; asked: string[] };

// A name may come bare, with an @ or inside a Twitch address, and ends up in lower case. A path
// that starts with videos names no channel, nor does an address on another host.
test.each([
  ['@HolmFerries', 'holmferries'],
  ['https://www.twitch.tv/holmferries?x=1', 'holmferries'],
  ['https://www.twitch.tv/holmferries/videos?filter=all', 'holmferries'],
  ['twitch.tv/videos/12345', undefined],
  ['twitch.tv/', undefined],
  ['two words', undefined],
  ['https://elsewhere.test/holm', undefined],
])('the channel typed as %s is %s', (typed, name) => {
  expect(channelName(typed)).toBe(name);
});

// Text after the first " :" may hold further colons, and a message without text still counts, as
// an empty one. A raid with an empty viewer count gives no event at all, not a raid of 0.
test.each<[string, ChatEvent | undefined]>([
  [':a!a@a PRIVMSG #x :so : it goes', { kind: 'msg', text: 'so : it goes' }],
  ['@id=1;note=a\\sb PRIVMSG #x', { kind: 'msg', text: '' }],
  ['@msg-id=raid;msg-param-viewerCount=12 :t USERNOTICE #x', { kind: 'raid', viewers: 12 }],
  ['@msg-id=raid;msg-param-viewerCount= :t USERNOTICE #x', undefined],
  ['@msg-id=subgift :t USERNOTICE #x :thanks', { kind: 'sub' }],
  [':t 366 me #x :End of /NAMES list', undefined],
])('%s', (line, event) => {
  expect(eventOf(parseLine(line))).toEqual(event);
});

test('the chat answers pings, and goes on elsewhere when it is told to', async () => {
  const heard: ChatEvent[] = [];
  const onJoined = vi.fn();
  const chat = joinChat({
    ...{ channel: 'holmferries', url: `${house.address.replace('http', 'ws')}/twitch/chat`, onJoined },
    credentials: { login: 'holmferries', token: 'run out' }, // which is refused, and reading needs none
    onEvent: (event) => void heard.push(event),
  });
  await expect.poll(async () => (await known()).chats).toHaveLength(1);
  // An anonymous nick as the third line shows that the refused credentials did not keep the chat
  // from being read.
  await expect.poll(async () => (await known()).chats[0]?.said[2]).toMatch(/^NICK justinfan\d{5}$/);
  await post('/dev/twitch', { tell: 'PING :here' });
  await expect.poll(async () => (await known()).chats[0]?.said).toContain('PONG :here');
  // Counted before the order to reconnect, so that only a join after it can satisfy the poll.
  const before = onJoined.mock.calls.length;
  await post('/dev/twitch', { tell: 'RECONNECT' });
  await expect.poll(() => onJoined.mock.calls.length).toBe(before + 1);
  // Said after the second join, so it has to arrive over the new connection, and exactly once.
  await post('/dev/twitch', { say: { text: 'hi' } });
  await expect.poll(() => heard).toEqual([{ kind: 'msg', text: 'hi' }]);
  await post('/dev/twitch', { hangUp: true });
  await chat.closed;
});

test('a code signs in; a token is renewed once for all who ask, and serves also where it cannot be stored', async () => {
  // The test moves this clock itself, so hours pass without waiting.
  let time = Date.now();
  const env = { VANTORA_TWITCH_SITE: `${house.address}/twitch`, VANTORA_TWITCH_CLIENT_ID: 'app' };
  const site = twitchSite(env);
  const keychain = {
    isAvailable: async () => true,
    seal: async (text: string) => Buffer.from(text),
    open: async (sealed: Uint8Array) => String(Buffer.from(sealed)),
  };
  const secrets = createSecretFile(join(folder, 'twitch.bin'), keychain);
  const pauses: number[] = [];
  const parts = {
    ...{ site, secrets, now: () => time, onChange: () => undefined },
    open: async () => undefined,
    // Notes the pause asked for but waits only 5 ms. It still rejects on abort, as the real one
    // does.
    sleep: async (ms: number, signal: AbortSignal) => {
      pauses.push(ms);
      await wait(5, undefined, { signal });
    },
  };
  const twitch = createTwitchSignIn(parts);
  const view = await twitch.connect();
  expect(view).toMatchObject({ state: 'code', userCode: expect.any(String) });
  // A third pause begins only after two polls came back without a sign-in, so waiting for the
  // person is covered before the code is entered.
  await expect.poll(() => pauses.length).toBeGreaterThan(2);
  await post('/dev/twitch', { enter: true });
  await expect.poll(() => twitch.status()).toEqual({ state: 'connected', login: 'holmferries' });

  // From here on nothing can be sealed, so renewed tokens live in memory alone.
  vi.spyOn(keychain, 'seal').mockRejectedValue(new Error('locked'));
  time += 4 * 60 * 60_000;
  // Three callers at once must get the same token out of a single refresh request.
  const tokens = await Promise.all([twitch.accessToken(), twitch.accessToken(), twitch.accessToken()]);
  expect(new Set(tokens).size).toBe(1);
  expect((await known()).asked.filter((kind) => kind === 'refresh_token')).toHaveLength(1);
  time += 4 * 60 * 60_000;
  // This renewal can only work with the refresh token from the one before, which was never stored.
  expect(await twitch.accessToken()).not.toBe(tokens[0]);

  // Twitch is busy: nothing this time, and the sign-in stays.
  time += 4 * 60 * 60_000;
  // The refusal holds for one request: the first ask gives null, and the next one renews with the
  // tokens that were kept.
  await post('/dev/orders', { path: '/twitch/oauth2/token', how: 'refuse', status: 503 });
  expect(await twitch.accessToken()).toBeNull();
  expect(await twitch.accessToken()).toEqual(expect.any(String));

  const [from, to] = [Date.parse('2026-05-01T12:00:30Z'), Date.parse('2026-05-01T12:40:10Z')];
  // Given newest first, with one clip a second outside each end. Both edges belong to the stretch,
  // so two clips remain, in ascending order.
  await post('/dev/twitch', {
    clips: [to + 1000, to, from, from - 1000].map((createdAt) => ({ createdAt, views: 3 })),
  });
  const helix = createHelix({ site, accessToken: twitch.accessToken });
  expect(await helix.clips('holmferries', from, to)).toEqual([from, to].map((createdAt) => ({ createdAt, views: 3 })));
  const { searchParams } = new URL((await known()).asked.at(-1)!, house.address);
  expect(searchParams.get('started_at')).toBe('2026-05-01T12:00:00.000Z');
  // 12:40:10 plus five minutes is 12:45:10, which is rounded up to 12:46.
  expect(searchParams.get('ended_at')).toBe('2026-05-01T12:46:00.000Z');
  expect(await helix.clips('nobody', from, to)).toEqual([]);
});

test('only the person’s own page gets the code; for others it is told once, until it changes', async () => {
  // Stays pending through the whole test unless aborted, so the second look happens while the
  // first telling still runs.
  const told = vi.fn(async (_code: object, signal: AbortSignal) => {
    await wait(10_000, undefined, { signal });
    return true;
  });
  const { seen } = createCodeTeller(told);
  const view = { state: 'code' as const, userCode: 'AB12', verificationUri: 'https://www.twitch.tv/activate' };
  expect(seen(view, true)).toBe(view);
  expect([seen(view, false), seen(view, false)]).toEqual([{ state: 'code' }, { state: 'code' }]);
  expect(told).toHaveBeenCalledTimes(1);
  // Others learn that the account is connected but not its login, and the telling stops because
  // there is no code any more.
  expect(seen({ state: 'connected', login: 'holm' }, false)).toEqual({ state: 'connected' });
  expect(told.mock.calls[0]![1].aborted).toBe(true);
});
