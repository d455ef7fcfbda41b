/*
 * Compares two rates of strict back-and-forth: desktop calls made from the app's page, and
 * one-letter echoes over a plain WebSocket from an empty page. Both loops wait for each answer
 * before they ask again, so the rates tell how long one trip takes, not how many fit side by side.
 */
import { WebSocketServer } from 'ws';
import type { Measure } from '../figure.ts';

const CALLS = 300;

/** Calls of a tab, which go the longer way: windows have a socket. */
export const measure: Measure = async (bench) => {
  const { page } = await bench.openApp();
  const value = await page.evaluate<number, number>(async (calls) => {
    const { desktop } = globalThis as unknown as { desktop: { projects: { list: () => Promise<unknown> } } };
    const began = performance.now();
    for (let call = 0; call < calls; call += 1) await desktop.projects.list();
    // 300 calls in 150 ms give 300 * 1000 / 150 = 2000 calls/s.
    return (calls * 1000) / (performance.now() - began);
  }, CALLS);

  const { address, server } = await bench.serve('<!doctype html>');
  const sockets = new WebSocketServer({ server });
  sockets.on('connection', (socket) => socket.on('message', (data) => socket.send(data)));
  bench.ends(() => sockets.clients.forEach((socket) => socket.terminate()));
  const bare = await bench.page();
  await bare.goto(address);
  const reference = await bare.evaluate<number, number>(async (calls) => {
    const socket = new WebSocket(location.href.replace('http', 'ws'));
    await new Promise((settle) => socket.addEventListener('open', settle));
    const began = performance.now();
    for (let call = 0; call < calls; call += 1) {
      socket.send('x');
      // Listening after the send misses nothing, because no message event can fire before this
      // code yields.
      await new Promise((settle) => socket.addEventListener('message', settle, { once: true }));
    }
    return (calls * 1000) / (performance.now() - began);
  }, CALLS);
  return [{ what: 'Calls of a page, one after another', unit: 'calls/s', value, reference, beside: 'a bare echo' }];
};
