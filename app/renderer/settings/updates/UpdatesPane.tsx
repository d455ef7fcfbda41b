/*
 * Draws the updates page of the settings: the running build as a title, a status line or a card,
 * the notes of one build, the automatic setting and the build picker. The update status comes from
 * the shared store, while the builds and the changelog are read over the desktop bridge once the
 * pane has mounted. The picker is handed the reader of the builds as well, so that the title and
 * the pinned build can follow a pick.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ChangelogEntry, UpdateBuilds, UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../../frame/reports.ts';
import { ChangelogDialog } from '../../updates/news/ChangelogDialog.tsx';
import { filmOf, ReleaseFilm } from '../../updates/news/ReleaseFilm.tsx';
import { NoteList, releaseDay } from '../../updates/news/ReleaseNotes.tsx';
import { cardOf, UpdateCard } from '../../updates/UpdateCard.tsx';
import { checkForUpdates, installUpdate, markSeen, useUpdates } from '../../updates/updateStore.ts';
import { hasGlyph, isUnavailable, offerName, statusLine } from '../../updates/updateWords.ts';
import { AutomaticRow } from './AutomaticRow.tsx';
import { BuildPicker } from './BuildPicker.tsx';
import { VersionTitle } from './VersionTitle.tsx';

/**
 * Serves as the rejection handler of the reads below, so a failed one is reported and the state
 * keeps the value it had.
 */
const noted = (failure: unknown) => noteError(failure, 'update');
/**
 * The card wants an onDone, but nothing has to close here: it goes by itself once the status no
 * longer calls for it.
 */
const none = () => {};

/** The running build, what the updater does, and what builds have brought. */
export function UpdatesPane() {
  const status = useUpdates((updates) => updates.status);
  const [builds, setBuilds] = useState<UpdateBuilds>();
  const [changelog, setChangelog] = useState<readonly ChangelogEntry[]>([]);
  const [isOpen, setOpen] = useState(false);
  const offered = status.state === 'available' ? status.version : undefined;

  const readBuilds = () => void desktop.update.builds().then(setBuilds, noted);
  useEffect(() => {
    // Without them the pane still says how the update goes.
    readBuilds();
    desktop.whatsNew.changelog().then(setChangelog, noted);
  }, []);
  useEffect(() => {
    // Having this pane open counts as having seen the offer. A status change that keeps the same
    // version does not mark it again.
    if (offered !== undefined) markSeen(offered);
  }, [offered]);

  // An up-to-date status names its build itself and goes before the list, which may not have been
  // read yet. With neither, the title falls back to the bare product name.
  const running = status.state === 'up-to-date' ? status.current : builds?.running || undefined;
  // Set only when the status has both a glyph and a card. The card then takes the place of the
  // status line, so that the same trouble is not told twice.
  const trouble = hasGlyph(status) && cardOf(status) ? status : undefined;
  // An offered build goes before the running one: with b118 running and b119 on offer, the notes
  // are those of b119. Entries marked as earlier are passed over.
  const news = changelog.find(({ build, earlier }) => build === (offered ?? running) && !earlier);
  // Both buttons that open the dialog need news or a filled changelog, which is why its build can
  // fall back on the first entry without a check.
  return (
    <>
      <div className="mb-[22px] flex items-center gap-5">
        <div className="min-w-0 flex-1">
          <VersionTitle build={running} />
          <p role="status" className="text-read text-ink-2">
            {!trouble && statusLine(status, builds?.pinned)}
          </p>
          {status.state === 'available' && status.rollback?.note && (
            <p className="text-read text-ink-2">{status.rollback.note}</p>
          )}
        </div>
        <ActionButton status={status} />
      </div>
      {trouble && (
        <div className="mb-[22px] rounded-panel bg-sunk p-3.5 text-read">
          <UpdateCard status={trouble} onDone={none} />
        </div>
      )}
      {news && (
        <div className="mb-[22px]">
          {!news.kind && <ReleaseFilm src={filmOf(news.build)} waits />}
          <div className="mt-4 flex items-baseline gap-2.5">
            <h2 className="cut-wide text-title">{news.kind ? news.title : `What’s new in ${news.build}`}</h2>
            <span className="figures flex-1 text-read text-ink-3">{releaseDay(news.date)}</span>
            <Button onClick={() => setOpen(true)}>Changelog</Button>
          </div>
          <div className="mt-1.5">
            <NoteList notes={[...news.new, ...news.improved, ...news.fixed].slice(0, 3)} />
          </div>
        </div>
      )}
      {!news && changelog.length > 0 && (
        <Button kind="line" className="mb-[22px]" onClick={() => setOpen(true)}>
          Changelog
        </Button>
      )}
      {!isUnavailable(status) && <AutomaticRow />}
      {builds && builds.builds.length > 0 && (
        <BuildPicker {...builds} changelog={changelog} status={status} onPicked={readBuilds} />
      )}
      {isOpen && (
        <ChangelogDialog
          entries={changelog}
          running={running}
          build={(news ?? changelog[0]!).build}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

function ActionButton({ status }: { status: UpdateStatus }) {
  if (status.state === 'available')
    return (
      <Button kind="go" size="home" title={offerName(status)} onClick={installUpdate}>
        {status.rollback ? offerName(status) : 'Restart to update'}
      </Button>
    );
  // An installation that moves along leaves nothing to press. A stalled one goes on to the button
  // below, which can be pressed in that state.
  if (status.state === 'error' || (status.state === 'installing' && !status.stalled)) return null;
  return (
    <Button
      kind="line"
      size="home"
      disabled={status.state === 'idle' || status.state === 'checking'}
      onClick={() => void checkForUpdates().catch(noted)}
    >
      Check for updates
    </Button>
  );
}
