import type { GraphicSource } from '@vantora/studio-contracts/podcast/graphics.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { type CutOutStretch, cutOutFit, isCutOut, stretchAt, stretchKey } from '../cutOutFit.ts';
import { type Placed, windowOf } from '../cutWords.ts';
import { nameOf } from '../draw/drawGraphic.ts';
import type { GraphicsParts } from '../graphicsParts.ts';
import { createCutFrames } from '../look/cutFrames.ts';
import type { FilmFacts } from '../draw/drawCut.ts';
import type { Cut } from '../readCut.ts';

export const mostCutOuts = 6;
/** A slow computer takes minutes for some seconds; what it has found by then is used the next time. */
const longestMs = 40 * 60_000;
const mattesFolder: ProjectPath = 'assets/cut-outs';

const said = {
  cancelled: 'Cutting this out was cancelled.',
  tooLong: 'Cutting this out took too long, so it was stopped.',
};

export interface CutOutMade {
  source: GraphicSource;
  failed?: string;
  /** The finished video, to be put into the project; then it is let go of. */
  file?: { from: string; to: ProjectPath; release: () => void };
}

interface CutOutWork {
  cut: Cut;
  film: FilmFacts;
  register: string | undefined;
  signal: AbortSignal;
}

/** The person alone, out of the stretch of the recording that the words stand behind. */
export async function cutOutPerson(
  project: Folder,
  placed: Placed,
  { cut, film, register, signal }: CutOutWork,
  { faces, removeBackground }: Pick<GraphicsParts, 'faces' | 'removeBackground'>,
): Promise<CutOutMade> {
  const { graphic } = placed;
  const failedAs = (failed: string, sent = false): CutOutMade => ({
    source: { matte: sent ? { sent: true } : {} },
    failed,
  });
  if (!/^[\w-]{1,60}$/.test(graphic.id)) return failedAs('its id cannot name a file');
  const window = windowOf(placed, { duration: cut.duration, register });
  const frames = createCutFrames(project, cut, { film, lookAt: faces.lookAt });
  const fit = await cutOutFit(project, window, cut, { frames, lookAlong: faces.lookAlong });
  if ('why' in fit) return failedAs(fit.why);
  if (isCutOut(project, graphic.source, fit)) return { source: graphic.source };
  try {
    signal.throwIfAborted();
    const patience = AbortSignal.any([signal, timeLimit(longestMs)]);
    const { covers, file, release } = await removeBackground(project, fit.input, spanOf(fit), patience);
    const to = `${mattesFolder}/${graphic.id}.webm`;
    // It begins with a whole frame, and is the whole recording where somebody has that cut out just now.
    const at = Math.max(0, Math.round((fit.at - covers.start) * 1000) / 1000);
    return { source: { matte: { file: to, of: stretchKey(fit), at } }, file: { from: file, to, release } };
  } catch (failure) {
    if (signal.aborted) return failedAs(said.cancelled);
    if ((failure as Error).name === 'TimeoutError') return failedAs(said.tooLong, true);
    if (isRefusal(failure)) return failedAs(failure.message);
    noteError(failure, 'podcast-graphics-cutout');
    return failedAs(`couldn't cut out ${nameOf(graphic)}. Try again.`, true);
  }
}

const spanOf = ({ at, seconds }: CutOutStretch) => ({ start: at, end: at + seconds });

/** How much video is still to be cut out before the list can be built. */
export function cutOutsNeeded(
  project: Folder,
  placed: readonly Placed[],
  { cut, register }: { cut: Cut; register: string | null | undefined },
): { seconds: number; ids: string[] } {
  const open = placed
    .filter(({ graphic }) => graphic.kind === 'behind')
    .slice(0, mostCutOuts)
    .map((one) => ({ ...one, window: windowOf(one, { duration: cut.duration, register }) }))
    .filter(({ graphic, window }) => !isCutOut(project, graphic.source, stretchAt(window, cut)));
  return {
    seconds: open.reduce((sum, { window }) => sum + window.end - window.start, 0),
    ids: open.map(({ graphic }) => graphic.id),
  };
}
