import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { cp, mkdir, symlink, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { buildPages, buildPrograms } from '../../scripts/build.mjs';
import { appOptions } from '../../scripts/appProcess.mjs';

export interface BuildFacts {
  label: string;
  /** Where it gets its updates from. */
  smokeFeed: { folder: string; keys: string[] };
}

const paddingBytes = 8_000_000;

/**
 * A build of this checkout that the app takes for an installed one: a single file that starts what it has "mounted". That
 * lies in `mount`; the file itself is as large as a small download.
 */
export async function makeBuild(file: string, mount: string, { label, smokeFeed }: BuildFacts): Promise<void> {
  const [programs, pages] = await Promise.all([buildPrograms(), buildPages()]);
  await mkdir(mount, { recursive: true });
  await cp(programs, mount, { recursive: true });
  await cp(pages, join(mount, 'pages'), { recursive: true });
  await cp(resolve('app/resources'), join(mount, 'resources'), { recursive: true });
  await cp(process.execPath, join(mount, 'node'));
  await symlink(resolve('node_modules'), join(mount, 'node_modules'));
  await writeFile(join(mount, 'packaged'), '');
  await writeJson(join(mount, 'resources/build.json'), { label, sha: `commit of ${label}`, smokeFeed });
  const start = `#!/bin/sh
export APPIMAGE="$(realpath "$0")" APPDIR="${mount}"
exec "${mount}/node" ${appOptions.join(' ')} "${mount}/main.mjs" "$@"
`;
  await writeFile(file, start.padEnd(paddingBytes, `# ${label}\n`), { mode: 0o755 });
}
