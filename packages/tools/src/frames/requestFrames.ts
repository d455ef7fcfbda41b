/*
 * Takes pictures of what a request pointed at, and of each planned change, into the request's own
 * folder in the project. follow starts this once for a finished job, showChange completes one
 * change on demand, and take shoots one side again; all three go through the one slot of inTurn.
 * withFilm chooses and opens the film, takeFrame shoots the pointed-at area and stores its rect
 * for the other side, and takePairs and completeChange add the results to the job's log.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Bounds, Folder, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';
import { pointBeforeTurn } from '../check/beforeTurn.ts';
import { clearlyIn } from '../preview/clearlyIn.ts';
import type { FilmAccess } from '../filmAccess.ts';
import { cropAround } from '../preview/crop.ts';
import { type Film, takeChanges, takeStrip } from './changePictures.ts';
import { type ChangePlan, changePlans, markedMoments, requestShot, unionOf } from './framePlans.ts';

interface FrameParts {
  table: Pick<JobTable, 'all' | 'find' | 'keep' | 'publish'>;
  films: Pick<FilmAccess, 'addressOf' | 'filmPages' | 'histories' | 'past' | 'pictures'>;
  signal: AbortSignal;
}

type Side = 'before' | 'after';

/**
 * A stored rect with fractions or without any area fails here, and savedRectOf then treats it as
 * absent.
 */
const savedRect = z.object({ x: z.int(), y: z.int(), width: z.int().min(1), height: z.int().min(1) });
const folderOf = ({ number }: Pick<AgentJob, 'number'>) => `.vantora/requests/${number}`;
const whole = ({ width, height }: Size): Bounds => ({ left: 0, top: 0, width, height });

/**
 * Pictures of what a request was about, before its run and after it. The history knows the film of both times, so they
 * are taken when the run is over and nobody waits for them.
 */
