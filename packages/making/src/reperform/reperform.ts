/*
 * Carries a saved job through rounds until its pieces are joined. `takeRound` has missing takes
 * made, `judgeRound` then picks among them and either joins them or leaves pieces wanting more.
 * Either one ends the call by answering with news; undefined means go on. They work on one shared
 * `job`, changed in place and saved along the way, so that a later call can continue from it.
 */
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import type { ImportParts } from '../clips/importJoined.ts';
import { matchLips } from '../lips/lipsStage.ts';
import { doneWords, failsAlways, missingTakes, progressWords, takesOf } from './answers.ts';
import { findFiles } from './findFiles.ts';
import { noJob, readJob, type ReperformJob, type ReperformPiece, saveJob } from './job.ts';
import { joinPicked } from './joinPicked.ts';
import type { SourceStretch } from './joinTakes.ts';
import { pickAll, readTakes } from './judgeTakes.ts';
import { makeTakes, type TakeParts } from './makeTakes.ts';
import { notedPieces } from './noteWords.ts';
import type { Performers } from './performers.ts';

interface ReperformParts extends ImportParts, Pick<TakeParts, 'order'> {
  isWanted: () => boolean;
  /** Shown while it works. */
  tell: (message: string) => void;
  performers: Performers;
}

interface Run extends ReperformParts {
  project: Folder;
  job: ReperformJob;
  source: SourceStretch;
  save: () => Promise<void>;
  /** Whether another take may be paid for; `isRefused` once the person has said no. */
  canPay: () => Promise<boolean>;
  isRefused: () => boolean;
  /**
   * One list for the whole run: copies of the run share it, so reasons from earlier rounds stay in
   * the message.
   */
  refusals: string[];
}

type News = Partial<CreationRow>;
const failed = (message: string, need: CreationRow['need'] = null): News => ({ state: 'failed', message, need });

/** Goes on with a re-performance from wherever it has got to. Each take is paid for once, whatever happens in between. */
export async function reperform(project: Folder, id: string, parts: ReperformParts): Promise<News> {
  const job = await readJob(project, id);
  if (!job) return failed(noJob(id));
  await findFiles(project, job);
  const file = await insideProject(project, job.ask.reference_video);
  const run = { ...openRun(project, job, parts), source: { file, start: job.start, seconds: job.seconds } };
  // A job that is already joined skips the rounds and goes straight to the lips.
  while (!job.done) {
    const news = (await takeRound(run)) ?? (await judgeRound(run));
    if (news) return news;
  }
  const lipPass = await parts.performers.lipPass?.();
  const note = await matchLips(project, job, run.source, { ...run, lipPass });
  return { state: 'done', files: [job.lips?.file ?? job.done.file], message: doneWords(job) + note };
}

function openRun(project: Folder, job: ReperformJob, parts: ReperformParts): Omit<Run, 'source'> {
  const { isWanted, performers, signal } = parts;
  let saved: Promise<unknown> = Promise.resolve();
  let allowed: Promise<boolean> | undefined;
  let isRefused = false;
  return {
    ...{ ...parts, project, job, refusals: [] },
    // One after another: each writes what is known by then.
    async save() {
      // An earlier save that failed must not block the next one; whoever asked for it still gets
      // its error.
      saved = saved.catch(() => undefined).then(() => saveJob(project, job));
      await saved;
    },
    async canPay() {
      if (!isWanted()) return false;
      // The promise is kept, so the person is asked at most once in a run, even if several takes
      // want to be paid for at the same time.
      isRefused = !(await (allowed ??= performers.mayReplace(project, job)));
      // Asked again, since the creation may have been cancelled while the person was deciding.
      return !isRefused && isWanted() && !signal.aborted;
    },
    // A function, because a plain value would be copied as false when the run is spread into
    // another object.
    isRefused: () => isRefused,
  };
}

const notAllowed =
  'The person did not confirm that they may put somebody else in the place of whoever was filmed, so nothing was paid for. Ask them before you call again.';

const countTakes = ({ pieces }: ReperformJob) => pieces.reduce((sum, { takes }) => sum + takes.length, 0);

/** Makes takes until each piece has as many as it wants. Answers why that is not so. */
async function takeRound(run: Run): Promise<News | undefined> {
  const { canPay, isRefused, job, performers, project, refusals, source } = run;
  for (;;) {
    // Read anew in each round, so notes made in the meantime count for the next takes.
    job.pieces = await notedPieces(project, job);
    const before = countTakes(job);
    const { isLate, need, refusals: more } = await makeTakes(project, job, source, { ...performers, ...run });
    refusals.push(...more);
    if (isLate) return { state: 'waiting', message: progressWords(job, { isLate, refusals }) };
    if (job.pieces.every((piece) => missingTakes(piece) === 0)) break;
    // Goes round again only if the last round added something, be it a failed take. Otherwise a
    // service that accepts nothing would keep this loop going for ever.
    if (countTakes(job) > before && (await canPay())) continue;
    return isRefused() ? failed(notAllowed) : failed(progressWords(job, { refusals }), need);
  }
  // Such a piece misses nothing by `missingTakes`, as it has been given up, so it gets past the
  // loop and has to be caught here.
  const hopeless = job.pieces.find((piece) => failsAlways(piece) && !takesOf(piece));
  if (!hopeless) return undefined;
  const attempts = await forgetFailures(run, hopeless);
  return failed(`Zentrik failed every take of piece ${hopeless.name} ${attempts} times, so nothing was joined.`);
}

/** Whoever asks again gets another try. Answers how many there were. */
async function forgetFailures({ save }: Pick<Run, 'save'>, piece: ReperformPiece): Promise<number> {
  // Takes that were made stay, as they are paid for.
  const made = piece.takes.filter(({ failed: isFailed }) => !isFailed);
  const failures = piece.takes.length - made.length;
  piece.takes = made;
  await save();
  return failures;
}

/** Chooses among the takes and joins them, or says which pieces want more. Answers why neither can be done. */
async function judgeRound({ performers, ...run }: Run): Promise<News | undefined> {
  const { job, project, save, signal, source } = run;
  const { takes: most } = job.ask;
  await readTakes(project, job, source, { performers, save, signal });
  const { unusable, wantsMore } = await pickAll(job, source, { performers, signal });
  // Each piece is widened once. With 3 takes asked for and 3 there, it wants 5; with 1 and 1, the
  // limit of twice the number makes it 2.
  const wider = unusable.filter((piece) => !piece.retried && !failsAlways(piece) && takesOf(piece) < 2 * most);
  for (const piece of wider) {
    piece.retried = true;
    piece.want = Math.min(takesOf(piece) + 2, 2 * most);
  }
  // Saved before the next round, so that a stop in between does not grant the wider try a second
  // time.
  await save();
  if (wantsMore || wider.length) return undefined;
  const [lost] = unusable;
  if (lost && failsAlways(lost))
    return failed(
      `Zentrik failed ${await forgetFailures({ save }, lost)} takes of piece ${lost.name}, and the others still show the original performer, so nothing was joined.`,
    );
  if (lost)
    return failed(
      `Every take of piece ${lost.name} still shows the original performer after a wider blur, so nothing was joined.`,
    );
  job.done = await joinPicked(project, job, source, run);
  // Once saved, a later call no longer joins but returns this file.
  await save();
  return undefined;
}
