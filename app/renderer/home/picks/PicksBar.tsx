/*
 * The bar below the project cards, which shows one of three rows or nothing. Picks come first:
 * while something listed is picked, it offers the folder, the place to render and the export
 * button. Without picks it follows the batch in `useBatch`, first its progress and then its
 * outcome, until that is dismissed. Starting an export hands over to `exportPicked`, and from
 * there on the rows read the batch through `summary`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { WhyHere } from '@vantora/studio-contracts/exports/cloudFit.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useState, type ReactNode } from 'react';
import { signInFor } from '../../account/signInFor.ts';
import { FolderMenu } from '../../exports/FolderMenu.tsx';
import type { RenderPlace } from '../../exports/useCloudChoice.ts';
import { useCloudCost } from '../../exports/useCloudCost.ts';
import { useExportFolder } from '../../exports/useExportFolder.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence, noteError } from '../../frame/reports.ts';
import { dismissBatch, exportPicked, stopBatch, summary, useBatch, type Batch } from './batchExport.ts';
import { clearPicks, usePicks } from './picks.ts';

/** Below the cards: what can be done with the picked ones, and how their export goes. */
export function PicksBar({ order }: { order: readonly RecentProject[] }) {
  const picked = usePicks((picks) => picks.picked);
  const { batch } = useBatch();
  // Counts picks that are in the list. With /a and /x picked and just /a listed, the count is 1.
  const count = order.filter(({ path }) => picked.includes(path)).length;
  // New films can be picked while a batch runs. The picks then hide its progress, and the export
  // button stays disabled until that batch has ended.
  if (count > 0) return <PickedRow count={count} order={order} isBusy={batch !== null && !summary(batch).hasEnded} />;
  if (!batch) return null;
  return summary(batch).hasEnded ? <Ended batch={batch} /> : <Running batch={batch} />;
}

/**
 * Without a state the data attribute is left out, which is how the row of picks differs from the
 * two rows of a batch.
 */
function Row({ children, state }: { children: ReactNode; state?: 'running' | 'ended' }) {
  return (
    <div
      role="status"
      data-export-picks={state}
      className="absolute bottom-4 left-1/2 z-(--layer-sticky) flex h-12 w-max max-w-full -translate-x-1/2 items-center gap-3 rounded-panel bg-raised px-3.5 text-tool shadow-pop"
    >
      {children}
    </div>
  );
}

interface PickedRowProps {
  count: number;
  order: readonly RecentProject[];
  isBusy: boolean;
}

/**
 * Keeps the chosen place and whether a start is under way. Both are local, so they are forgotten
 * when the row goes.
 */
function PickedRow({ count, isBusy, order }: PickedRowProps) {
  const folder = useExportFolder();
  const [isStarting, setStarting] = useState(false);
  const hasCloud = useOffersCloud();
  const [chosen, setPlace] = useState<RenderPlace>('mac');
  // The choice of the cloud counts only while the cloud is offered; otherwise the place falls back
  // to this computer.
  const place = hasCloud ? chosen : 'mac';
  // Sign-in comes before the folder and is asked for the cloud alone. If either step answers no,
  // nothing is exported and the button is free again.
  async function start() {
    setStarting(true);
    const mayGo = place === 'mac' || (await signInFor('export in the cloud'));
    if (mayGo && (await folder.ready())) {
      // `folder` is what the render at the time of the click held, so the current folder is asked
      // for afresh once it is ready. If that call fails, the older answer does.
      const { current } = await desktop.render.exportFolder().catch(() => ({ current: folder.folders?.current }));
      // The whole list goes along to give the order; which of its films are picked is read from
      // the picks. It is not awaited, so the button is busy for the preparations and not for the
      // whole export.
      void exportPicked(
        order.map(({ path }) => path),
        current?.name,
        place,
      );
    }
    setStarting(false);
  }
  return (
    <Row>
      <b className="figures font-strong whitespace-nowrap">{count} picked</b>
      <span className="@container w-52 min-w-0">
        <FolderMenu folder={folder} />
      </span>
      {hasCloud && (
        <Segmented<RenderPlace>
          label="Render on"
          value={place}
          onChange={setPlace}
          options={[
            { value: 'mac', label: `This ${systemWords.computer}`, icon: <Icon name="laptop" size={15} /> },
            { value: 'cloud', label: 'Cloud', icon: <Icon name="cloud" size={15} /> },
          ]}
        />
      )}
      {place === 'cloud' && <CloudCost />}
      <TextButton onClick={clearPicks}>Clear</TextButton>
      <Button
        kind="go"
        busy={isStarting}
        disabled={isBusy}
        title={isBusy ? 'Wait until the films before are exported' : undefined}
        onClick={() => void start()}
      >
        Export {count === 1 ? 'film' : `${count} films`}
      </Button>
    </Row>
  );
}