export function createRequestFrames({ table, films, signal }: FrameParts) {
  // Jobs whose pictures follow has started. A job stays in here even when its pictures fail, so
  // follow tries once for each record; the set holds records weakly and keeps none of them alive.
  const taken = new WeakSet<JobRecord>();
  /** Where the person has asked to see a request's change. */
  const editMoments = new WeakMap<JobRecord, Seconds>();
  const inTurn = createSlots(1);

  /** The film before or after a run; as it is now, where that is the same or the run is not over. */
  async function withFilm<Result>(
    job: JobRecord,
    side: Side,
    work: (film: Film) => Promise<Result>,
    queue: 'background' | 'person' = 'background',
  ) {
    const { projectPath: project, historyEntryId } = job;
    const steps = (await films.histories.historyFor(project)).list();
    // No point means the film as it is now: a run that has not begun has no ranAt, and one without
    // a history entry has no later state to go to.
    const point = side === 'before' ? job.ranAt && pointBeforeTurn(steps, job) : historyEntryId;
    const open = async ({ id, dir }: { id: string; dir: Folder }) => {
      const size = await films.pictures.sizeOf({ dir }, FILM_PAGE);
      if (!size) return undefined;
      const page = await films.filmPages.open({ address: films.addressOf(id), size, queue, signal });
      // The page is closed whether the work succeeds or throws. Without a size no page is opened
      // and the answer is undefined, which take turns into false.
      return work({ page, size }).finally(() => page.close());
    };
    // With steps a, b and c, the after side of a job that ended at c opens the project itself,
    // while one that ended at b goes through past.show.
    const isNow = !point || (side === 'after' && point === steps.at(-1)?.id);
    return isNow ? open({ id: projectIdOf(project), dir: project }) : films.past.show(project, point, open);
  }

  async function saveRect(job: JobRecord, { left: x, top: y, width, height }: Bounds) {
    await writeJsonInside(job.projectPath, `${folderOf(job)}/rect.json`, { x, y, width, height });
  }

  // A file that is missing, unreadable or malformed answers undefined, so that takeFrame measures
  // the area anew.
  async function savedRectOf(job: JobRecord): Promise<Bounds | undefined> {
    const read = async () =>
      savedRect.parse(JSON.parse(String(await readInside(job.projectPath, `${folderOf(job)}/rect.json`))));
    return read().then(
      ({ x: left, y: top, ...size }) => ({ left, top, ...size }),
      () => undefined,
    );
  }

  /** A reviewer's own picture shows best what they meant. */
  async function keepReviewFrame(job: JobRecord, size: Size): Promise<boolean> {
    // A picture that cannot be read is noted and counts as none; the before frame is then shot
    // from the film.
    const picture = job.reviewFrame && (await readInside(job.projectPath, job.reviewFrame).catch(unseen));
    if (!picture) return false;
    await writeInside(job.projectPath, `${folderOf(job)}/before.jpg`, picture);
    // This picture is kept uncropped, so the whole frame is stored as the rect and the after frame
    // shows all of the film too.
    await saveRect(job, whole(size));
    return true;
  }

  async function takeFrame(job: JobRecord, side: Side, { page, size }: Film): Promise<boolean> {
    if (side === 'before' && (await keepReviewFrame(job, size))) return true;
    const { at = job.playhead ?? 0, selectors = [] } = requestShot(job) ?? {};
    // A moment set through noteEditMoment wins over the request's own, which itself falls back to
    // the playhead and then to 0.
    const moment = clearlyIn(editMoments.get(job) ?? at, page.seconds);
    const ownRect = async () => {
      // Where no element has a box at this moment, the whole frame is taken.
      const box = unionOf(await page.boxesAt(moment, selectors));
      return box ? cropAround(box, size) : whole(size);
    };
    // The picture after the change shows the same area as the one before, though what was picked may have moved away.
    const clip = (side === 'after' && (await savedRectOf(job))) || (await ownRect());
    const save = async (name: string, time: Seconds) =>
      writeInside(
        job.projectPath,
        `${folderOf(job)}/${name}.jpg`,
        await page.pictureAt(clearlyIn(time, page.seconds), { clip }),
      );
    // The after side reads this rect back, so the before side has to be taken first for both to
    // show the same area, as takePairs does.
    if (side === 'before') await saveRect(job, clip);
    await save(side, moment);
    // The second moment pointed at becomes moment-2.jpg, in the same crop. One that fails is noted
    // and the rest still follow.
    if (side === 'after')
      for (const [place, time] of markedMoments(job).entries()) await save(`moment-${place + 1}`, time).catch(unseen);
    return true;
  }

  async function takePairs(job: JobRecord, plans: readonly ChangePlan[], isPointed = false): Promise<void> {
    if (!isPointed && !plans.length) return;
    // The request's own frame is taken on the page that is open for the changes anyway.
    // takeChanges calls these looks even with an empty list of plans, so a request that points at
    // something but has no planned change still gets its two frames.
    const look = (side: Side) => async (take: (film: Film) => Promise<void>) => {
      await withFilm(job, side, async (film) => {
        if (isPointed) await takeFrame(job, side, film);
        await take(film);
      });
    };
    note(job, await takeChanges(plans, { ...placeOf(job), was: look('before'), after: look('after') }));
  }

  /** A strip is a dozen frames, and few are ever looked at: it is taken when somebody asks. */
  async function completeChange(job: JobRecord, plan: ChangePlan): Promise<boolean> {
    const pictured = (kind: 'still' | 'strip') =>
      job.log.find((entry) => entry.kind === kind && entry.key === plan.key);
    if (!pictured('still')) await takePairs(job, [plan]);
    // Looked up again because takePairs adds its entry to this same log. If there is still none,
    // the change could not be pictured in both films, and there is no rect to take a strip in.
    const still = pictured('still');
    if (still?.kind !== 'still') return false;
    if (pictured('strip')) return true;
    const strip = await withFilm(job, 'after', (film) => takeStrip(plan, still.rect, film, placeOf(job)), 'person');
    if (strip) note(job, [strip]);
    return true;
  }

  const placeOf = (job: JobRecord) => ({ project: job.projectPath, folder: folderOf(job), signal });

  function note(job: JobRecord, entries: readonly LogEntry[]) {
    if (!entries.length) return;
    // The log is extended in place first, so that keep and publish get the job with its new
    // entries.
    job.log.push(...entries);
    table.keep(job);
    table.publish(job);
  }

  function requestOf(project: Folder, number: unknown): JobRecord {
    const job = table.all().findLast((one) => one.projectPath === project && one.number === number);
    // A job that has no number would match an undefined number above; the integer check refuses
    // that, and with it any number that could not name a request folder.
    if (!job || !Number.isSafeInteger(number)) throw new Refusal('This request is not in the project any more.');
    return job;
  }

  function unseen(failure: unknown): undefined {
    if (!signal.aborted) noteError(failure, 'requestFrames');
    return undefined;
  }

  return {
    /** Hears of every change of a job. */
    follow({ id, status, historyEntryId, shipped, number }: AgentJob) {
      const job = table.find(id);
      if (
        !job?.own.agent.isDone ||
        status !== 'done' ||
        !historyEntryId ||
        shipped ||
        number === undefined ||
        taken.has(job)
      )
        return;
      // What it has changed is not known yet.
      if (job.lineCounts === undefined) return;
      // Marked only once lineCounts is known, so a call that came too early leaves the job open
      // for a later one. It is marked before the work is queued, so a call during the work does
      // not start it twice.
      taken.add(job);
      const isPointed = Boolean(requestShot(job) ?? job.reviewFrame);
      void inTurn(() => takePairs(job, changePlans(job), isPointed)).catch(unseen);
    },
    async showChange(jobId: string, key: string): Promise<boolean> {
      const job = table.find(jobId);
      // The plans are built anew from the log, so a key that is not among the four at most that
      // changePlans keeps answers false.
      const plan = job && changePlans(job).find((one) => one.key === key);
      if (!plan || !job.historyEntryId || job.shipped || !Number.isSafeInteger(job.number)) return false;
      // The history forgets old steps, and with them the film of that time.
      const steps = (await films.histories.historyFor(job.projectPath)).list();
      return steps.some(({ id }) => id === job.historyEntryId) && inTurn(() => completeChange(job, plan));
    },
    async take(project: Folder, number: number, side: unknown): Promise<boolean> {
      if (side !== 'before' && side !== 'after') throw new Refusal('A request frame is "before" or "after".');
      const job = requestOf(project, number);
      return (await inTurn(() => withFilm(job, side, (film) => takeFrame(job, side, film)))) ?? false;
    },
    noteEditMoment(project: Folder, number: number, start: Seconds, end: Seconds): void {
      // From 2 s to 5 s gives 3.5 s. A negative start, an end before the start, or NaN changes
      // nothing, and the request is not even looked up.
      if (start >= 0 && end >= start) editMoments.set(requestOf(project, number), (start + end) / 2);
    },
  };
}
