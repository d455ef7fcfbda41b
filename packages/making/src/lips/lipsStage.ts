import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject, mkdirInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { clipRecipeOf, factsOfMade, keepJoinedRecipe } from '../clipRecipe.ts';
import type { ImportParts } from '../clips/importJoined.ts';
import { jobFolder, type LipsShot, type ReperformJob } from '../reperform/job.ts';
import type { SourceStretch } from '../reperform/joinTakes.ts';
import { planRate, secondsOf } from '../reperform/planFrames.ts';
import { areBetter, betterGain, lipMetrics } from './keepLips.ts';
import { layShots } from './layShots.ts';

export interface LipPassShot {
  /** The shot as it was made, and as it was filmed. */
  source: string;
  driving: string;
  out: string;
  metrics: string;
  /** How strongly the mouth follows. */
  gain: number;
  signal: AbortSignal;
  timeoutMs: number;
}

/** Moves the mouth of a shot after the one that was filmed, on this computer. `say` hears what it is getting ready. */
export type LipPass = (shot: LipPassShot, say: (stage: string) => void) => Promise<unknown>;

export interface MatchParts extends ImportParts {
  /** Nothing where this computer has none. */
  lipPass: LipPass | undefined;
  isWanted: () => boolean;
  /**
   * Has to store the job with its `lips`, since the state of the shots is what a later call goes
   * on from.
   */
  save: () => Promise<void>;
  /** Shown while it works. */
  tell: (message: string) => void;
}

const watchMs = 250;
const usualGain = 1;
const usualPace = 1;
const largerPace = 3;
/**
 * What a pass may take: 48 frames get 120,000 + 1,500 × 48 = 192,000 ms, and at the larger pace of
 * 3 they get 336,000 ms.
 */
const baseMs = 120_000;
const msPerFrame = 1500;
/** Nobody sees the lips of a shorter one. */
const shortest = planRate;

/** Once a clip is joined, its lips follow the filmed mouth where that is better. Answers what there is to say of it. */
export async function matchLips(
  project: Folder,
  job: ReperformJob,
  source: SourceStretch,
  { importFile, isWanted, lipPass, save, signal, tell }: MatchParts,
): Promise<string> {
  if (!lipPass || !job.done) return '';
  // Made once and then reused. The shots are copied, so the states set here don't reach
  // `job.shots`.
  job.lips ??= { shots: job.shots.map((shot) => ({ ...shot, state: 'todo' })) };
  const { lips } = job;
  // Zero counts as finished too, so this must not become a check for truth.
  if (lips.kept !== undefined) return noteOf(lips);
  const stop = new AbortController();
  const watching = setInterval(() => !isWanted() && stop.abort(), watchMs);
  // Either one ends the running work, but they are told apart below: `signal` throws on to the
  // caller, `stop` becomes an answer.
  const until = AbortSignal.any([signal, stop.signal]);
  try {
    const cut = await insideProject(project, job.done.file.path);
    // The larger copy has a folder of its own, because its files have the same names as those of
    // the first round.
    const folder = await mkdirInside(project, `${jobFolder(job.id)}/lips${lips.replay ? '-2k' : ''}`);
    for (const [at, shot] of lips.shots.entries())
      while (shot.state === 'todo' || shot.state === 'retry') {
        // The timer looks only every 250 ms; asking here as well keeps a new pass from starting
        // after the wish has ended.
        if (!isWanted()) stop.abort();
        until.throwIfAborted();
        await passShot(job, shot, { at, cut, folder, lipPass, signal: until, source, tell });
        await save();
      }
    // Shots without `out` are left as they are in the cut.
    const laid = lips.shots.flatMap(({ end, out, start }) =>
      out === undefined ? [] : [{ file: join(folder, out), start, end }],
    );
    if (laid.length) {
      const output = await layShots(cut, laid, { output: join(folder, 'cut.mp4'), signal: until });
      const name = `${job.name ?? `Zentrik re-performance ${job.id.slice(0, 6)}`} lips.mp4`;
      // A failed import leaves `kept` unset. The next call finds no shot to do, and only lays and
      // imports again.
      const path = await importFile(output, name).catch((failure: unknown) => {
        until.throwIfAborted();
        noteError(failure, 'lips');
      });
      if (path === undefined) return " The lip-synced cut couldn't be saved; call again to retry.";
      lips.file = await factsOfMade(project, path, job.done.seconds);
      const recipe = await clipRecipeOf(project, job.done.file.path);
      if (recipe?.kind === 'reperform') await keepJoinedRecipe(project, lips.file, recipe);
    }
    // Set last: once it is there, later calls return before doing any work.
    lips.kept = laid.length;
    await save();
    return noteOf(lips);
  } catch (failure) {
    // Comes first, so that a caller who cancels gets the cancellation and not a sentence about
    // progress.
    signal.throwIfAborted();
    const done = lips.shots.filter(({ state }) => state === 'done' || state === 'skipped').length;
    const so = ` The lips of ${done} of ${lips.shots.length} shot(s) are matched so far; call again to go on.`;
    if (stop.signal.aborted) return so;
    // The clip is there all the same.
    if (!isRefusal(failure)) noteError(failure, 'lipPass');
    return `${so} ${failure instanceof Error ? failure.message : ''}`.trimEnd();
  } finally {
    clearInterval(watching);
  }
}

