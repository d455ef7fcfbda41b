import type { createValueCodec } from '@vantora/studio-contracts/bridge/values.ts';

import type { PageWorld } from './pageWorld.ts';

export interface BridgeShape {
  /** The page's global that holds the areas; a small page's one area is the global itself. */
  name: string;
  single: boolean;
  socket: string;
  methods: { area: string; name: string; channel: string; kind: 'call' | 'send' | 'event' }[];
  /** Plain values beside the methods, by area or bare. */
  fields: Record<string, unknown>;
  /** The global that holds files whose path the page has asked for, until the shell has looked. */
  files: string;
}

/**
 * Runs in the page before its own scripts, from this function's source: it must not use anything outside itself.
 * Messages are `[id, channel, arguments]` and `[id, done?, answer]`; id 0 wants no answer.
 * One with bytes is not joined here, which would copy them: its length goes first, as text, and then its pieces.
 */
export function defineBridge(world: PageWorld, codec: ReturnType<typeof createValueCodec>, shape: BridgeShape) {
  const open = new Map<number, { done: (answer: unknown) => void; fail: (failure: unknown) => void }>();
  const hearers = new Map<string, Set<(payload: unknown) => void>>();
  const files = new Map<number, unknown>();
  let waiting: Uint8Array<ArrayBuffer>[] = [];
  let socket: WebSocket;
  let lastId = 0;
  /** Memory of this size is used again on both sides; a larger piece would get fresh pages, which cost more than the copy. */
  const pieceBytes = 60_000;

  function connect() {
    socket = new world.WebSocket(`ws://${world.location.host}${shape.socket}`);
    socket.binaryType = 'arraybuffer';
    socket.addEventListener('open', () => {
      for (const frame of waiting) socket.send(frame);
      waiting = [];
    });
    socket.addEventListener('message', ({ data }) =>
      take(codec.decode(new Uint8Array(data as ArrayBuffer)) as [number, unknown, unknown]),
    );
    socket.addEventListener('close', () => {
      for (const { fail } of open.values())
        fail(Object.assign(new Error('The app did not answer. Try again.'), { name: 'NotAnswering' }));
      open.clear();
      // Whoever called has been told that it failed: it must not be done later all the same.
      waiting = [];
      world.setTimeout(connect, 500);
    });
  }

  function take([id, what, value]: [number, unknown, unknown]) {
    if (id) {
      const call = open.get(id);
      open.delete(id);
      if (what) call?.done(value);
      else call?.fail(value);
      return;
    }
    // Each on its own, so that one listener's failure does not keep the others from hearing.
    for (const hear of [...(hearers.get(what as string) ?? [])]) queueMicrotask(() => hear(value));
  }

  function post(id: number, channel: string, args: unknown[]) {
    const message = [id, channel, args];
    // What waits is a copy: the page may change its bytes meanwhile.
    if (socket.readyState !== 1) return void waiting.push(codec.encode(message));
    const pieces = codec.encodePieces(message);
    if (pieces.length === 1) return socket.send(pieces[0]!);
    socket.send(String(pieces.reduce((length, piece) => length + piece.length, 0)));
    for (const piece of pieces)
      for (let at = 0; at < piece.length; at += pieceBytes) socket.send(piece.subarray(at, at + pieceBytes));
  }

  function call(channel: string, args: unknown[]) {
    return new Promise<unknown>((done, fail) => {
      const id = ++lastId;
      post(id, channel, args);
      open.set(id, { done, fail });
    });
  }

  function listen(channel: string, hear: (payload: unknown) => void) {
    const group = hearers.get(channel) ?? new Set();
    hearers.set(channel, group.add(hear));
    return () => void group.delete(hear);
  }

  const areas: Record<string, Record<string, unknown>> = {};
  for (const { area, name, channel, kind } of shape.methods) {
    const methods = (areas[area] ??= {});
    if (kind === 'call') methods[name] = (...args: unknown[]) => call(channel, args);
    else if (kind === 'send') methods[name] = (...args: unknown[]) => post(0, channel, args);
    else methods[name] = (hear: (payload: unknown) => void) => listen(channel, hear);
  }
  for (const [name, value] of Object.entries(shape.fields)) {
    if (typeof value === 'object') areas[name] = { ...areas[name], ...value };
    else (areas as Record<string, unknown>)[name] = value;
  }
  if (areas.assets) {
    areas.assets.pathOf = async (file: unknown) => {
      const id = ++lastId;
      files.set(id, file);
      try {
        return await call('shell:pathOf', [id]);
      } finally {
        files.delete(id);
      }
    };
  }
  Object.defineProperty(world, shape.name, { value: shape.single ? Object.values(areas)[0] : areas });
  Object.defineProperty(world, shape.files, { value: files });
  world.open = (address) => {
    post(0, 'shell:newWindow', [new URL(String(address ?? ''), world.document.baseURI).href]);
    return null;
  };
  connect();
}
