/*
 * Puts a project's pages in order when it is opened, and records the project's signature so that
 * the next open can skip the work. settle first takes back an unfinished save, then compares
 * signatures, and only on a difference repairs stray attributes, stamps ids and repins. Repairs
 * and stamps go through histories.amend, while repinning and taking back a save go through
 * writes.change under a label. Callers of afterOpen that arrive during a run share it.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { withoutStrayAttributes } from '@vantora/core/source/strayAttributes.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { openStep } from '@vantora/system/reports/openStep.ts';
import { currentApiOperation } from '@vantora/system/reports/withApiOperation.ts';
import { isUtf8 } from 'node:buffer';
import { pagesBeingWritten, takeBackCutShortWrite } from '../files/cutShortWrites.ts';
import { sideFolder } from '../files/projectFiles.ts';
import type { ProjectWrites } from '../files/projectWrites.ts';
import type { SignatureOf } from '../files/signature.ts';
import { createRepin } from '../preview/repin.ts';
import { createIdStamps } from '../preview/stampIds.ts';
import type { ProjectHistories } from './projectHistories.ts';

/** The signature that the project had when nothing was left to put in order. */
const settledFile = `${sideFolder}/settled`;

export interface SettleParts {
  histories: Pick<ProjectHistories, 'amend' | 'historyOrNone'>;
  writes: Pick<ProjectWrites, 'change'>;
  signatureOf: SignatureOf;
  /** While an agent writes, its pages are left as it knows them. */
  isBusy: (project: Folder) => boolean;
  log: (line: string) => void;
}

/**
 * Outside an API operation the numbers go into a throwaway object, so callers need not check for
 * one.
 */
function noteOpening(fields: Record<string, number>): void {
  Object.assign(currentApiOperation()?.fields ?? {}, fields);
}

/** What a project's pages need before they are shown: sound tags, edit ids, and pinned elements on their words. */
export function createSettling({ histories, writes, signatureOf, isBusy, log }: SettleParts) {
  const stampProject = createIdStamps();
  const repinProject = createRepin();
  const underWay = new Map<string, Promise<void>>();

  async function repairStrayAttributes(project: Folder): Promise<void> {
    const before = await unlessMissing(readInside(project, FILM_PAGE));
    noteOpening({ repair_html_bytes: before?.length ?? 0 });
    const html = before?.toString('utf8') ?? '';
    const after = withoutStrayAttributes(html);
    // Bytes that are not valid UTF-8 were replaced while decoding, and writing the text back would
    // lose them for good, so such a page is left alone.
    if (after === html || !isUtf8(before!)) return;
    await histories.amend(project, [FILM_PAGE], async () => {
      // The page is read again inside the amend: if it was saved since the first read, the repair
      // made from the older text would overwrite that save, so it is dropped.
      if ((await readInside(project, FILM_PAGE)).equals(before!)) await writeInside(project, FILM_PAGE, after);
    });
  }

  /** Whether it wrote; nothing when it could not run. */
  async function stamp(project: Folder): Promise<boolean | undefined> {
    if (isBusy(project)) return undefined;
    const stamped = await stampProject(project, (paths, write) => histories.amend(project, paths, write));
    if (stamped) noteOpening({ stamp_html_files: stamped.pages, stamp_html_bytes: stamped.bytes });
    return stamped && stamped.written.length > 0;
  }

  /** What an undo has brought back is what the person wants to see. */
  async function wasBroughtBack(project: Folder, path: ProjectPath, html: string): Promise<boolean> {
    const steps = (await histories.historyOrNone(project))?.list() ?? [];
    const last = steps.findLast(({ files }) => files.some((file) => file.path === path));
    const isBack = last?.undoes !== undefined || last?.restoredTo !== undefined;
    // The newest step on this path must be an undo or a return, and the html must still hash to
    // something that step left. An edit made since then has another hash, and the answer is false.
    return isBack && last.files.some(({ after }) => after === contentHash(html));
  }

  async function repin(project: Folder): Promise<boolean | undefined> {
    if (isBusy(project)) return undefined;
    try {
      const { files, removed } = await repinProject(project, {
        keep: (path, html) => wasBroughtBack(project, path, html),
        record: (paths, write) =>
          writes.change(project, { label: 'Followed the words' }, paths, async () => ({ result: await write() })),
      });
      if (removed.length) log(`[pins] ${project}: every word was cut under ${removed.join(', ')}; removed`);
      return files.length > 0;
    } catch (failure) {
      // A failed repin does not keep the project from opening. The undefined answer makes settle
      // leave out its record, so the next open tries again.
      log(`[pins] ${project}: ${(failure as Error).message}`);
      return undefined;
    }
  }

  async function takeBackHalfSave(project: Folder): Promise<void> {
    const pages = await pagesBeingWritten(project);
    const work = async () => ({ result: await takeBackCutShortWrite(project) });
    if (pages.length) await writes.change(project, { label: 'Took back an unfinished save' }, pages, work);
  }

  async function settle(project: Folder): Promise<void> {
    // Must come before the signature is taken, because it can change pages and the signature would
    // then describe content that is gone.
    await takeBackHalfSave(project);
    const sign = () => signatureOf(project).catch(() => undefined);
    // A signature that fails becomes undefined and a record that cannot be read becomes null. The
    // two are not equal, so a project where both fail does not pass for settled.
    const [before, settled] = await Promise.all([sign(), readInside(project, settledFile).then(String, () => null)]);
    if (before === settled) return;
    if (!isBusy(project)) await openStep('repair_html_ms', () => repairStrayAttributes(project));
    // The array is filled in order, so repin starts only after stamp has finished and reads the
    // pages with their new ids.
    const wrote = [await openStep('stamp_ms', () => stamp(project)), await openStep('repin_ms', () => repin(project))];
    // One undefined means that a part could not run, so nothing is recorded, even if the other
    // part did its work.
    if (wrote.includes(undefined)) return;
    const signature = wrote.includes(true) ? await sign() : before;
    // Nobody waits for the disk: without the record the project is only looked at once more.
    if (signature) void writeInside(project, settledFile, signature).catch(() => undefined);
  }

  return {
    stamp,
    repin,
    /** One at a time for each project. Who shows a recorded run does not wait for it. */
    async afterOpen(project: Folder, { whileReplaying = false } = {}): Promise<void> {
      const key = pathKey(project);
      const earlier = underWay.get(key);
      const done = earlier ?? settle(project).finally(() => underWay.delete(key));
      // No await may come between the look-up and this line, or two runs could start for one
      // project. The delete in `finally` runs later than this, even when settle ends at once.
      underWay.set(key, done);
      // Nobody awaits the run here, so its failure is logged; without the catch it would be an
      // unhandled rejection. A caller that waits gets the failure thrown.
      if (whileReplaying) done.catch((failure: Error) => log(`[settle] ${project}: ${failure.message}`));
      else await openStep(earlier ? 'settle_wait_ms' : 'settle_ms', () => done);
    },
  };
}
