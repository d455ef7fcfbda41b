import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { join } from 'node:path';
import { z } from 'zod';

import { readJsonOr } from '../files/jsonFile.ts';

const pin = z.object({ bytes: z.number().int().positive(), sha256: z.string().regex(/^[\da-f]{64}$/i) });
const word = z.string().regex(/^\w[\w.-]*$/);
export const packArchive = pin.extend({ key: z.string().regex(/^(\w[\w.-]*\/)+\w[\w.-]*\.tar\.(gz|bz2)$/) });
const base = z.url({ protocol: /^https?$/ }).endsWith('/');
const model = pin.extend({ file: word });

const packList = z.object({
  baseUrl: base,
  /** By name, then by computer: "linux-x64". The folder of a key is "NAME-COMPUTER-VERSION". */
  runtimes: z.record(z.string(), z.record(z.string(), packArchive)).default({}),
  /** The same on every computer. */
  packs: z.record(z.string(), packArchive).default({}),
  /** Single files for local models, straight below `baseUrl`. `provider`: what a model runs best on. */
  models: z.record(z.string(), model.extend({ provider: z.enum(['webgpu', 'coreml']).optional() })).default({}),
  /** The installer of the media tools comes from its own makers; by computer. */
  uv: z.object({ baseUrl: base, builds: z.record(z.string(), model) }).optional(),
});

export type PackList = z.infer<typeof packList>;
export type ModelFile = z.infer<typeof model>;

export const thisComputer = `${process.platform}-${process.arch}`;

/**
 * What this version of the app may download, each file to the byte: nothing is fetched that is not named here. A release
 * brings it along as `packs.json` among its resources; without one there is nothing to download.
 */
export async function readPackList(env: NodeJS.ProcessEnv = process.env): Promise<PackList | undefined> {
  const file = env.VANTORA_PACK_LIST || (env.VANTORA_RESOURCES && join(env.VANTORA_RESOURCES, 'packs.json'));
  const written = file ? await readJsonOr(file, undefined) : undefined;
  if (written === undefined) return undefined;
  const read = packList.safeParse(written);
  if (read.success) return read.data;
  throw new Refusal(`The list of downloads, ${file}, is damaged. Install Vantora anew.`, { cause: read.error });
}
