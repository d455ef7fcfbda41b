import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { existsSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { type RealProgram, newerNode } from './programs.data.ts';

const { HOME = homedir(), LOCALAPPDATA, PATH = '', XDG_CACHE_HOME } = process.env;
const caches =
  XDG_CACHE_HOME ?? LOCALAPPDATA ?? join(HOME, process.platform === 'darwin' ? join('Library', 'Caches') : '.cache');

/** Outside the project, and no temporary folder: in those, agents allow themselves more. */
export const cacheFolder = join(caches, 'vantora-agents');

/** Installs a program unless it is there. Answers the folder to put on the Path. */
export async function installProgram(name: string, { entry, packages }: RealProgram): Promise<string> {
  const folder = join(cacheFolder, `${name}-${contentHash(packages.join()).slice(0, 8)}`);
  const bin = entry ? join(folder, 'bin') : join(folder, 'node_modules', '.bin');
  const isWhole = join(folder, 'whole');
  if (existsSync(isWhole)) return bin;
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  await writeJson(join(folder, 'package.json'), { private: true });
  const ownNode = join(folder, 'node_modules', 'node', 'bin');
  for (const wanted of [...(entry ? [newerNode] : []), ...packages]) {
    const args = ['install', '--no-audit', '--no-fund', '--loglevel=error', wanted];
    // Its own install scripts want the newer Node as well.
    await runFile('npm', args, { cwd: folder, env: { ...process.env, PATH: `${ownNode}${delimiter}${PATH}` } });
  }
  if (entry) {
    await mkdir(bin);
    const script = `#!/bin/sh\nexec '${join(ownNode, 'node')}' '${join(folder, entry)}' "$@"\n`;
    await writeFile(join(bin, name), script, { mode: 0o755 });
  }
  await writeFile(isWhole, '');
  return bin;
}
