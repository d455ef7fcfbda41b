// `node scripts/checkReach.mjs`: code that only tests reach is named in `ahead.data.mjs`, with who will call it, or it goes.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, posix } from 'node:path';
import { ahead } from './ahead.data.mjs';

const root = join(import.meta.dirname, '..');
const places = { main: 'app/main', renderer: 'app/renderer', shared: 'app/shared' };
const isTest = (file) => /\.(test|testkit|e2e)\.tsx?$/.test(file);
const files = new Set(
  ['app', 'packages', 'bench', 'dev', 'scripts'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true })
      .map((file) => posix.join(folder, file.replaceAll('\\', '/')))
      .filter((file) => /\.(tsx?|mjs|html)$/.test(file) && !/node_modules|scripts\/fixtures/.test(file)),
  ),
);

/** The file that a quoted path means: an import, an address beside the file, or a page's script below `packages`. */
function meant(path, file) {
  const [, room, inner] = /^@vantora\/([^/]+)\/(.+)/.exec(path) ?? [];
  const candidates = room
    ? [posix.join(places[room] ?? `packages/${room}/src`, inner)]
    : [posix.join(dirname(file), path), posix.join('app/renderer', path), posix.join('packages', path)];
  return candidates.filter((candidate) => files.has(candidate));
}

/**
 * Where the walk starts: files that are run or opened by themselves, so that no import needs to
 * lead to them. Tests in the same folders do not count.
 */
const isProgram = (file) =>
  !isTest(file) &&
  (/^(bench|dev|scripts)\//.test(file) ||
    /\.(process|worker)\.ts$|\.html$|vite\.config\.ts$/.test(file) ||
    ['app/main/main.ts', 'packages/cli/src/main.ts'].includes(file));

/**
 * A Set that grows while it is looped over also visits what was added, so this one loop follows
 * imports to any depth. A file enters once, which ends circles of imports.
 */
const reached = new Set([...files].filter(isProgram));
for (const file of reached)
  for (const [, path] of readFileSync(join(root, file), 'utf8').matchAll(/['"]([^'"\n]+\.(?:tsx?|mjs|html))['"]/g))
    for (const found of meant(path, file)) if (!isTest(found)) reached.add(found);

const named = new Set(Object.values(ahead).flat());
const isCode = (file) =>
  /^(app|packages)\/.*(?<!\.d)\.tsx?$/.test(file) && !file.startsWith('packages/studio-contracts/');
/**
 * What tests alone import lands here, because the walk neither starts at a test nor enters one.
 */
const forgotten = [...files].filter((file) => isCode(file) && !isTest(file) && !reached.has(file) && !named.has(file));
for (const file of forgotten)
  console.log(`${file}: no program reaches it. Delete it, or name it in scripts/ahead.data.mjs with who will call it.`);
const gone = [...named].filter((file) => !files.has(file));
for (const file of gone) console.log(`${file} is gone: take it out of scripts/ahead.data.mjs.`);
process.exit(forgotten.length + gone.length > 0 ? 1 : 0);
