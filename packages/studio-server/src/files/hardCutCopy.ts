import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { blendsOf, hardCutsPath } from '@vantora/core/facts/blends.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';

export interface ExportCopy {
  /** What to render in the film's place; missing where it could not be written. */
  composition?: ProjectPath;
  /** For the export's notes. */
  note: string;
  done: () => Promise<void>;
}

const written = (fps: number) => String(Math.round(fps * 100) / 100);

/** Blends fit their cuts to the frame, so at another frame rate a film is better without. Nothing where it needs no copy. */
export async function hardCutCopy({
  dir,
  composition = FILM_PAGE,
  fps,
}: {
  dir: Folder;
  composition?: ProjectPath | undefined;
  fps: FrameRate;
}): Promise<ExportCopy | undefined> {
  const html = await readInside(dir, composition).catch(() => undefined);
  const blends = html && blendsOf(html.toString('utf8'));
  const wanted = written(fps.num / fps.den);
  if (!blends || written(blends.fps) === wanted) return undefined;
  const madeFor = `Blends are made for ${written(blends.fps)} fps`;
  const copy = hardCutsPath(composition);
  try {
    await writeInside(dir, copy, blends.withoutBlends);
  } catch (failure) {
    const why = `the copy without them could not be written (${(failure as Error).message})`;
    return { note: `${madeFor}, and ${why}, so this ${wanted} fps export keeps them.`, done: async () => {} };
  }
  const note = `${madeFor}, so this ${wanted} fps export uses hard cuts.`;
  return { composition: copy, note, done: () => removeInside(dir, copy) };
}
