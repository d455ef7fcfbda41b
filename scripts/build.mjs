// Bundles the Node programs and the pages. Each state of the sources has folders of its own below `.build`, so a copy of
// the app that is running never loses its files to a newer build.
import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';

const root = join(import.meta.dirname, '..');
const builds = join(root, '.build');
const daysKept = 7;

/** Programs with binaries or data beside their code stay in `node_modules`. */
const outside = [
  /^sharp$/,
  /^trash$/,
  /^jsonc-parser$/,
  /^ps-list$/,
  /^@(ffmpeg|ffprobe)-installer\//,
  /^onnxruntime-node$/,
  /^sherpa-onnx-node$/,
  /^@napi-rs\/keyring$/,
  /^rolldown/,
  /^gsap/,
  /^pdfjs-dist/,
  /^tsx/,
];

/** The finder of faces asks for all of its library, and needs the core and one way to compute. */
const alias = {
  '@tensorflow/tfjs/dist/index.js': '@tensorflow/tfjs-core',
  '@tensorflow/tfjs-backend-webgl/dist/index.js': '@tensorflow/tfjs-core',
  // The server of tools could check answers with these, and asks for none.
  ajv: 'node:util',
  'ajv-formats': 'node:util',
};

/** What the programs put into pages, as paths below `packages`. */
const pageScripts = [
  'core/src/runtime/entry.ts',
  'core/src/runtime/workerEntry.ts',
  'core/src/runtime/lottiePlayer.ts',
  'cli/src/page/capture.ts',
  'cli/src/page/worker.ts',
  'cli/src/page/player.ts',
  'cli/src/page/readSite.ts',
];

const leftOut = new Set(['node_modules', '.build', '.git']);

function* filesBelow(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (leftOut.has(entry.name)) continue;
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* filesBelow(path);
    else yield path;
  }
}

function stateOf(folders) {
  const hash = createHash('sha256');
  const files = [
    join(root, 'package-lock.json'),
    import.meta.filename,
    ...folders.flatMap((folder) => [...filesBelow(join(root, folder))]),
  ];
  for (const file of files) {
    if (/\.test\.tsx?$/.test(file)) continue;
    const { mtimeMs, size } = statSync(file);
    hash.update(`${file}\0${mtimeMs}\0${size}\n`);
  }
  return hash.digest('hex').slice(0, 16);
}

async function buildOnce(kind, folders, make) {
  const name = `${kind}-${stateOf(folders)}`;
  const made = join(builds, name);
  if (existsSync(made)) {
    utimesSync(made, new Date(), new Date());
    return made;
  }
  const unfinished = join(builds, `unfinished-${randomUUID()}`);
  mkdirSync(unfinished, { recursive: true });
  try {
    await make(unfinished);
    renameSync(unfinished, made);
  } catch (failure) {
    rmSync(unfinished, { recursive: true, force: true });
    if (!existsSync(made)) throw failure; // another start made the same build meanwhile
  }
  const oldest = Date.now() - daysKept * 86_400_000;
  for (const other of readdirSync(builds)) {
    const path = join(builds, other);
    if (path !== made && statSync(path).mtimeMs < oldest) rmSync(path, { recursive: true, force: true });
  }
  return made;
}

/** What the `vantora` command is made of. Whatever else is broken, it still works. */
const commandRooms = ['browser', 'cli', 'core', 'ffmpeg', 'parsers', 'studio-contracts', 'studio-server', 'system'];
const commandEntries = { vantora: 'packages/cli/src/main.ts', pageScript: 'packages/core/src/build/pageScript.ts' };

/** Programs with every worker (`*.worker.ts`) and helper process (`*.process.ts`) of these folders, side by side. */
async function bundlePrograms(folder, entries, workerFolders) {
  const { build } = await import('rolldown');
  const workers = workerFolders
    .flatMap((name) => [...filesBelow(join(root, name))])
    .filter((file) => /\.(worker|process)\.ts$/.test(file));
  await build({
    input: Object.fromEntries([
      ...Object.entries(entries).map(([name, file]) => [name, join(root, file)]),
      ...workers.map((file) => [basename(file, '.ts'), file]),
    ]),
    platform: 'node',
    external: outside,
    resolve: { alias },
    logLevel: 'warn',
    output: {
      dir: folder,
      format: 'esm',
      entryFileNames: '[name].mjs',
      chunkFileNames: 'shared-[hash].mjs',
      sourcemap: true,
      // Node reads the maps at every start, and needs the places alone.
      sourcemapExcludeSources: true,
      minify: { compress: false, mangle: false, codegen: { removeWhitespace: true } },
      // One letter of another alphabet makes Node keep a whole file in twice the memory.
      charset: 'ascii',
    },
  });
  const { builtScriptName, bundlePageScript } = await import(pathToFileURL(join(folder, 'pageScript.mjs')).href);
  for (const entry of pageScripts) writeFileSync(join(folder, builtScriptName(entry)), await bundlePageScript(entry));
}

/** The app's main process, and beside it the command that its exports and agents call. */
export function buildPrograms() {
  return buildOnce('programs', ['packages', 'app/main', 'app/shared'], (folder) =>
    bundlePrograms(folder, { main: 'app/main/main.ts', ...commandEntries }, ['packages', 'app/main']),
  );
}

/** The command alone, for a shell. */
export function buildCommand() {
  const folders = commandRooms.map((room) => `packages/${room}`);
  return buildOnce('command', folders, (folder) => bundlePrograms(folder, commandEntries, folders));
}

export function buildPages() {
  return buildOnce(
    'pages',
    [
      'packages/studio-contracts',
      'packages/parsers',
      'packages/core',
      'packages/sdk',
      'packages/kit',
      'app/renderer',
      'app/shared',
    ],
    async (folder) => {
      process.env.VANTORA_PAGES_OUT = folder;
      const { build } = await import('vite');
      // Tests start builds too, and pages are always built as people get them.
      const asked = process.env.NODE_ENV;
      process.env.NODE_ENV = 'production';
      await build({ configFile: join(root, 'app/renderer/vite.config.ts'), logLevel: 'warn' });
      if (asked === undefined) delete process.env.NODE_ENV;
      else process.env.NODE_ENV = asked;
    },
  );
}
