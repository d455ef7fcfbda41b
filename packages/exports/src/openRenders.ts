import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { lstat, open, realpath } from 'node:fs/promises';
import { basename, dirname, extname, join, relative, sep } from 'node:path';

/** Scripts, and programs of macOS, Linux and Windows, by their first bytes. */
const programs = /^(?:2321|feedface|feedfacf|cefaedfe|cffaedfe|cafebabe|cafebabf|bebafeca|7f454c46|4d5a)/;

/** The system opens a file by its content as well as by its name: what is no video is not handed over. */
export async function refuseProgram(file: string): Promise<void> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(4), 0, 4, 0);
    if (!programs.test(buffer.subarray(0, bytesRead).toString('hex'))) return;
  } finally {
    await handle.close();
  }
  throw new Refusal("This render isn't a video, so it can't be opened.");
}

/** The real file of a render in the project's own `renders` folder, safe to open. */
export async function renderFilePath(project: Folder, path: ProjectPath): Promise<string> {
  const root = await realpath(project);
  const renders = await realpath(join(project, 'renders')).catch(() => '');
  if (renders !== join(root, 'renders'))
    throw new Refusal("This render isn't in the project's own renders folder, so it can't be opened.");
  const isLink = new Refusal("This render is a link, so it can't be opened.");
  // A link is told as that, wherever it leads.
  const named = join(await insideProject(project, dirname(path)), basename(path));
  if ((await lstat(named)).isSymbolicLink()) throw isLink;
  const real = await realpath(await insideProject(project, path));
  const isVideo = ['.mp4', '.webm', '.mov'].includes(extname(real).toLowerCase());
  if (!isVideo || relative(root, real).split(sep)[0] !== 'renders') throw isLink;
  return real;
}
