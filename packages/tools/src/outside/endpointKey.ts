import { isSame } from '@vantora/runs/runRights.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomBytes } from 'node:crypto';
import { chmod, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** The secret by which chat apps reach this copy of the app. It may stand in their settings, so it outlives a launch. */
export function createEndpointKey(data: Folder) {
  const file = join(data, 'mcp-key');
  let state: Promise<{ key: string; replaced?: string }> | undefined;

  async function read() {
    const kept = (await unlessMissing(readFile(file, 'utf8')))?.trim();
    // One that others could read, as after a careless copy of the folder, is no secret any more.
    const isExposed = kept !== undefined && process.platform !== 'win32' && ((await stat(file)).mode & 0o077) !== 0;
    if (kept && kept.length >= 32 && !isExposed) return { key: kept };
    if (isExposed) await chmod(file, 0o600);
    const key = randomBytes(24).toString('base64url');
    await writeWhole(file, key, { mode: 0o600 });
    return { key, ...(kept && { replaced: kept }) };
  }
  const known = () =>
    (state ??= read().catch((failure: unknown) => {
      state = undefined;
      throw failure;
    }));
  const current = async () => (await known()).key;

  return {
    current,
    /** The key before, where this launch has made a new one. */
    replaced: async () => (await known()).replaced,
    proves: async (request: Request): Promise<boolean> => {
      const given = new URL(request.url).searchParams.get('token');
      return given !== null && isSame(given, await current());
    },
  };
}

export type EndpointKey = ReturnType<typeof createEndpointKey>;
