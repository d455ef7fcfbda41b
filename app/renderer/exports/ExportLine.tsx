/*
 * Lists a project's exports in the order running, waiting, failed, made. ProjectExports supplies
 * the entries and times, and this code splits them into rows and gives each row its words and
 * controls. Trying a failure again dismisses its row and hands the failure to the parent, which
 * starts the new export. The text of a running row is worked out at the end, from its stage, its
 * progress and the time left.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { FailedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { stageAt } from '@vantora/studio-contracts/exports/renderStages.ts';
import { systemWords } from '../frame/platform.ts';
import { relativeTime } from '../frame/relativeTime.ts';
import { CancelButton } from './CancelButton.tsx';
import { ExportFailure } from './ExportFailure.tsx';
import { hasFileManager, showVideo } from './exportFiles.ts';
import { ExportRow } from './ExportRow.tsx';
import { FilmName } from './FinishedVideo.tsx';
import { RemoveRowButton } from './RemoveRowButton.tsx';
import { dismissExport, type ProjectExports } from './projectExports.ts';
import { shortDuration } from './timeLeft.ts';
import { WaitingExports } from './WaitingExports.tsx';

interface ExportLineProps {
  project: RecentProject;
  exports: ProjectExports;
  /** The finished export that the panel already shows. */
  shownAbove: string | undefined;
  /** `replacesPending`: a new render, whatever the cloud still does for the project. */
  onRetry: (failure: FailedExport, replacesPending?: boolean) => void;
  /**
   * Passed through to ExportFailure, which calls it with the settings of the failed export.
   */
  onOtherFolder: (settings: ExportChoices) => Promise<void>;
}

const heading = 'flex h-control items-center font-strong text-ink-2';

/** The project's exports: under way, waiting, and ended. */
export function ExportLine({ project, exports, shownAbove, onRetry, onOtherFolder }: ExportLineProps) {
  const { failed, finished, line, others, times } = exports;
  // This filter and the next split the line in two by `queued`, so an entry lands in exactly one
  // of them, and both keep the order of the line.
  const running = line.filter(({ queued }) => !queued);
  const waiting = line.filter(({ queued }) => queued);
  // A missing `finished` counts as an empty list. The film that the panel shows above is left out,
  // so that it does not appear twice; with `shownAbove` undefined, nothing is dropped.
  const made = (finished ?? []).filter(({ id }) => id !== shownAbove);
  // Counts what is left to list, not what was made: if the only film is the one shown above and
  // nothing failed, this is false and the heading "Finished" stays away.
  const hasEnded = failed.length + made.length > 0;
  // Exports of other projects do not keep the section open by themselves; their count appears only
  // beside a line of this project's own.
  if (!line.length && !hasEnded) return null;
  // "Try again" leaves `replacesPending` false; the offer of a new cloud render passes true.
  const retry = (failure: FailedExport, replacesPending = false) => {
    // Not awaited, so the new export is asked for without waiting for the old row to be dismissed.
    void dismissExport(project.path, failure.jobId);
    onRetry(failure, replacesPending);
  };

  // Only the first failure is unfolded with its error and ways out; later ones keep just "Try
  // again" and dismiss. A film that has moved, or whose drive does not answer, loses its folder
  // button but can still be dismissed. The closing sentence appears only with an empty line and no
  // film shown above, and names a place only if the films share it: three films in one folder and
  // one failure read "3 made, in Exports; 1 didn’t finish", where that folder is called Exports.
  return (
    <section aria-label="Exports" className="export-line pb-2">
      {line.length > 0 && <h3 className={heading}>Exporting now</h3>}
      <ul>
        {running.map((entry) => (
          <ExportRow
            key={entry.jobId}
            project={project}
            state="running"
            aria-label={`Exporting ${entry.label}`}
            fraction={entry.progress / 100}
            cloud={entry.cloud}
            title={entry.label}
            words={
              <span title={entry.stage} className="truncate">
                {runningWords(entry, times.leftSeconds)}
              </span>
            }
            controls={<CancelButton entry={entry} />}
          />
        ))}
      </ul>
      <WaitingExports project={project} waiting={waiting} startsIn={times.startsInSeconds} />
      {line.length > 0 && others > 0 && (
        <p className="py-1 text-ink-3">
          +{others} from other project{others > 1 ? 's' : ''}
        </p>
      )}

      {hasEnded && <h3 className={heading}>Finished</h3>}
      <ul aria-label="Finished">
        {failed.map((failure, at) => (
          <ExportRow
            key={failure.jobId}
            project={project}
            state="failed"
            cloud={failure.cloud}
            title={failure.label}
            words={<span className="text-failed">Didn’t finish</span>}
            controls={
              <>
                <Button kind="line" size="tool" onClick={() => retry(failure)}>
                  Try again
                </Button>
                <RemoveRowButton
                  label={`Dismiss ${failure.label}`}
                  onPress={() => dismissExport(project.path, failure.jobId)}
                />
              </>
            }
            {...(at === 0 && {
              className: 'flex-wrap',
              children: (
                <ExportFailure
                  failure={failure}
                  onNewInCloud={() => retry(failure, true)}
                  onOtherFolder={onOtherFolder}
                />
              ),
            })}
          />
        ))}
        {made.map((film) => (
          <ExportRow
            key={film.id}
            project={project}
            state="done"
            cloud={film.cloud}
            title={<FilmName project={project} made={film} label={film.label} />}
            words={
              <span className="flex min-w-0 items-center gap-1 text-ink-3">
                {film.silent ? (
                  'Drive does not answer'
                ) : film.gone ? (
                  'Moved since'
                ) : (
                  <>
                    <Icon name="check" size={13} className="flex-none" />
                    <span className="truncate">
                      {fileSize(film.size)}, {relativeTime(film.createdAt)}
                    </span>
                  </>
                )}
              </span>
            }
            controls={
              <>
                {hasFileManager() && !film.gone && !film.silent && (
                  <IconButton label={systemWords.show} size="tool" onClick={() => showVideo(project, film)}>
                    <Icon name="folder" size={14} />
                  </IconButton>
                )}
                <RemoveRowButton label={`Dismiss ${film.label}`} onPress={() => dismissExport(project.path, film.id)} />
              </>
            }
          />
        ))}
      </ul>
      {!line.length && made.length > 0 && shownAbove === undefined && (
        <p className="py-1 text-ink-3">
          {made.length} made{made.every(({ savedIn }) => savedIn === made[0]!.savedIn) && `, in ${made[0]!.savedIn}`}
          {failed.length > 0 && `; ${failed.length} didn’t finish`}
        </p>
      )}
    </section>
  );
}

/**
 * `left` is in seconds, and null when there is no estimate.
 */
function runningWords({ cloud, progress, stage }: RenderEntry, left: number | null): string {
  // The stage is shown as it came for a cloud export, and for a local one whose stage begins with
  // "Waiting" or "Flattening". These rows get neither a percentage nor a time left.
  if (cloud || /^(Waiting|Flattening)/.test(stage)) return stage;
  // From here on the words depend on `progress`, from 0 to 100, and no longer on the stage's own
  // text.
  const { label } = stageAt(progress);
  // Without an estimate the percentage stands in, rounded down, so 99.8 reads 99% and not 100%.
  // With one, the time left replaces the percentage.
  return left === null ? `${label} · ${Math.floor(progress)}%` : `${label} · ${shortDuration(left)} left`;
}
