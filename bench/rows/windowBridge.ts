/*
 * Compares the shell's bridge with a bare WebSocket echo, for many small calls and for 10 MB in
 * either direction. One real window holds both clients, and this process answers both through
 * `answerTo`, so the difference lies in the transport. The calls run one after another, which the
 * echo client relies on: it has a single `onmessage` for the answer it awaits.
 */
import { createShell } from '@vantora/shell/shell.ts';
import { join } from 'node:path';
import { WebSocketServer } from 'ws';
import { median, type Measure } from '../figure.ts';
import type { Workbench } from '../workbench.ts';

const CALLS = 500;
/**
 * 10 × 1,048,576 = 10,485,760 bytes.
 */
const LARGE = 10 * 2 ** 20;
const TRIES = 9;

/** Both ways of asking lead to this process, which answers a large value with a word, and the word for one with it. */
const script = `
const socket = new WebSocket('ws://' + location.host + '/echo');
socket.binaryType = 'arraybuffer';
const opened = new Promise((settle) => (socket.onopen = settle));
const ways = {
  bridge: (what) => desktop.projects.list(what),
  echo: (what) => new Promise((settle) => { socket.onmessage = settle; socket.send(what); }),
};
const small = 'x';
const wanted = 'large';
const large = new Uint8Array(${LARGE}).fill(7);
async function time(way, what, calls) {
  await opened;
  const began = performance.now();
  for (let call = 0; call < calls; call += 1) await ways[way](what);
  return (performance.now() - began) / calls;
}`;

/**
 * Made once, so that filling it is no part of a timed call.
 */
const largeValue = new Uint8Array(LARGE).fill(7);
const answerTo = (what: unknown) => (what === 'large' ? largeValue : 'x');

async function openWindow(bench: Workbench) {
  // The shell runs in this very process, so the display must stand in its environment before
  // `start`.
  process.env.DISPLAY = await bench.openScreen();
  bench.ends(() => delete process.env.DISPLAY);
  const shell = createShell({ appName: 'Bench', dataFolder: join(await bench.place(), 'shell'), log: () => {} });
  const { server } = await bench.serve(`<!doctype html><script>${script}</script>`);
  shell.bridge.serve({ 'projects:list': (_event, what: unknown) => answerTo(what) });
  shell.bridge.attach(server);
  const echo = new WebSocketServer({ noServer: true });
  // A binary message becomes `true` and is answered with 'x'. The text 'large' brings the large
  // value, and the text 'x' brings 'x' again.
  echo.on('connection', (socket) =>
    socket.on('message', (data, isBinary) => socket.send(answerTo(isBinary || (data as Buffer).toString()))),
  );
  // With `noServer` the echo takes no connections by itself. It picks out its own path here, as
  // the bridge is attached to the same server.
  server.on('upgrade', (request, socket, head) => {
    if (request.url === '/echo') echo.handleUpgrade(request, socket, head, (one) => echo.emit('connection', one));
  });
  // The bench ends things in reverse order, so the shell quits before its server closes and before
  // `DISPLAY` is removed.
  bench.ends(() => shell.quit());
  const started = await shell.start();
  if (!started.windows) throw new Error(started.reason);
  const window = await shell.windows.open({ path: '/' });
  await window.loaded();
  return window;
}

export const measure: Measure = async (bench) => {
  const window = await openWindow(bench);
  /** Milliseconds for each way, in turns, so that whatever else the machine does meets both. */
  async function compare(what: 'small' | 'large' | 'wanted', calls: number) {
    const times = { bridge: [] as number[], echo: [] as number[] };
    for (let turn = 0; turn < TRIES; turn += 1) {
      // `what` goes into the script without quotes, as the name of a constant in the page:
      // 'wanted' sends the short word there and gets 10 MB back.
      for (const way of ['bridge', 'echo'] as const)
        times[way].push(await window.run<number>(`time('${way}', ${what}, ${calls})`));
    }
    return { value: median(times.bridge), reference: median(times.echo) };
  }
  const call = await compare('small', CALLS);
  // `time` answers milliseconds per call, so 0.5 becomes 2000 calls a second.
  const perSecond = { value: 1000 / call.value, reference: 1000 / call.reference };
  const beside = 'a bare echo in the same window';
  return [
    {
      what: 'Calls of a window, one after another',
      unit: 'calls/s',
      goal: perSecond.reference / 2,
      ...perSecond,
      beside,
    },
    { what: '10 MB from a window', unit: 'ms', goal: 100, ...(await compare('large', 1)), beside },
    { what: '10 MB to a window', unit: 'ms', goal: 100, ...(await compare('wanted', 1)), beside },
  ];
};
