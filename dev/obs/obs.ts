/*
 * Plays a recording program over a WebSocket, without capturing anything. It notes only times:
 * when recording, pauses, the replay buffer and shouts began or ended. When a file is due, those
 * times become stretches without the pauses, and ffmpeg draws a film of that length. Clients
 * change this state by requests and the caller by the returned methods; both go through the same
 * closure, and clients that have identified themselves are told of changes by events.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { createHash, randomBytes } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { type WebSocket, WebSocketServer } from 'ws';

interface ObsOptions {
  port?: number;
  /** None: it asks for none. */
  password?: string;
  /** Where recordings and replays go. */
  folder: string;
  /** The time that it lives in. */
  now?: () => number;
  /** How much the replay buffer holds; 0 where the settings have it off. */
  replaySeconds?: number;
  /**
   * Decides only whether the scene lists a camera; the films show one either way.
   */
  hasCamera?: boolean;
  /** Height of what it records. */
  height?: number;
}

const state = (name: string) => `OBS_WEBSOCKET_OUTPUT_${name}`;
const hashed = (text: string) => createHash('sha256').update(text).digest('base64');

/** What is left of a time without its pauses. */
function played(start: number, end: number, pauses: readonly { from: number; to?: number }[]) {
  // Where the next stretch would start. From 0 to 100 with a pause from 30 to 50, this gives 0 to
  // 30 and 50 to 100.
  let from = start;
  const stretches = [];
  for (const pause of pauses) {
    // A pause that began before the start adds no stretch and only moves the start on, as when the
    // replay buffer was switched on during a pause.
    if (pause.from > from) stretches.push({ from, to: pause.from });
    // A pause without an end lasts to the end of the whole time, and then nothing is left after
    // it.
    from = Math.max(from, pause.to ?? end);
  }
  return from < end ? [...stretches, { from, to: end }] : stretches;
}

/**
 * The recording program, as version 5 of its protocol shows it. What it records is drawn when it is asked for: a game with a
 * running clock, a camera in its corner, and a shout wherever somebody shouted.
 */
