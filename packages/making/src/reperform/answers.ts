import type { ReperformJob, ReperformPiece } from './job.ts';

const isOpen = ({ failed, file }: { failed?: true; file?: unknown }) => !failed && !file;
const minutesSince = (since: number) => Math.max(0, Math.round((Date.now() - since) / 60_000));

/** One that the service could not make is no take. */
export const takesOf = ({ takes }: ReperformPiece): number => takes.filter(({ failed }) => !failed).length;

/** Of one piece, before no more are ordered for it. */
const mostFailures = 3;
export const failsAlways = (piece: ReperformPiece): boolean => piece.takes.length - takesOf(piece) >= mostFailures;

/** How many takes a piece still is to get. */
export const missingTakes = (piece: ReperformPiece): number =>
  failsAlways(piece) ? 0 : Math.max(0, piece.want - takesOf(piece));

/** Where a re-performance has got to, and how it goes on. `isLate`: nobody waits for the service any longer. */
export function progressWords(
  { id, pieces }: ReperformJob,
  { isLate = false, refusals = [] }: { refusals?: readonly string[]; isLate?: boolean } = {},
): string {
  const takes = pieces.flatMap((piece) => piece.takes);
  const open = takes.filter(isOpen);
  const ready = takes.filter(({ file }) => file).length;
  const wanted = pieces.reduce((sum, piece) => sum + missingTakes(piece), ready + open.length);
  const refused = refusals.length ? ` Zentrik refused ${refusals.length} request(s): ${refusals[0]}` : '';
  const lead = `Re-performance ${id}: ${ready} of ${wanted} takes ready`;
  if (isLate && open.length) {
    const minutes = Math.max(...open.map(({ since }) => minutesSince(since)));
    return `${lead}, ${open.length} still processing at Zentrik for ${minutes} minutes, all paid for.${refused} Desktop stopped waiting and keeps them: video.generate with reperform_job "${id}" collects them if Zentrik finishes them. Tell the person; nothing paid for is made again.`;
  }
  return `${lead}, ${open.length} still rendering, all paid for.${refused} Call video.generate again with reperform_job "${id}" to go on; nothing paid for is made again.`;
}

export function doneWords({ ask, pieces, shots }: ReperformJob): string {
  const takes = pieces.reduce((sum, piece) => sum + takesOf(piece), 0);
  const few =
    ask.references.length < 3
      ? ' With fewer than three photos of the person the likeness is weaker; three or four front-on photos hold it best.'
      : '';
  return `Re-performed in ${pieces.length} pieces over ${shots.length} shot(s), the source's cuts kept; ${takes} takes were made and the one tracking the source closest kept for each piece.${few}`;
}
