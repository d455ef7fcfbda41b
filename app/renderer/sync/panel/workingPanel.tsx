/*
 * Turns a sync that is under way into the title, sign and content of its panel. The status picks
 * one branch, and branches that can be called off share one Cancel button. Transfers add a bar and
 * a line of amounts, and a send being confirmed may add the time by which it is settled. Nothing
 * is stored here, so each call draws just the status it is given.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { SyncStatus, TransferProgress } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { counted, digits, percentOf } from '../syncWords.ts';
import { Say } from './PanelParts.tsx';
import type { SyncActions, SyncPanel } from './syncActions.ts';

/**
 * Because the union is narrowed to these states, the switch below can cover it without a default.
 * A state added here needs its own branch, or the function no longer returns a panel on every
 * path.
 */
type Working = Extract<
  SyncStatus,
  {
    at: 'checking' | 'preparing' | 'waiting-for-zibbo' | 'finishing' | 'confirming' | 'sending' | 'getting';
  }
>;

export function workingPanel(status: Working, actions: SyncActions): SyncPanel {
  const sign = { icon: 'spinner' } as const;
  // Used while preparing, waiting, sending and getting. Checking, finishing and confirming leave
  // it out.
  const cancel = (
    <Button kind="line" onClick={actions.cancel}>
      Cancel
    </Button>
  );
  switch (status.at) {
    case 'checking':
      return { title: 'Looking for new versions', sign, content: <Say>You can keep working.</Say> };
    case 'preparing':
      return {
        title: 'Getting your changes ready',
        sign,
        content: (
          <>
            <Say>Vantora looks which files are new. You can keep working.</Say>
            {cancel}
          </>
        ),
      };
    case 'waiting-for-zibbo':
      return {
        title: 'Waiting for the agent',
        sign: { icon: 'clock' },
        content: (
          <>
            <Say>An agent is at work on this film. Your changes go up by themselves once it is done.</Say>
            {cancel}
          </>
        ),
      };
    case 'finishing':
      return {
        title: 'Saving to Zentrik',
        sign,
        content: (
          <>
            <Say>
              Every file is up. Zentrik is checking them and saving this version, which takes longer for big videos.
            </Say>
            <Say quiet>Keep editing: anything you change now waits for the next sync.</Say>
          </>
        ),
      };
    case 'confirming':
      return {
        title: 'Checking your last sync',
        sign,
        content: (
          <>
            <Say>
              The connection dropped while sending. Vantora is asking Zentrik whether it arrived, and will finish that
              same send instead of starting a new one.
            </Say>
            <Say quiet>
              {['You can keep working. This usually takes a few seconds.', untilWords(status)]
                .filter(Boolean)
                .join(' ')}
            </Say>
          </>
        ),
      };
    case 'sending':
    case 'getting': {
      // Both directions share one layout, and only the words differ. The bar takes the floored
      // percent, so 999 of 1,000 bytes fills 0.99 of it and not the whole.
      const isUp = status.at === 'sending';
      const title = isUp ? 'Syncing to the cloud' : 'Getting the new version';
      return {
        title,
        sign,
        content: (
          <>
            <ProgressBar label={title} fraction={percentOf(status.progress) / 100} className="mb-2" />
            <p className="figures mb-3 text-ink-2">{progressWords(status.progress)}</p>
            <Say quiet>
              {isUp
                ? 'Keep editing: anything you change now waits for the next sync.'
                : 'Your film changes once everything is here.'}
            </Say>
            {cancel}
          </>
        ),
      };
    }
  }
}

/**
 * With a byte total of 0 the sizes are left out and only the files are told, such as "0 of 3
 * files".
 */
function progressWords({ bytesDone, bytesTotal, filesDone, filesTotal }: TransferProgress): string {
  const files = `${digits(filesDone)} of ${counted(filesTotal, 'file')}`;
  return bytesTotal > 0 ? `${fileSize(bytesDone)} of ${fileSize(bytesTotal)} · ${files}` : files;
}

/** Only where it says more than "a few seconds". */
function untilWords(
  { uploadDeadline, verificationDeadline }: Extract<SyncStatus, { at: 'confirming' }>,
  now: Epoch = Date.now(),
): string | undefined {
  // The verification deadline wins over the upload deadline. A date that can't be read parses to
  // NaN, which compares false with everything, so the next line has to test for it by name.
  const end = Date.parse(verificationDeadline ?? uploadDeadline ?? '');
  if (Number.isNaN(end) || end <= now) return undefined;
  const time = new Date(end).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  // A bare clock time is clear only within the next 24 hours (86,400,000 ms). At 25 hours ahead,
  // "14:05" would read as today's, so nothing is said.
  return end - now < 86_400_000 ? `It is settled by ${time} at the latest.` : undefined;
}