export async function openObs({
  port = 0,
  password = '',
  folder,
  now = Date.now,
  replaySeconds = 60,
  hasCamera = true,
  height = 144,
}: ObsOptions) {
  const server = new WebSocketServer({
    host: '127.0.0.1',
    port,
    handleProtocols: (offered) => (offered.has('obswebsocket.json') ? 'obswebsocket.json' : false),
  });
  // Before this the port is not known, and the address below needs it.
  await new Promise((listening) => server.once('listening', listening));
  await mkdir(folder, { recursive: true });
  const width = Math.round((height * 16) / 9);
  // Small ones are for tests, which wait for them.
  const [rate, hertz] = height > 360 ? [15, 48_000] : [5, 8000];
  // Only clients that have identified themselves; events go to no others.
  const known = new Set<WebSocket>();
  // Names of the requests in the order they came. The caller gets this very array and sees it
  // grow.
  const asked: string[] = [];
  const shouts: number[] = [];
  let silent = false;
  let streaming = false;
  // When the buffer was started, undefined while it is off. Compare with undefined, since a clock
  // that starts at 0 makes 0 a valid time.
  let replaying: number | undefined;
  let recording: { start: number; file: string; pauses: { from: number; to?: number }[] } | undefined;
  let files = 0;

  const tell = (eventType: string, eventData: object) => {
    // Events carry the same intent throughout, and what a client subscribed to is not looked at.
    for (const socket of known) socket.send(JSON.stringify({ op: 5, d: { eventType, eventIntent: 64, eventData } }));
  };
  const output = (kind: 'Record' | 'Stream' | 'ReplayBuffer', name: string, more: object = {}) =>
    tell(`${kind}StateChanged`, {
      outputActive: ['STARTED', 'PAUSED', 'RESUMED'].includes(name),
      outputState: state(name),
      ...more,
    });

  // A recording takes its number when it starts, not when it is written, so a replay saved
  // meanwhile has a higher one.
  const nextFile = () => join(folder, `stream-${++files}.mp4`);
  /** Stretches of time, one after the other. */
  async function film(stretches: { from: number; to: number }[], file = nextFile()): Promise<string> {
    // Seconds of film before the current stretch, which turn clock time into film time.
    let at = 0;
    const loud: string[] = [];
    for (const { from, to } of stretches) {
      for (const shout of shouts)
        if (shout >= from && shout < to) {
          // With stretches of 0 to 10 s and 20 to 30 s, a shout at 23 s falls 3 s into the second
          // and is heard at 13 s. One during a pause lies in no stretch and is dropped.
          const start = at + (shout - from) / 1000;
          // The commas are escaped because ffmpeg would otherwise read them as the end of the
          // filter.
          loud.push(`between(t\\,${start.toFixed(3)}\\,${(start + 1).toFixed(3)})`);
        }
      at += (to - from) / 1000;
    }
    const seconds = at.toFixed(3);
    // A quiet tone runs throughout, and a louder, higher one joins it for a second at each shout.
    // Without shouts that term is left out, as empty brackets are no expression.
    const sound = `aevalsrc=0.03*sin(220*2*PI*t)${loud.length ? `+0.6*sin(660*2*PI*t)*(${loud.join('+')})` : ''}:s=${hertz}:d=${seconds}`;
    const camera = `testsrc=s=${width / 4}x${height / 4}:r=${rate}:d=${seconds}`;
    await runFfmpeg([
      ...['-f', 'lavfi', '-i', `testsrc2=s=${width}x${height}:r=${rate}:d=${seconds}`, '-f', 'lavfi', '-i', camera],
      ...['-f', 'lavfi', '-i', sound, '-filter_complex', '[0][1]overlay=W-w:H-h', '-t', seconds],
      ...['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac', file],
    ]);
    return file;
  }

  // Apart from start, these need a running recording, and resume needs a pause before it. The
  // requests check this before stopping; a direct caller has to see to it.
  const record = {
    start() {
      recording = { start: now(), file: nextFile(), pauses: [] };
      output('Record', 'STARTED', { outputPath: recording.file });
    },
    pause() {
      recording!.pauses.push({ from: now() });
      output('Record', 'PAUSED', { outputPath: null });
    },
    resume() {
      recording!.pauses.at(-1)!.to = now();
      output('Record', 'RESUMED', { outputPath: null });
    },
    /** Goes on in another file, as long recordings can. */
    async split() {
      const before = recording!;
      // The new recording starts before the old one is drawn, and its start is the old one's end,
      // so no time is lost or doubled between the files.
      recording = { start: now(), file: nextFile(), pauses: [] };
      tell('RecordFileChanged', { newOutputPath: recording.file });
      await film(played(before.start, recording.start, before.pauses), before.file);
    },
    async stop() {
      const { file, pauses, start } = recording!;
      const end = now();
      // Cleared before the film is drawn, so that the status says inactive meanwhile. STOPPED
      // follows only once the file is there.
      recording = undefined;
      output('Record', 'STOPPING', { outputPath: null });
      await film(played(start, end, pauses), file);
      output('Record', 'STOPPED', { outputPath: file });
      return file;
    },
  };
  const stream = {
    start() {
      streaming = true;
      output('Stream', 'STARTED');
    },
    stop() {
      streaming = false;
      output('Stream', 'STOPPED');
    },
  };

  const scene = { width: 1920, height: 1080 };
  // What a handler returns decides the reply: a string is a refusal with that comment, an object
  // is the data, and nothing is a plain success.
  const requests: Record<string, (data: Record<string, unknown>) => object | string | void> = {
    GetRecordStatus() {
      // A pause still open counts up to now, so the duration stands still. After 20 s with a pause
      // from 10 to 15 s, it is 15 s.
      const paused = recording?.pauses.reduce((sum, { from, to = now() }) => sum + to - from, 0) ?? 0;
      const outputDuration = recording ? now() - recording.start - paused : 0;
      const last = recording?.pauses.at(-1);
      return { outputActive: Boolean(recording), outputPaused: last !== undefined && !last.to, outputDuration };
    },
    GetStreamStatus: () => ({ outputActive: streaming }),
    // Put off with setImmediate so that the reply goes out before the event. That call returns an
    // object, hence the undefined, which counts as success.
    StartRecord: () => (recording ? 'The output is already running.' : setImmediate(record.start) && undefined),
    StopRecord: () => (recording ? void setImmediate(() => void record.stop()) : 'The output is not running.'),
    GetReplayBufferStatus: () =>
      replaySeconds ? { outputActive: replaying !== undefined } : 'Replay buffer is not available.',
    StartReplayBuffer() {
      if (!replaySeconds) return 'Replay buffer is not available.';
      replaying = now();
      output('ReplayBuffer', 'STARTED');
    },
    StopReplayBuffer() {
      replaying = undefined;
      output('ReplayBuffer', 'STOPPED');
    },
    SaveReplayBuffer() {
      if (replaying === undefined) return 'The replay buffer is not running.';
      // It stands still while the recording is paused.
      const pauses = recording?.pauses ?? [];
      const kept = played(replaying, now(), pauses);
      let left = replaySeconds * 1000;
      // Goes back from the newest stretch until the buffer is full. With 60 s to keep and
      // stretches of 0 to 50 s and 70 to 100 s, it takes all 30 s of the second and 20 to 50 s of
      // the first; then the order is turned round again.
      const held = kept.toReversed().flatMap(({ from, to }) => {
        const length = Math.min(left, to - from);
        left -= length;
        return length > 0 ? [{ from: to - length, to }] : [];
      });
      // The request is answered at once; the event with the path comes when the film is written.
      void film(held.toReversed()).then((savedReplayPath) => tell('ReplayBufferSaved', { savedReplayPath }));
    },
    GetCurrentProgramScene: () => ({ currentProgramSceneName: 'Game', sceneName: 'Game' }),
    GetSceneItemList: () => ({
      sceneItems: [
        { sceneItemId: 1, sceneItemEnabled: true, inputKind: 'xshm_input', sourceName: 'Game' },
        ...(hasCamera
          ? [{ sceneItemId: 2, sceneItemEnabled: true, inputKind: 'v4l2_input', sourceName: 'Camera' }]
          : []),
      ],
    }),
    // The numbers belong together: 1280 by 720 scaled by 0.375 is 480 by 270, a quarter of the
    // scene each way. Position and alignment put its lower right corner in the scene's, which is
    // where film draws the camera.
    GetSceneItemTransform: () => ({
      sceneItemTransform: {
        ...{ sourceWidth: 1280, sourceHeight: 720, width: 480, height: 270, scaleX: 0.375, scaleY: 0.375, rotation: 0 },
        ...{ positionX: 1920, positionY: 1080, alignment: 2 | 8, boundsType: 'OBS_BOUNDS_NONE' },
        ...{ boundsWidth: 1, boundsHeight: 1, cropLeft: 0, cropRight: 0, cropTop: 0, cropBottom: 0 },
      },
    }),
    // The base is the scene in which items are placed; the output is the size of the files.
    GetVideoSettings: () => ({
      ...{ baseWidth: scene.width, baseHeight: scene.height, outputWidth: width, outputHeight: height },
      ...{ fpsNumerator: 30, fpsDenominator: 1 },
    }),
  };

  server.on('connection', (socket) => {
    const [challenge, salt] = [randomBytes(24).toString('base64'), randomBytes(24).toString('base64')];
    if (silent) return;
    // An empty password stays an empty string, which adds nothing when spread, so the greeting
    // then asks for no authentication.
    const authentication = password && { authentication: { challenge, salt } };
    socket.send(JSON.stringify({ op: 0, d: { obsWebSocketVersion: '5.0.1', rpcVersion: 1, ...authentication } }));
    socket.on('message', (bytes) => {
      const { d, op } = JSON.parse(String(bytes)) as { op: number; d: Record<string, unknown> };
      if (op === 1) {
        // The protocol's two steps: password and salt are hashed to base64, then that text and the
        // challenge are hashed again.
        const right = hashed(hashed(password + salt) + challenge);
        if (password && d.authentication !== right) return socket.close(4009, 'Authentication failed.');
        known.add(socket);
        return socket.send(JSON.stringify({ op: 2, d: { negotiatedRpcVersion: 1 } }));
      }
      if (op !== 6 || silent) return undefined;
      const { requestData, requestId, requestType } = d;
      asked.push(String(requestType));
      const answer = requests[String(requestType)]?.((requestData ?? {}) as Record<string, unknown>);
      const requestStatus =
        typeof answer === 'string' ? { result: false, code: 604, comment: answer } : { result: true, code: 100 };
      const responseData = typeof answer === 'object' ? { responseData: answer } : {};
      return socket.send(JSON.stringify({ op: 7, d: { requestType, requestId, requestStatus, ...responseData } }));
    });
    // Otherwise tell would go on writing to a closed connection.
    socket.on('close', () => known.delete(socket));
  });

  return {
    address: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    record,
    stream,
    /** Something loud happens. */
    shout: () => void shouts.push(now()),
    /** Goes on to the scene with the camera. */
    showCamera() {
      // The scene keeps its name; the event only gives clients a reason to ask for its items
      // again.
      hasCamera = true;
      tell('CurrentProgramSceneChanged', { sceneName: 'Game' });
    },
    /** It hangs: nobody gets an answer. */
    hang: () => void (silent = true),
    /** `crashes`: its recording is lost. */
    async quit({ crashes = false } = {}) {
      // Stopping draws the file and tells the clients, so it must come before they are cut off.
      // After a crash the file is never written.
      if (recording && !crashes) await record.stop();
      // The server's close does not end open connections but waits for them, so they are closed
      // first.
      for (const socket of server.clients) socket.close(1001, 'Server stopping.');
      return new Promise<void>((closed) => {
        server.close(() => closed());
      });
    },
  };
}
