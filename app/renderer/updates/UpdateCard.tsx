/*
 * Says what stands in the way of an update and offers the steps that can be taken. cardOf sorts a
 * status into one of four cases, or none when the update simply goes on, and UpdateCard draws the
 * matching text and buttons. Calls to the desktop bridge are not awaited; their failures go to
 * noted, which reports them under the update heading.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { platformKind } from '@vantora/studio-contracts/platformWords.ts';
import type { ReactNode } from 'react';
import { ProjectPicture } from '../frame/project/ProjectPicture.tsx';
import { useRecentProjects } from '../frame/project/recentProjects.ts';
import { noteError } from '../frame/reports.ts';
import { checkForUpdates, installUpdate } from './updateStore.ts';
import { browserDownloadWords, glyphName, holderWords, type GlyphStatus, type Installing } from './updateWords.ts';

const noted = (failure: unknown) => noteError(failure, 'update');
const download = () => void desktop.update.download().catch(noted);

/** What there is to say beyond that it goes on. */
export function cardOf(status: GlyphStatus): 'failed' | 'stalled' | 'held' | 'browser' | undefined {
  // The order decides. Once errors and browser downloads are out, only an install is left, and
  // there a stall outranks holders: a stalled install with two holders gives 'stalled', so the
  // person gets the retry card and not the waiting list.
  if (status.state === 'error') return 'failed';
  if (status.state === 'browser-download') return 'browser';
  if (status.stalled) return 'stalled';
  return status.holders?.length ? 'held' : undefined;
}

/** Another file would not help there. */
const notTheFiles = ['disk_full', 'feed'];

export function UpdateCard({ onDone, status }: { status: GlyphStatus; onDone: () => void }) {
  if (status.state === 'browser-download')
    return (
      <Card title="Finish the update" words={browserDownloadWords[platformKind(navigator.userAgent)]}>
        <Button kind="line" onClick={download}>
          Download again
        </Button>
      </Card>
    );
  // An install that is not stalled lands here even without holders, and then the list is empty.
  // Below this line, an installing status is therefore a stalled one.
  if (status.state === 'installing' && !status.stalled) return <HeldCard holders={status.holders ?? []} />;

  // An error without retry is taken as a failed check, so trying again checks anew. With retry
  // set, or after a stall, it installs.
  const isCheck = status.state === 'error' && !status.retry;
  // A stalled install offers the download whatever the cause. A retryable error with the code
  // 'disk_full' does not, and a failed check has nothing to download yet.
  const offersDownload = status.state === 'installing' || (!isCheck && !notTheFiles.includes(status.code));
  function again() {
    // The card is closed first, so it does not stay open over the status that the new attempt
    // brings.
    onDone();
    if (isCheck) checkForUpdates().catch(noted);
    else installUpdate();
  }
  return (
    <Card
      hidesGuide
      title={glyphName(status)}
      words={
        status.state === 'error'
          ? status.reason
          : 'It goes on by itself once the connection is back. You can also begin anew; what is here already is kept.'
      }
    >
      <Button kind="solid" onClick={again}>
        Try again
      </Button>
      {offersDownload && <Button onClick={download}>Download it yourself</Button>}
      <Button title="Show what was noted about it" onClick={() => void desktop.update.openLogFolder().catch(noted)}>
        Log
      </Button>
    </Card>
  );
}

/** The page-wide mark keeps Zibbo out of the corner while this stands there. */
function Card(props: { title: string; words: string; hidesGuide?: boolean; children: ReactNode }) {
  // An empty string writes the attribute, while undefined leaves it out altogether.
  return (
    <div data-hides-nib={props.hidesGuide ? '' : undefined}>
      <h3 className="cut-wide text-body font-title">{props.title}</h3>
      <p className="mt-0.5 text-ink-2">{props.words}</p>
      <div className="mt-2.5 -ml-0.5 flex flex-wrap gap-1">{props.children}</div>
    </div>
  );
}

/**
 * Lists what the restart waits for, one row for each film a holder names. A holder without names
 * still gets one row, only without a picture: one with two films and one with none make three
 * rows. A film that is not among the recent projects passes an empty project to the picture.
 */
function HeldCard({ holders }: { holders: NonNullable<Installing['holders']> }) {
  const { projects } = useRecentProjects();
  // A single holder of the kind 'agents' is enough to choose the words about kept work, even
  // beside others.
  const hasRun = holders.some(({ kind }) => kind === 'agents');
  return (
    <div>
      <h3 className="cut-wide text-body font-title">Restarts when these are done</h3>
      <ul className="mt-1.5">
        {holders.flatMap(({ kind, projects: names }) =>
          (names.length > 0 ? names : [undefined]).map((film) => (
            <li key={`${kind} ${film}`} data-update-holder={kind} className="flex h-[34px] items-center gap-2.5">
              {film !== undefined && <ProjectPicture project={projects.find(({ name }) => name === film) ?? {}} />}
              <span className="min-w-0 flex-1 truncate">{holderWords(kind, film)}</span>
              <LiveDiamond />
            </li>
          )),
        )}
      </ul>
      <div className="mt-2.5 -ml-0.5 flex items-center gap-2">
        <Button kind="line" onClick={() => void desktop.update.restartNow().catch(noted)}>
          Restart now
        </Button>
        <span className="text-tool text-ink-3">{hasRun ? 'Its work so far is kept' : 'It can be begun anew'}</span>
      </div>
    </div>
  );
}
