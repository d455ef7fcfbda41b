/*
 * Holds what one render printed and writes it out in two forms. `addTo` collects both streams line
 * by line and masks secrets as they come in. From the same log, `saveRenderLog` makes one readable
 * text with paths scrubbed, while `keepDiagnostics` stores the streams without that scrubbing and
 * clears away older folders.
 */
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { withoutPaths } from './withoutPaths.ts';

/** The tool's last words are the ones that count. */
const longest = 400_000;
const foldersKept = 5;

export interface RenderLog {
  video: string;
  info: Record<string, unknown>;
  startedAt: Epoch;
  endedAt?: Epoch;
  outcome?: string;
  error?: string;
  code?: string;
  /** The cloud's own name for it. */
  renderId?: string;
  project: Folder;
  /** Never written down. */
  secrets: string[];
  stdout: string;
  stderr: string;
}

export function addTo(log: RenderLog, stream: 'stdout' | 'stderr', line: string): void {
  // Masked before it is stored, so a secret has to be in the list before the line that holds it
  // arrives; text stored earlier is not searched again.
  const told = log.secrets.reduce((text, secret) => text.replaceAll(secret, '{secret}'), line);
  // Cuts from the front by characters, so the oldest line left may begin in its middle.
  log[stream] = `${log[stream]}${told}\n`.slice(-longest);
}

export function scrubbed({ project }: RenderLog, text: string): string {
  return withoutPaths(text, { project, home: homedir() });
}

function renderLogText(log: RenderLog, version: string): string {
  const { info, startedAt, endedAt, outcome, code, error, renderId, stdout, stderr } = log;
  const head = [
    `Vantora ${version}`,
    `${process.platform} ${process.arch}`,
    `Started ${new Date(startedAt).toISOString()}`,
    `Ended ${endedAt ? new Date(endedAt).toISOString() : 'not ended'} (${outcome ?? 'running'})`,
    ...Object.entries(info).map(([key, value]) => `${key}: ${JSON.stringify(value)}`),
    ...(renderId ? [`Render id: ${renderId}`] : []),
    ...(code ? [`Code: ${code}`] : []),
    `Error: ${error ?? 'none'}`,
  ];
  const blocks = [
    head.join('\n'),
    `Output\n${stdout.trimEnd() || '(none)'}`,
    `Errors\n${stderr.trimEnd() || '(none)'}`,
  ];
  // Scrubs the joined text, so that paths in the error and the info values are covered as well as
  // those in the output.
  return `${scrubbed(log, blocks.join('\n\n'))}\n`;
}

/** Answers the path of the text file. */
export async function saveRenderLog(log: RenderLog, folder: Folder, version: string): Promise<string> {
  // The name carries local time, while the text inside gives UTC. Two renders of one video begun
  // in the same minute get the same path.
  const [date, time] = localMinute(new Date(log.startedAt));
  const path = join(folder, `${folderNameFrom(log.video) || 'Film'} render log ${date} ${time}.txt`);
  await writeWhole(path, renderLogText(log, version));
  return path;
}

/** Keeps the whole output of the newest failures, for this user alone. */
export async function keepDiagnostics(root: Folder, jobId: string, { stdout, stderr }: RenderLog): Promise<void> {
  const folder = join(root, jobId);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // `wx` refuses an existing file, so a job's output can be kept only once.
  await writeFile(join(folder, 'stdout.log'), stdout, { mode: 0o600, flag: 'wx' });
  await writeFile(join(folder, 'stderr.log'), stderr, { mode: 0o600, flag: 'wx' });
  // Listed after writing, so the new folder takes part in the count. With seven entries in `root`,
  // the two changed longest ago are removed.
  const names = await readdir(root);
  const times = await Promise.all(names.map(async (name) => ({ name, at: (await stat(join(root, name))).mtimeMs })));
  for (const { name } of times.toSorted((one, other) => other.at - one.at).slice(foldersKept))
    await rm(join(root, name), { recursive: true, force: true });
}

/**
 * `getMonth` counts from 0, hence the 1 added. Five past nine in the morning gives "0905".
 */
function localMinute(at: Date): [string, string] {
  const two = (value: number) => String(value).padStart(2, '0');
  return [
    `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`,
    two(at.getHours()) + two(at.getMinutes()),
  ];
}
