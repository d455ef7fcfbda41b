/*
 * Measures the takes of a job and then chooses among them. `readTakes` stores head track, leak
 * result and scene difference on each new take, and `pickAll` uses what is stored to pick one for
 * each piece or to ask for more. Both change the job they are given, but only `readTakes` saves
 * it; after `pickAll` that is left to the caller.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { takesOf } from './answers.ts';
import { mostOffset, readTrack } from './headTrack.ts';
import type { ReperformJob, ReperformPiece } from './job.ts';
import type { SourceStretch } from './joinTakes.ts';
import { leakTest, notChecked } from './leakTest.ts';
import type { Performers } from './performers.ts';
import { pickTake } from './pickTakes.ts';
import { secondsOf } from './planFrames.ts';
import { readSignature, sceneDifference } from './signature.ts';

interface Looking {
  performers: Performers;
  signal: AbortSignal;
}

/** What a take of the piece is held against. */
const filmedOf = ({ start, use }: ReperformPiece, source: SourceStretch) => ({
  start: source.start + secondsOf(start),
  seconds: secondsOf(use),
});

/** Measures each take that is new. */
export async function readTakes(
  project: Folder,
  job: ReperformJob,
  source: SourceStretch,
  { performers, save, signal }: Looking & { save: () => Promise<void> },
): Promise<void> {
  const { faces, lookAlong, lookAt } = performers;
  const { references } = job.ask;
  for (const piece of job.pieces)
    for (const take of piece.takes) {
      // A take already read is skipped, so a run that was broken off goes on where it stopped.
      if (!take.file || take.read) continue;
      const known = await faces.facesOf(job.id, { project, references, source, shots: job.shots, signal });
      const file = await insideProject(project, take.file.path);
      const filmed = filmedOf(piece, source);
      // `driftOf` also tries the take up to `mostOffset` frames late, so the track must reach that
      // much further: 64 frames for a `use` of 60.
      const seconds = secondsOf(piece.use + mostOffset);
      const track = await readTrack(lookAlong, file, { start: 0, seconds }, signal);
      const { why, wider } = await leakTest(lookAt, file, known, signal, filmed.seconds);
      // A fault of this computer: the take is good for the next try.
      if (why !== null && !wider) throw new Refusal(notChecked(`A take of piece ${piece.name}`, why));
      // If either signature can't be read, the difference counts as 0 and the take is not held
      // back by it.
      const scene = await Promise.all([
        readSignature(source.file, filmed, signal),
        readSignature(file, { seconds: filmed.seconds }, signal),
      ]).then(
        ([shot, made]) => sceneDifference(shot, made),
        () => 0,
      );
      // The handler above turns a cancelled read into 0 as well; without this check that 0 would
      // be saved as a measurement.
      signal.throwIfAborted();
      take.read = { track, leakWhy: why, scene };
      // Saved after each take, so a later failure doesn't cost the measurements made before it.
      await save();
    }
}

/** Chooses a take for each piece, and says for which ones more are wanted. */
export async function pickAll(
  job: ReperformJob,
  source: SourceStretch,
  { performers, signal }: Looking,
): Promise<{ unusable: ReperformPiece[]; wantsMore: boolean }> {
  const unusable: ReperformPiece[] = [];
  let wantsMore = false;
  for (const piece of job.pieces) {
    if (piece.pick) continue;
    // The source's track is read once for a piece and kept on it, for the next round of takes.
    piece.filmed ??= await readTrack(performers.lookAlong, source.file, filmedOf(piece, source), signal);
    const picked = pickTake(piece, piece.filmed, job.ask.takes);
    if (picked === 'none') unusable.push(piece);
    else if (picked === 'more') {
      wantsMore = true;
      // One more than `takesOf` counts now: 3 becomes 4.
      piece.want = takesOf(piece) + 1;
    } else piece.pick = picked.pick;
  }
  return { unusable, wantsMore };
}
