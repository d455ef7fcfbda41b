/*
 * Runs the whole of `createStreamClips` against a recording program and a chat that the tests
 * steer themselves, from connecting to the finished clips. Time runs faster than the real clock,
 * and the programs and the code under test share that one clock. `start` puts the parts together
 * and replaces only what lies outside, such as the making of clips, which here just reports the
 * peak it was given. Most checks compare those peaks, in seconds of the recording file, with the
 * moment a loud sound was made.
 */
import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';
import type { StreamClip, StreamClipsStatus } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openObs } from '../../../dev/obs/obs.ts';
import { openHouse } from '../../../dev/service/house.ts';
import { joinChat } from './chat/joinChat.ts';
import { connectObs } from './obs/obsClient.ts';
import { obsWords } from './obs/obsWords.ts';
import { createSecretFile } from '@vantora/account/secrets/secretFile.ts';
import { createStreamClips } from './streamClips.ts';
import { createStreamSettings } from './streamSettings.ts';

/** A minute of stream in three seconds. */
const speed = 20;
const began = Date.now();
/**
 * Stream time starts at the real time and then runs 20 times as fast: 100 ms later it has moved on
 * by 2,000 ms.
 */
const now = () => began + (Date.now() - began) * speed;
/**
 * Waits for seconds of stream, so 22 of them take 1.1 real seconds.
 */
const seconds = (count: number) => wait((count * 1000) / speed);

let folder: string;
let house: Awaited<ReturnType<typeof openHouse>>;
/**
 * What a test opened, closed in the order it was added: the recording program goes first, then the
 * clips are disconnected.
 */
const ends: (() => unknown)[] = [];
beforeEach(async () => {
  useOwnFfmpeg();
  folder = await mkdtemp(join(tmpdir(), 'streams-'));
  house = await openHouse();
});
afterEach(async () => {
  // `splice(0)` empties the list as it hands it over, so nothing is ended again after the next
  // test.
  for (const end of ends.splice(0)) await end();
  await house.close();
  await rm(folder, { recursive: true, force: true });
});

/**
 * Gives the chat service an order, such as to have a text said a number of times.
 */
const twitch = (order: object) =>
  fetch(`${house.address}/dev/twitch`, {
    method: 'POST',
    body: JSON.stringify(order),
    headers: { 'content-type': 'application/json' },
  });
const form = {
  channel: 'twitch.tv/HolmFerries',
  autoRecord: true,
  templates: true,
  autoPost: false,
  vision: false,
  overlay: 'auto',
};

/**
 * Builds one set of parts for a test. `options` goes to the recording program; `url` leads the
 * connection elsewhere, for a program that cannot be reached.
 */
async function start(options: Partial<Parameters<typeof openObs>[0]> = {}, url?: string) {
  const obs = await openObs({ folder, now, ...options });
  ends.push(() => obs.quit());
  // Filled by the callbacks below while the test runs.
  const states: string[] = [];
  /** Of the clips that get their words. */
  const wording: AbortSignal[] = [];
  const cameras: unknown[] = [];
  // A keychain that is not available, so the tests do not touch the computer's own.
  const keychain = { isAvailable: async () => false, seal: async () => Buffer.alloc(0), open: async () => '' };
  const clips = createStreamClips({
    settings: createStreamSettings(folder, createSecretFile(join(folder, 'obs.bin'), keychain)),
    workFolder: join(folder, 'work'),
    flagOn: async () => true,
    // Half a real second is enough for each answer, which keeps the test with a hanging program
    // short.
    connectObs: (how) => connectObs({ ...how, url: url ?? obs.address, helloMs: 500, requestMs: 500 }),
    joinChat: (how) => joinChat({ ...how, url: `${house.address.replace('http', 'ws')}/twitch/chat` }),
    chatCredentials: async () => null,
    helix: { clips: async () => [] },
    look: () => undefined,
    posting: () => undefined,
    // No video is made. The peak is handed through to the clip, and the camera and signal are kept
    // for the tests to look at.
    makeClip: async ({ camera, moment, peak, signal }) => {
      wording.push(signal);
      cameras.push(camera);
      return {
        clip: { path: `/clip at ${peak}`, title: '', why: moment.why, peak } satisfies StreamClip,
        decorated: Promise.resolve({ hook: null, punchline: null }),
      };
    },
    keepAwake: () => () => undefined,
    now,
    onStatus: ({ state }) => void states.push(state),
  });
  ends.push(clips.disconnect);
  // Waits up to 20 real seconds, because cutting begins only after the stream. The cast holds
  // since the poll has just seen that state.
  const until = async <State extends StreamClipsStatus['state']>(state: State) => {
    await expect.poll(() => clips.status().state, { timeout: 20_000 }).toBe(state);
    return clips.status() as Extract<StreamClipsStatus, { state: State }>;
  };
  return { clips, obs, states, until, wording, cameras };
}

