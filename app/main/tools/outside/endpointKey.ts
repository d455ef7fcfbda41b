/*
 * Keeps one key in a file of the data folder and compares the `token` of a request's address with
 * it. The key is read at first need, made if the file has none that will do, and then held in
 * memory as a promise.
 */
import { isSame } from '@vantora/agent-runtime/tools/runRights.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** The secret by which chat apps reach this copy of the app. It stands in their settings, so it outlives a launch. */
export function createEndpointKey(data: Folder) {
  const file = join(data, 'mcp-key');
  let key: Promise<string> | undefined;

  async function renew(): Promise<string> {
    // 24 random bytes give 32 characters in base64url, just the least length that `read` accepts.
    const fresh = randomBytes(24).toString('base64url');
    await writeWhole(file, fresh, { mode: 0o600 });
    return fresh;
  }
  async function read(): Promise<string> {
    const kept = (await unlessMissing(readFile(file, 'utf8')))?.trim();
    return kept && kept.length >= 32 ? kept : renew();
  }
  const current = () => {
    // Calls that come together share one promise, so they cannot each make a key. A failure clears
    // it, and the next call tries again.
    key ??= read().catch((failure: unknown) => {
      key = undefined;
      throw failure;
    });
    return key;
  };

  return {
    current,
    renew: () => (key = renew()),
    proves: async (request: Request): Promise<boolean> => {
      const given = new URL(request.url).searchParams.get('token');
      return given !== null && isSame(given, await current());
    },
  };
}

export type EndpointKey = ReturnType<typeof createEndpointKey>;
