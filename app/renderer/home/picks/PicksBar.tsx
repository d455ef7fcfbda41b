import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState, type ReactNode } from 'react';
import { FolderMenu } from '../../exports/FolderMenu.tsx';
import { useExportFolder } from '../../exports/useExportFolder.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { systemWords } from '../../frame/platform.ts';
import { failureSentence } from '../../frame/reports.ts';
import { dismissBatch, exportPicked, stopBatch, summary, useBatch, type Batch } from './batchExport.ts';
import { clearPicks, usePicks } from './picks.ts';

/** Below the cards: what can be done with the picked ones, and how their export goes. */
export function PicksBar({ order }: { order: readonly RecentProject[] }) {
  const picked = usePicks((picks) => picks.picked);
  const { batch } = useBatch();
  const count = order.filter(({ path }) => picked.includes(path)).length;
  if (count > 0) return <PickedRow count={count} order={order} isBusy={batch !== null && !summary(batch).hasEnded} />;
  if (!batch) return null;
  return summary(batch).hasEnded ? <Ended batch={batch} /> : <Running batch={batch} />;
}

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

function PickedRow({ count, isBusy, order }: PickedRowProps) {
  const folder = useExportFolder();
  const [isStarting, setStarting] = useState(false);
  async function start() {
    setStarting(true);
    if (await folder.ready()) {
      const { current } = await desktop.render.exportFolder().catch(() => ({ current: folder.folders?.current }));
      void exportPicked(
        order.map(({ path }) => path),
        current?.name,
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

const clock = new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' });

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
      <Button
        kind="line"
        busy={isStopping}
        onClick={() => {
          setStopping(true);
          void stopBatch().finally(() => setStopping(false));
        }}
      >
        Stop
      </Button>
    </Row>
  );
}

function Ended({ batch }: { batch: Batch }) {
  const { done, failed, lastDone, reasons } = summary(batch);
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
