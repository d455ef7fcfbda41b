import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, statfs } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { isAlive } from '@vantora/system/process/isAlive.ts';
import { readLines } from '@vantora/system/process/readLines.ts';
import { startChild } from '@vantora/system/process/startChild.ts';

import { type Client, connect } from './client.ts';
import { type FoundBrowser, findBrowser } from './findBrowser.ts';

/** Its process is known a little later. */
export type StartingBrowser = Pick<Browser, 'program' | 'profile'> & { pid: () => number | undefined };

export interface BrowserOptions {
  /** Found when none is given; for hidden pages the windowless one. */
  browser?: FoundBrowser;
  /** Kept after the end. Without it the browser gets a private folder that goes with it. */
  profile?: string;
  /** Where the private folder lies; the system's place for temporary files when left out. */
  profilesIn?: string;
  /** With windows on the screen; else nobody sees its pages. */
  windows?: boolean;
  flags?: readonly string[];
  /** Features of the browser that are off by themselves. A flag for them would put out those that are set here. */
  features?: readonly string[];
  env?: NodeJS.ProcessEnv;
  /** Ends the browser. */
  signal?: AbortSignal;
  /** Called once its program runs; until it answers there is time for other work. */
  begun?: (browser: StartingBrowser) => void;
  log?: (line: string) => void;
}

export interface Browser {
  readonly client: Client;
  readonly program: string;
  readonly profile: string;
  readonly windowless: boolean;
  /** Whether its pages show on the screen. */
  readonly visible: boolean;
  /** As in "Chrome/156.0.7300.0". */
  readonly product: string;
  /** Settles when it has ended, whatever the reason. */
  readonly ended: Promise<void>;
  /** Asks no page. Settles when all its processes and a private profile are gone. */
  close(): Promise<void>;
}

const commonFlags = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-sync',
  '--disable-quic',
  '--disable-breakpad',
  // Pages behind others, or seen by nobody, run at full speed.
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  // Without it there is no WebGL on a machine without a graphics card.
  '--enable-unsafe-swiftshader',
];
const hiddenFlags = [
  '--hide-scrollbars',
  '--mute-audio',
  '--disable-extensions',
  // The windowless browser would else round letters, and words that just fit in a window would break.
  '--font-render-hinting=none',
];

/**
 * No page loads before the network is there, and a process of its own for it takes a quarter of the start. Elsewhere that
 * process is sealed off from the computer, and stays.
 */
const commonFeatures = process.platform === 'linux' ? ['NetworkServiceInProcess2'] : [];

/** A browser that has lost its app needs up to two seconds to let go of its profile. */
const profileWaitMs = 5000;
const answerWithinMs = 20_000;

export async function startBrowser(options: BrowserOptions = {}): Promise<Browser> {
  const found = options.browser ?? (await findBrowser({ hidden: !options.windows }));
  const deadline = Date.now() + profileWaitMs;
  for (;;) {
    const browser = await tryStart(found, options);
    if (typeof browser !== 'string') return browser;
    // A second browser on one profile hands its command line to the first and ends, with code 0 and without a word.
    if (browser || !options.profile || Date.now() > deadline)
      throw new Error(`The browser did not start: ${browser || 'its profile is in use'}`);
    await wait(200, undefined, { signal: options.signal });
  }
}

/** Answers why it failed; empty when the browser gave no reason. */
async function tryStart(found: FoundBrowser, options: BrowserOptions): Promise<Browser | string> {
  const {
    profile = await makePrivateProfile(options.profilesIn),
    windows = false,
    flags = [],
    features = [],
    env,
    signal,
    begun,
    log,
  } = options;
  const removeProfile = async () => {
    if (!options.profile) await rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  };
  await mkdir(profile, { recursive: true, mode: 0o700 });
  const args = [
    ...commonFlags,
    ...(windows ? [] : hiddenFlags),
    ...(windows || found.windowless ? [] : ['--headless=new']),
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(await smallSharedMemory()),
    ...(hasGraphicsCard() ? [] : ['--disable-gpu']),
    `--user-data-dir=${profile}`,
    `--enable-features=${[...commonFeatures, ...features].join()}`,
    ...flags,
  ];
  const child = startChild(found.program, args, { env, signal, pipes: 2 });
  begun?.({ program: found.program, profile, pid: child.pid });
  const lastWords: string[] = [];
  const hear = (line: string) => {
    log?.(line);
    if (/ERROR|FATAL|error/.test(line)) lastWords.push(line);
    if (lastWords.length > 5) lastWords.shift();
  };
  child.stdin.end();
  readLines(child.stdout, hear);
  if (child.stderr) readLines(child.stderr, hear);

  const client = connect(child.pipes[0]!, child.pipes[1]!);
  const ended = child.ended.then(removeProfile);
  const late = setTimeout(() => void child.end(0), answerWithinMs);
  try {
    const { product } = await client.send('Browser.getVersion');
    return {
      client,
      program: found.program,
      profile,
      windowless: found.windowless,
      visible: windows,
      product,
      ended,
      async close() {
        await Promise.race([client.send('Browser.close').then(() => ended), wait(2000)]).catch(() => {});
        await child.end(500);
        await ended;
      },
    };
  } catch {
    await child.end(0);
    await ended;
    const { code, failure } = await child.ended;
    signal?.throwIfAborted();
    return failure?.message ?? (code === 0 ? '' : (lastWords.at(-1) ?? `it ended with code ${code}`));
  } finally {
    clearTimeout(late);
  }
}

const privatePrefix = 'vantora-browser-';
const swept = new Map<string, Promise<void>>();

function makePrivateProfile(folder = tmpdir()) {
  if (!swept.has(folder))
    swept.set(
      folder,
      removeOrphans(folder).catch(() => {}),
    );
  return mkdtemp(join(folder, `${privatePrefix}${process.pid}-`));
}

/** An app that was killed could not remove its browsers' folders. */
async function removeOrphans(folder: string) {
  for (const name of await readdir(folder)) {
    const owner = name.startsWith(privatePrefix) ? Number.parseInt(name.slice(privatePrefix.length), 10) : Number.NaN;
    if (owner && !isAlive(owner)) await rm(join(folder, name), { recursive: true, force: true });
  }
}

/** Where there is none, the browser would try for a fifth of a second to use one before it paints its first window. */
const hasGraphicsCard = () =>
  process.platform !== 'linux' || ['/dev/dri', '/dev/nvidiactl', '/dev/dxg'].some((device) => existsSync(device));

/** Containers often give 64 MB, which a few large frames fill; the page then crashes. */
async function smallSharedMemory() {
  const { bavail, bsize } = await statfs('/dev/shm').catch(() => ({ bavail: 0, bsize: 0 }));
  return process.platform === 'linux' && bavail * bsize < 2 ** 30 ? ['--disable-dev-shm-usage'] : [];
}