test('the chat bursts twice, with a pause between: both clips hit what happened', async () => {
  // Without a replay buffer no live cut is possible, so both clips have to come from the
  // recording.
  const { clips, obs, until } = await start({ replaySeconds: 0 });
  expect(await clips.connect(form)).toEqual({ state: 'waiting', channel: 'holmferries' });
  obs.stream.start();
  await until('live');
  await expect.poll(() => clips.status()).toMatchObject({ chat: 'there', replay: false, since: expect.any(Number) });
  const { since } = (await until('live')) as { since: number };

  const shouts: number[] = [];
  async function shout() {
    // Noted in seconds since the recording began, at the sound and not at the chat, which answers
    // three seconds later. The clip should hit the sound.
    shouts.push((now() - since) / 1000);
    obs.shout();
    await seconds(3);
    await twitch({ say: { text: 'KEKW', times: 25 } });
  }
  await seconds(22);
  await shout();
  await seconds(12);
  // The clock goes on through the pause while the file does not. The 40 messages written meanwhile
  // must not become a third clip.
  const paused = now();
  obs.record.pause();
  await seconds(15);
  await twitch({ say: { text: 'where did you go', times: 40 } }); // nobody sees what this is about
  await seconds(5);
  obs.record.resume();
  const pause = (now() - paused) / 1000;
  await seconds(12);
  await shout();
  await seconds(12);
  await twitch({ say: { text: 'bye' } });
  // Only the stream is stopped. As the recording was started by the connection, it has to be
  // stopped by it too, which the last line checks.
  obs.stream.stop();

  const { clips: made } = await until('ready');
  const peaks = made.map(({ peak }) => peak!).toSorted((one, other) => one - other);
  expect(peaks).toHaveLength(2);
  expect(Math.abs(peaks[0]! - shouts[0]!)).toBeLessThan(2);
  // Without the waits for requests, the second shout comes at about 69 s by the clock. Less the
  // pause of 20 s, it lies at about 49 s in the file.
  expect(Math.abs(peaks[1]! - (shouts[1]! - pause))).toBeLessThan(2);
  expect(made[0]!.why).toBe('Laugh emotes + Audio peak');
  expect(obs.asked).toContain('StopRecord');
});

test('while the person is live, a moment is cut from the replay buffer, and not again afterwards', async () => {
  const { clips, obs, until } = await start();
  await clips.connect(form);
  obs.record.start();
  await expect.poll(() => clips.status()).toMatchObject({ state: 'live', replay: true, chat: 'there' });
  const { since } = (await until('live')) as { since: number };
  await seconds(16);
  const paused = now();
  obs.record.pause(); // and with it the replay buffer
  await seconds(20);
  obs.record.resume();
  // In milliseconds here, unlike in the test before, because it is subtracted before the division
  // below.
  const pause = now() - paused;
  await seconds(9);
  obs.shout();
  // About 16 s before the pause and 9 s after it, so near second 25 of the file.
  const shouted = (now() - since - pause) / 1000;
  await seconds(2);
  await twitch({ say: { text: 'no way', times: 20 } });
  await seconds(12);
  // Live moments are offered only when a chat event arrives, so one more message after the burst
  // gives the occasion.
  await twitch({ say: { text: 'again?' } });
  await expect.poll(() => clips.status(), { timeout: 10_000 }).toMatchObject({ state: 'live', built: 1 });
  await obs.record.stop();
  const { clips: made } = await until('ready');
  // The recording holds the same moment, and looking through it afterwards must not give a second
  // clip of it.
  expect(made).toHaveLength(1);
  expect(Math.abs(made[0]!.peak! - shouted)).toBeLessThan(2);
});

