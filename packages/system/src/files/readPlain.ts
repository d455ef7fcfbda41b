import { constants, open } from 'node:fs/promises';

/**
 * The text of a file that a stranger's project may bring under a name that the app knows. A pipe in its place would hold one of the few
 * threads that read files for ever; it fails as a folder does.
 */
export async function readPlain(path: string): Promise<string> {
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    if ((await file.stat()).isFile()) return await file.readFile('utf8');
  } finally {
    await file.close();
  }
  throw Object.assign(new Error(`${path} is not a file.`), { code: 'EISDIR' });
}
