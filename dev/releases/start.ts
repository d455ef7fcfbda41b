/** Plays a release on this computer: b1 of this checkout to run, and b2 for it to update to. See README.md. */
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { generateKeyPairSync } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { makeBuild } from './makeBuild.ts';
import { publishFolder } from './publishFolder.ts';
import { serveReleases } from './serveReleases.ts';

/**
 * The work folder is the first argument, or a fixed one under the system's temporary folder.
 */
const root = resolve(process.argv[2] ?? join(tmpdir(), 'vantora-releases'));
const folder = join(root, 'feed');
// Both folders go before each run, because makeBuild makes a symlink in the mount and that fails
// where one already exists.
for (const name of ['feed', 'mounts']) await rm(join(root, name), { recursive: true, force: true });
await mkdir(join(folder, 'b2'), { recursive: true });

const { privateKey, publicKey } = generateKeyPairSync('ec', {
  namedCurve: 'P-256',
  publicKeyEncoding: { type: 'spki', format: 'pem' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
});
/**
 * Serving starts before there is anything to serve: the system picks the port, and each build
 * carries the resulting address in its smokeFeed. The open server also keeps the program running
 * at the end.
 */
const { address } = await serveReleases(folder);
const smokeFeed = { folder: address, keys: [publicKey] };
const own = join(root, 'Vantora.AppImage');
await makeBuild(own, join(root, 'mounts/b1'), { label: 'b1', smokeFeed });
await makeBuild(join(folder, 'b2/Vantora.AppImage'), join(root, 'mounts/b2'), { label: 'b2', smokeFeed });
// publishFolder refuses a build whose build.json has no sha, so this has to be written first.
await writeJson(join(folder, 'b2/build.json'), {
  sha: 'commit of b2',
  date: new Date().toISOString().slice(0, 10),
  title: 'Updates that install themselves',
  new: ['Vantora looks for newer builds of itself.'],
  pins: true,
});
await publishFolder(folder, address, privateKey);
console.log(`b1 is ${own}. It finds b2 at ${address}, while this runs.`);