test('a recording that goes on in another file gives clips of both', async () => {
  const { cameras, clips, obs, until, wording } = await start({ replaySeconds: 0, hasCamera: false });
  // An empty channel means that no chat is read, so the shouts can only be found by their sound.
  await clips.connect({ ...form, channel: '' });
  let began = now();
  const shouts: number[] = [];
  function shout() {
    // Measured from the start of the file being written, as `began` is set anew at the split.
    shouts.push((now() - began) / 1000);
    obs.shout();
  }
  obs.record.start();
  await until('live');
  await seconds(20);
  shout();
  // The first scene has no camera. Showing one before anything is cut should replace what was read
  // at the beginning.
  obs.showCamera();
  await seconds(10);
  began = now();
  // Not awaited yet, so that the second shout falls in while the split may still be going on.
  const split = obs.record.split();
  await seconds(14);
  shout();
  await seconds(8);
  await split;
  await obs.record.stop();
  const peaks = (await until('ready')).clips.map(({ peak }) => peak!).toSorted((one, other) => one - other);
  expect(peaks).toHaveLength(2);
  // The first shout lies near second 20 of its file and the second near second 14 of the next, so
  // both lists are sorted before they are compared pair by pair.
  const heard = shouts.toSorted((one, other) => one - other);
  expect(Math.max(...peaks.map((peak, at) => Math.abs(peak - heard[at]!)))).toBeLessThan(2);
  expect(cameras, 'the scene that it began with had none').not.toContain(null);

  await obs.quit();
  // The old connection has gone, so this tries a new one. It must do so without a reset, which
  // would abort the clips that are still getting their words.
  await clips.watchNext();
  expect(
    wording.some(({ aborted }) => aborted),
    'the next stream takes nothing from these clips',
  ).toBe(false);
  // Disconnecting does reset, and calls off the work on every clip.
  clips.disconnect();
  expect(wording.every(({ aborted }) => aborted)).toBe(true);
});

test.each([
  { why: 'a wrong password', password: 'wrong', says: obsWords.wrongPassword },
  { why: 'no password', password: '', says: obsWords.noPassword },
  { why: 'a program that is closed', url: 'ws://127.0.0.1:9', says: obsWords.unreachable },
  { why: 'one that hangs', hangs: true, says: obsWords.silent },
])('$why is told in a sentence of its own', async ({ hangs, password = 'right', says, url }) => {
  const { clips, obs } = await start({ password: 'right' }, url);
  // The program is there but no longer answers, so the time limit set in `start` has to end the
  // attempt.
  if (hangs) obs.hang();
  expect(await clips.connect({ ...form, password })).toEqual({ state: 'failed', message: says });
});

test('a program that quits in mid-stream, or while it is waited for, leaves nothing hanging', async () => {
  const { clips, obs, until } = await start({ replaySeconds: 0 });
  await clips.connect({ ...form, channel: '' });
  obs.record.start();
  await until('live');
  // The program goes without ending its recording, so the closed connection has to end the
  // session.
  await obs.quit({ crashes: true });
  expect(await until('failed')).toEqual({ state: 'failed', message: obsWords.closedLive });
  // The watch is no longer open, so a new connection is tried, and nobody answers it.
  expect(await clips.watchNext()).toEqual({ state: 'failed', message: obsWords.unreachable });
});

test('a name that is none ends what went on, and nothing of it is saved', async () => {
  const { clips, obs } = await start();
  await clips.connect(form);
  // The old watch is closed before the name is looked at, so the failed attempt leaves nothing
  // running.
  expect(await clips.connect({ ...form, channel: 'two words' })).toMatchObject({ state: 'failed' });
  obs.record.start();
  // Gives the event 50 real ms to arrive; had the old watch still listened, the state would now be
  // 'live'.
  await wait(50);
  expect(clips.status().state).toBe('failed');
});

test('a recording that runs already is joined, and one without a stream’s file ends in a sentence', async () => {
  const { clips, obs, until } = await start({ replaySeconds: 0 });
  obs.record.start();
  await seconds(20);
  await clips.connect(form);
  const { since } = await until('live');
  // The recording was 20 s old when it was joined, so its start has to lie in the past and not at
  // the moment of connecting. One second is left as room.
  expect(now() - since!).toBeGreaterThan(19_000);
  clips.disconnect();

  await obs.record.stop();
  // With `autoRecord` off and no recording running, the stream opens a session without a clock.
  // When it stops there is no file and no clip, which ends in 'failed'.
  await clips.connect({ ...form, autoRecord: false });
  obs.stream.start();
  await until('live');
  obs.stream.stop();
  await until('failed');
});
