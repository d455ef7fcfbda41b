import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { type Fields, fieldsOf, parseObject, textOf } from '@vantora/agents/parsers/parser.ts';
import { mkdir, mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** How a run of `vantora` has ended; `code` is null when it was ended from outside. */
export interface CommandEnd {
  stdout: string;
  stderr: string;
  code: number | null;
}

export type Captured = { folder: Folder; capture: Fields; next: string } | { failed: string };

const keptMs = 24 * 60 * 60_000;
const progressPrefix = '[capture] ';

export async function sweepCaptures(root: Folder): Promise<void> {
  for (const name of await readdir(root).catch(() => [])) {
    const facts = name.startsWith('capture-') ? await stat(join(root, name)).catch(() => undefined) : undefined;
    if (facts && Date.now() - facts.mtimeMs > keptMs) await rm(join(root, name), { recursive: true, force: true });
  }
}

/** Takes a web page with its pictures and fonts into a folder that lasts a day. */
export async function captureSite(
  address: string,
  root: Folder,
  run: (args: string[]) => Promise<CommandEnd>,
): Promise<Captured> {
  // Anything else could be an option, or a file that the agent may not read by itself.
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address))
    throw new Refusal(`Only an http or https address can be captured, not ${JSON.stringify(address)}.`);
  await mkdir(root, { recursive: true, mode: 0o700 });
  await sweepCaptures(root);
  const folder = await mkdtemp(join(root, 'capture-'));
  // Where the command finds one, it looks no further up for keys.
  const noKeys = join(folder, '.env');
  let isKept = false;
  try {
    await writeFile(noKeys, '');
    const end = await run(['capture', address, '-o', folder, '--json', '--skip-vision']);
    const report = parseObject(end.stdout);
    if (!report || (end.code !== 0 && report.ok !== true)) return { failed: failureWords(end, report) };
    isKept = true;
    const next = `Copy this folder into the project before you use it (cp -R "${folder}/." captures/site): the app removes it after a day, when it next starts or captures.`;
    return { folder, capture: { ...report, projectDir: folder }, next };
  } finally {
    await rm(isKept ? noKeys : folder, { recursive: true, force: true });
  }
}

function failureWords({ code, stderr, stdout }: CommandEnd, report: Fields | undefined): string {
  const end = code === null ? 'was ended' : `exited with code ${code}`;
  if (report) {
    const said = textOf(report.error) || textOf(fieldsOf(report.error)?.message);
    return `${said}\nvantora capture printed its report as not ok and ${end}.`.trim();
  }
  const lines = `${stdout}\n${stderr}`.split('\n').filter((line) => line.trim());
  const isProgress = (line: string) => line.startsWith(progressPrefix);
  const { phase, status } = parseObject(lines.findLast(isProgress)?.slice(progressPrefix.length) ?? '') ?? {};
  const after = textOf(phase) && `, after its ${textOf(phase)} phase ${textOf(status)}`;
  const tail = lines.filter((line) => !isProgress(line)).slice(-8);
  return [...tail, `vantora capture ${end} before it printed a report${after}.`].join('\n');
}
