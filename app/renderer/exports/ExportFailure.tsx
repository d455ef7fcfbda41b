/*
 * Shows the error of a failed export with the buttons that fit its cause. A lack of disk room is
 * asked about again on a timer, which either renews the refusal or dismisses the failure. A fault
 * is compared with the chat's history, to tell whether the film has changed since. Errors from
 * opening, revealing or saving a log end in the same notice channel.
 */
import { exportAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { ExportChoices } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { DiskRefusal, FailedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { useEffect } from 'react';
import { useHistorySteps } from '../chat/history/historySteps.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { systemWords } from '../frame/platform.ts';
import { failureSentence, track } from '../frame/reports.ts';
import { hasFileManager } from './exportFiles.ts';
import { askForFix } from './fixRequests.ts';
import { dismissExport, renewRefusal } from './projectExports.ts';

interface ExportFailureProps {
  failure: FailedExport;
  /**
   * Offered only while `cloudPending` is set; it asks for a new render instead of the pending one.
   */
  onNewInCloud: () => void;
  onOtherFolder: (settings: ExportChoices) => Promise<void>;
}

/**
 * Milliseconds between two questions about the disk; the first is asked only after one such wait.
 */
const refusalEveryMs = 5000;
/** Jobs whose way out was counted as shown; the panel is opened again and again. */
const told = new Set<string>();

/** What went wrong, and each way out of it. */
export function ExportFailure({ failure, onNewInCloud, onOtherFolder }: ExportFailureProps) {
  const { at, cloudPending, error, fault, folderRefused, jobId, kept, projectPath, refusal, settings } = failure;
  const needsRoom = refusal !== undefined;
  // Looks only at failures with a `fault`, and only at steps that ended later than the failure:
  // with `at` 1000, a step that ended at 1200 counts, and one at 1000 does not.
  const hasChanged = useHistorySteps(({ steps }) => fault !== undefined && steps.some(({ endedAt }) => endedAt > at));
  const tell = (why: unknown) => noticeChannel('share').showNotice(failureSentence(why), 'error');

  useEffect(() => {
    // The set lives outside the component, so a job is counted once however often this mounts. A
    // job with neither way out is not added, so it can still be counted if a refusal or fault
    // comes with a later render.
    if (told.has(jobId) || !(needsRoom || fault)) return;
    told.add(jobId);
    track(needsRoom ? 'export_disk_fix_shown' : 'export_script_fix_shown');
  }, [jobId, needsRoom, fault]);

  // The sentence follows the disk; once there is room again, the failure goes by itself.
  useEffect(() => {
    // Other failures do not depend on the disk, so no timer runs for them.
    if (!needsRoom) return undefined;
    const ask = async () => {
      const answer = await fetch(exportAddress(jobId, 'refusal'));
      const { refusal: stands } = (await answer.json()) as { refusal: DiskRefusal | null };
      // Null means that nothing stands in the way any longer; the failure is then dismissed
      // without a press, and no new export is started here.
      if (stands) renewRefusal(projectPath, jobId, stands);
      else await dismissExport(projectPath, jobId);
    };
    // A failed question is swallowed, because the next tick asks again; the cleanup stops the
    // timer when the failure leaves the screen.
    const timer = setInterval(() => void ask().catch(() => {}), refusalEveryMs);
    return () => clearInterval(timer);
  }, [jobId, needsRoom, projectPath]);

  async function saveLog() {
    try {
      // An empty answer passes without a word; only a rejection shows an error.
      const file = await desktop.render.saveLog(jobId);
      if (file) noticeChannel('share').showNotice(`The export's log is saved as ${file}`);
    } catch (why) {
      tell(why);
    }
  }

  return (
    <div className="w-full pr-1 pb-2">
      <p role="alert" className="wrap-anywhere whitespace-pre-line text-failed select-text">
        {error}
      </p>
      {hasChanged && <p className="mt-1 text-ink-2">The film has changed since. Try again to see if it exports now.</p>}
      <div className="mt-2 flex flex-wrap items-center gap-x-3.5 gap-y-2">
        {(needsRoom || fault) && (
          <Button kind="line" size="tool" onClick={() => askForFix(failure)}>
            {needsRoom ? 'Ask Zibbo to free space' : 'Ask Zibbo to fix it'}
          </Button>
        )}
        {(folderRefused || refusal?.onOutput) && hasFileManager() && (
          <Button kind="line" size="tool" onClick={() => void onOtherFolder(settings)}>
            Change export folder
          </Button>
        )}
        {cloudPending && <TextButton onClick={onNewInCloud}>Render a new one in the cloud</TextButton>}
        {kept && hasFileManager() && (
          <>
            <TextButton onClick={() => void desktop.render.openExport(projectPath, kept).catch(tell)}>
              Open video
            </TextButton>
            <TextButton onClick={() => void desktop.renders.reveal(projectPath).catch(tell)}>
              {systemWords.show}
            </TextButton>
          </>
        )}
        <TextButton onClick={() => void saveLog()}>Export logs</TextButton>
      </div>
    </div>
  );
}