/** Before its larger copy: the shots that were better are made again as they were, from larger pictures. */
export const lipsAgain = ({ shots }: NonNullable<ReperformJob['lips']>): NonNullable<ReperformJob['lips']> => ({
  ...{ replay: true, pace: largerPace },
  shots: shots.map(({ end, gain, out, start }) => ({
    ...{ start, end, state: out === undefined ? 'skipped' : 'todo' },
    ...(gain !== undefined && { gain }),
  })),
});

const noteOf = ({ kept }: NonNullable<ReperformJob['lips']>) =>
  kept ? ` The lips of ${kept} shot(s) were matched to the source's mouth.` : '';

interface ShotParts {
  at: number;
  cut: string;
  folder: Folder;
  lipPass: LipPass;
  signal: AbortSignal;
  source: SourceStretch;
  tell: (message: string) => void;
}

/** One pass over a shot, after which it is done or wants another one. */
async function passShot(
  { lips, pieces }: ReperformJob,
  shot: LipsShot,
  { at, cut, folder, lipPass, signal, source, tell }: ShotParts,
): Promise<void> {
  const { pace = usualPace, replay = false } = lips!;
  const { end, gain = usualGain, start, state } = shot;
  const frames = end - start;
  // A shot that no piece belongs to is silent as well, since `every` holds for an empty list.
  const isSilent = pieces.every(({ line, shot: of }) => of !== at || line === '');
  // Shots of less than a second are left out. A replay doesn't ask again: `lipsAgain` has already
  // marked what to skip.
  if (state === 'todo' && !replay && (frames < shortest || isSilent)) {
    shot.state = 'skipped';
    return;
  }
  // For shot 2: `s2.mp4`, `d2.mp4`, `o2.mp4` and `m2.json`; its second try writes `o2b.mp4` and
  // `m2b.json`.
  const nameOf = (kind: string, ending: string, pass = '') => `${kind}${at}${pass}.${ending}`;
  const [made, filmed] = [join(folder, nameOf('s', 'mp4')), join(folder, nameOf('d', 'mp4'))];
  // A second try reads the two cuts that the first one left in the folder.
  if (state === 'todo') {
    await cutShot(cut, secondsOf(start), frames, made, signal);
    // The filmed stretch may begin later in its file, so its start is added; both cuts ask for the
    // same number of frames.
    await cutShot(source.file, source.start + secondsOf(start), frames, filmed, signal);
  }
  // The second try gets its own name, because the first one's picture stays in use if the second
  // is no better.
  const pass = state === 'retry' ? 'b' : '';
  const [out, metrics] = [nameOf('o', 'mp4', pass), nameOf('m', 'json', pass)];
  // If the pass fails or answers in another shape, this throws before the shot is changed, and its
  // state stays as it was.
  const measured = lipMetrics.parse(
    await lipPass(
      {
        ...{ source: made, driving: filmed, out: join(folder, out), metrics: join(folder, metrics), gain, signal },
        timeoutMs: baseMs + msPerFrame * frames * pace,
      },
      (stage) => tell(`The lip pass is getting ready: ${stage}…`),
    ),
  );
  if (replay || areBetter(measured, frames)) shot.out = out;
  // The first try counts, and is what its larger copy repeats.
  else if (state === 'retry') delete shot.gain;
  // Asked only after a first try outside a replay, so a shot gets at most two passes and the loop
  // above ends.
  const again = state === 'todo' && !replay ? betterGain(measured, gain) : undefined;
  shot.state = again === undefined ? 'done' : 'retry';
  if (again !== undefined) shot.gain = again;
}

async function cutShot(file: string, start: number, frames: number, output: string, signal: AbortSignal) {
  // One frame rate for both files makes a frame count mean the same length in each, whatever rate
  // they came in.
  const picture = ['-an', '-vf', `fps=${planRate}`, '-frames:v', String(frames)];
  const coding = ['-c:v', 'libx264', '-crf', '14', '-pix_fmt', 'yuv420p', output];
  await runFfmpeg([...fileInput(file, '-ss', start.toFixed(4)), ...picture, ...coding], { signal });
}