/** Nobody pays without having read of it. */
function CloudCost() {
  // A component of its own, so that the cost is looked up only while the cloud is the chosen
  // place. An empty cost hides the element.
  const cost = useCloudCost();
  return (
    <span title={cost} className="min-w-0 truncate text-ink-2 empty:hidden">
      {cost}
    </span>
  );
}

/** Asked where films are picked; without the maker's services the answer is no. */
function useOffersCloud(): boolean {
  // Stays false until the answer comes, and also when the question fails, so the choice of place
  // appears late rather than wrongly.
  const [offers, setOffers] = useState(false);
  useEffect(() => {
    // An answer that comes after the row has gone is dropped.
    let isCurrent = true;
    desktop.renders.offersCloud().then(
      (answer) => isCurrent && setOffers(answer),
      (failure: unknown) => noteError(failure, 'offersCloud'),
    );
    return () => void (isCurrent = false);
  }, []);
  return offers;
}

/**
 * Typed as a full record, so a new reason in `WhyHere` does not compile until it has words here.
 */
const whyHere: Record<WhyHere, string> = {
  missing: 'a file of the film is missing',
  shape: 'the cloud does not render this shape',
  size: 'too big for the cloud',
  fps: 'the cloud does not render this frame rate',
  'left-out': 'the cloud would not get all of its files',
};

/** Films that the cloud did not take. */
function RenderedHere({ jobs }: { jobs: Batch['jobs'] }) {
  // A job carries its reason in `onMac`; jobs without one are left out, and with none left nothing
  // is shown. The number stands in the row, the names and reasons in its tooltip.
  const { projects } = useRecentProjects();
  const here = jobs.flatMap(({ onMac, path }) => (onMac ? { path, why: whyHere[onMac] } : []));
  if (here.length === 0) return null;
  // A project that is no longer among the recent ones is named by its path.
  const nameOf = (path: string) => projects.find((project) => project.path === path)?.name ?? path;
  return (
    <span
      title={here.map(({ path, why }) => `${nameOf(path)}: ${why}`).join('\n')}
      className="figures whitespace-nowrap text-ink-2"
    >
      {here.length} on this {systemWords.computer}
    </span>
  );
}

const clock = new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' });

/**
 * Progress of a batch that has not ended. The time of day appears once the batch has a `doneAt`,
 * which may be null.
 */
function Running({ batch }: { batch: Batch }) {
  const { done, total } = summary(batch);
  const [isStopping, setStopping] = useState(false);
  return (
    <Row state="running">
      <b className="figures font-strong whitespace-nowrap">
        {done} of {total}
      </b>
      {batch.doneAt !== null && (
        <span className="figures whitespace-nowrap text-ink-2">All done at {clock.format(batch.doneAt)}</span>
      )}
      <RenderedHere jobs={batch.jobs} />
      <Button
        kind="line"
        busy={isStopping}
        onClick={() => {
          // Set before the call, so the button shows busy at once, and taken back when the stop
          // settles, whether it worked or failed.
          setStopping(true);
          void stopBatch().finally(() => setStopping(false));
        }}
      >
        Stop
      </Button>
    </Row>
  );
}

/**
 * Outcome of a batch: how many films were made and how many failed, with the reasons in the
 * tooltip. The button that reveals a film needs one that was finished, so a batch in which all
 * failed has just "Done".
 */
function Ended({ batch }: { batch: Batch }) {
  const { done, failed, lastDone, reasons } = summary(batch);
  // The file may not be there to reveal any more; a failure becomes a notice on the home page.
  const show = (path: string) =>
    desktop.render
      .revealExport(path)
      .catch((failure: unknown) => noticeChannel('home').showNotice(failureSentence(failure), 'error'));
  return (
    <Row state="ended">
      <span className="figures truncate" title={reasons.join('\n') || undefined}>
        {batch.folder ? `${done} in ${batch.folder}` : `${done} exported`}
        {failed > 0 && <span className="text-failed">, {failed} failed</span>}
      </span>
      {lastDone && 'revealExport' in desktop.render && (
        <Button kind="line" onClick={() => void show(lastDone)}>
          {systemWords.show}
        </Button>
      )}
      <Button kind="line" onClick={dismissBatch}>
        Done
      </Button>
    </Row>
  );
}
