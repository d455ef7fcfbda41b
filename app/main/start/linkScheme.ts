import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdir, readFile, realpath, rename, rm, symlink } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

const { bundleId, linkSchemes, name } = CHANNEL;

/** A program's path as the `Exec` line of a desktop entry wants it: quoted as an argument, then escaped as a text. */
function quoteExec(path: string): string {
  const argument = path.replaceAll(/[\\"`$]/g, String.raw`\$&`).replaceAll('%', '%%');
  return `"${argument.replaceAll('\\', '\\\\')}"`;
}

export function desktopEntry(program: string): string {
  if (/[\r\n]/.test(program)) throw new Error(`A desktop entry cannot name ${JSON.stringify(program)}.`);
  return [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Exec=${quoteExec(program)} %U`,
    `MimeType=${linkSchemes.map((scheme) => `x-scheme-handler/${scheme};`).join('')}`,
    'Categories=AudioVideo;',
    '',
  ].join('\n');
}

/** An AppImage is installed by nobody: it tells the desktop itself that the app's links are its own. */
export async function claimLinks(appImage: string, env: NodeJS.ProcessEnv): Promise<void> {
  const dataHome = env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const folder = join(dataHome, 'applications');
  await mkdir(folder, { recursive: true });
  // The entry stays right when the person moves the file and opens it from there.
  const link = join(dataHome, `${bundleId}.AppImage`);
  const file = await realpath(appImage);
  await rm(`${link}.new`, { force: true });
  await symlink(file, `${link}.new`);
  await rename(`${link}.new`, link);

  const entry = `${bundleId}.desktop`;
  const text = desktopEntry(link);
  if ((await readFile(join(folder, entry), 'utf8').catch(() => '')) !== text) {
    await writeWhole(join(folder, entry), text);
    // Not every desktop has this cache.
    await runFile('update-desktop-database', [folder], { timeoutMs: 10_000 }).catch(() => undefined);
  }
  for (const scheme of linkSchemes) {
    const type = `x-scheme-handler/${scheme}`;
    const { stdout } = await runFile('xdg-mime', ['query', 'default', type], { timeoutMs: 10_000 });
    if (stdout.trim() !== entry) await runFile('xdg-mime', ['default', entry, type], { timeoutMs: 10_000 });
  }
}
