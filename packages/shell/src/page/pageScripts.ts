/*
 * Builds the source text of two scripts for pages: one defines the bridge, the other runs the
 * watcher. Functions are turned into text with toString and called in place with what they need,
 * since they cannot reach this module's scope from inside a page. The bridge's shape travels as
 * JSON, so its fields must survive that.
 */
import { listBridgeMethods } from '@vantora/studio-contracts/bridge/desktop.ts';
import { bridgeTable, surfaceTable } from '@vantora/studio-contracts/bridge/table.ts';
import { createValueCodec } from '@vantora/studio-contracts/bridge/values.ts';

import type { BridgeName } from '../types.ts';
import { type BridgeShape, defineBridge } from './defineBridge.ts';
import { watchPage } from './watchPage.ts';

export const filesName = '__vantoraFiles';
export const watcherWorld = 'vantora';
export const watcherBinding = 'tellShell';

const surfaces = { presence: 'presenceOverlay', computerTag: 'computerTag', screenHelper: 'screenHelper' } as const;

/** Development builds keep functions' names by a helper that a page has not. */
const helpers = 'const __name = (value) => value;';

export function bridgeScript(
  name: BridgeName,
  { socket, fields, origin }: { socket: string; fields: BridgeShape['fields']; origin: string },
) {
  const tables = name === 'desktop' ? bridgeTable : { [surfaces[name]]: surfaceTable[surfaces[name]] };
  const shape: BridgeShape = {
    name,
    single: name !== 'desktop',
    socket,
    methods: listBridgeMethods(tables).map(({ area, name: method, channel, kind }) => ({
      area,
      name: method,
      channel,
      kind,
    })),
    fields: name === 'desktop' ? fields : {},
    files: filesName,
  };
  return `if (top === self && location.origin === ${JSON.stringify(origin)}) {
    ${helpers}
    (${defineBridge.toString()})(window, (${createValueCodec.toString()})(), ${JSON.stringify(shape)});
  }`;
}

/**
 * The braces keep the helper's const in a block of its own, so running the script again in the
 * same world does not fail on a second declaration.
 */
export const watcherScript = `{ ${helpers} (${watchPage.toString()})(globalThis, (news) => globalThis.${watcherBinding}?.(news), top === self); }`;
