/*
 * Keeps the board page and its stills in step with the graphics drawn in the film. Each graphic
 * gets a moment at which it stands still, and that moment names its picture, so a graphic that
 * moves asks for a new one. Pictures are taken and checked first; only then are files written, all
 * inside one call of change. On a board that exists already, a failed taking still updates the
 * page, without the pictures in question, and is thrown at the end.
 */
import type { EpisodeSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Folder, ProjectPath, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { freeNames } from '@vantora/studio-server/files/freeNames.ts';
import { readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type Placed, registerOf, windowOf } from '../cutWords.ts';
import type { ChangeFiles } from '../graphicsParts.ts';
import { boardPage, boardPath, isGraphicsBoard, stillsFolder } from './boardPage.ts';

interface BoardState extends Size {
  /** What is drawn in the film, which is on the disk by now. */
  drawn: readonly Placed[];
  /** Graphics that look otherwise than before. */
  changed: ReadonlySet<string>;
  register: string | null | undefined;
  duration: EpisodeSeconds;
  fromOf: (placed: Placed) => string | undefined;
}

type TakeStills = (project: Folder, times: readonly Seconds[], size: Size) => Promise<Uint8Array[]>;

/**
 * Only names of the form that stillName gives are ever cleared away; other files in the folder
 * stay.
 */
const ownStill = /^graphics-[\d.]+s\.jpg$/;
/**
 * Two decimals match the rounding in restOf, so 12.5 is always graphics-12.50s.jpg.
 */
const stillName = (at: Seconds) => `graphics-${at.toFixed(2)}s.jpg`;

/** The plan in pictures, with new ones of what has changed; all are taken in one go. */
export async function refreshBoard(
  project: Folder,
  state: BoardState,
  { change, takeStills }: { change: ChangeFiles; takeStills: TakeStills },
): Promise<void> {
  const { changed, drawn, duration, fromOf, register } = state;
  if (!drawn.length) return;
  const inOrder = drawn.toSorted((one, other) => one.start - other.start);
  const before = (await unlessMissing(readInside(project, boardPath)))?.toString('utf8');
  // With no page, or one that is not a board, all stills are taken, whatever lies in the folder.
  const isFresh = before === undefined || !isGraphicsBoard(before);
  const folder = join(project, stillsFolder);
  const cards = inOrder.map((placed) => ({ placed, at: restOf(placed, { duration, register }) }));
  const missing = cards.filter(
    ({ at, placed }) => isFresh || changed.has(placed.graphic.id) || !existsSync(join(folder, stillName(at))),
  );
  // Graphics that rest at the same moment share one picture and one file.
  const times = [...new Set(missing.map(({ at }) => at))];
  let failure: unknown;
  // A first board without pictures is given up before anything is written. Later, the failure is
  // kept and the work goes on with none.
  const pictures = await takeStills(project, times, state).catch((cause: unknown) => {
    if (isFresh) throw cause;
    failure = cause;
    return [];
  });
  // Pictures are matched to times by their place, so takeStills has to answer in the order it was
  // asked.
  const taken = new Map(times.flatMap((at, place) => (pictures[place] ? [[stillName(at), pictures[place]]] : [])));
  // Fewer pictures than times, without an error, also stops everything before the first write.
  const lost = missing.find(({ at }) => !failure && !taken.has(stillName(at)));
  if (lost) throw new Error(`no still was taken at ${lost.at} s for ${lost.placed.graphic.id}`);

  // A still that could not be taken anew shows what is no more: without it, it is taken with the next change.
  const lostNames = failure ? missing.map(({ at }) => stillName(at)) : [];
  // Names whose picture failed are left out, and the next line then counts their old files as
  // stale. The file being gone is what makes the next refresh take it again.
  const shown = new Set(cards.map(({ at }) => stillName(at)).filter((name) => !lostNames.includes(name)));
  const stale = (await unlessMissing(readdir(folder), [])).filter((name) => ownStill.test(name) && !shown.has(name));
  const page = boardPage(
    cards.map(({ at, placed }) => {
      const name = stillName(at);
      const still = shown.has(name) && (taken.has(name) || existsSync(join(folder, name))) ? name : undefined;
      return { placed, still, from: fromOf(placed) };
    }),
    state,
  );
  // The work returns each path it wrote or removed, among them stills and a saved plan that are
  // not named up front.
  await change([boardPath], async () => {
    const paths: ProjectPath[] = [];
    const write = async (path: ProjectPath, content: string | Uint8Array) => {
      await writeInside(project, path, content);
      paths.push(path);
    };
    // The film's own plan is somebody's work: it makes room, and stays.
    if (before !== undefined && isFresh)
      for (const path of freeNames('boards/storyboard-before.html'))
        if (!existsSync(join(project, path))) {
          await write(path, before);
          break;
        }
    for (const [name, picture] of taken) await write(`${stillsFolder}/${name}`, picture);
    // The page comes after its new pictures and before the removal of old ones, so it does not
    // link to a file that is still to come.
    await write(boardPath, page);
    for (const name of stale) {
      await removeInside(project, `${stillsFolder}/${name}`);
      paths.push(`${stillsFolder}/${name}`);
    }
    return paths;
  });
  if (failure) throw failure;
}

/** When a graphic has come in and stands still. */
function restOf(placed: Placed, pace: { duration: EpisodeSeconds; register: string | null | undefined }): Seconds {
  const { end, start } = windowOf(placed, pace);
  const { enter, exit } = registerOf(pace.register);
  // Waits 2.2 times the entrance, but stays 0.05 s clear of the exit and never goes before the
  // start. With an entrance of 0.5 and an exit of 0.4, a graphic from 10 to 15 rests at 11.1, one
  // from 10 to 11 at 10.55, and one from 10 to 10.3 at 10.
  return Math.round(Math.max(start, Math.min(start + 2.2 * enter, end - exit - 0.05)) * 100) / 100;
}
