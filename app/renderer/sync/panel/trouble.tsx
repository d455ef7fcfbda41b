/*
 * Draws the panel's body when a sync is blocked by a limit or has failed. In both cases the
 * wording comes from a helper (`limitWords`, `syncFailureWords`), the main sentence stands in an
 * alert, and plain advice and a button follow. A breached limit leads to checking again, while a
 * failure carries its own kind of retry.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { OverLimit, SyncFailure } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { systemWords } from '../../frame/platform.ts';
import { limitWords } from './limitWords.ts';
import { CheckAgain, Say } from './PanelParts.tsx';
import type { SyncActions } from './syncActions.ts';
import { syncFailureWords } from './syncFailureWords.ts';

/**
 * The rows are cut to this many in the order they arrive, with no sorting here.
 */
const mostFiles = 5;

export function TooBig({ actions, tooBig }: { actions: SyncActions; tooBig: OverLimit }) {
  const { amount, lead, rest } = limitWords(tooBig);
  // Only under `file_size` is the maximum a size for one file. Under `file_count` it may be 10,000
  // files, and comparing that with bytes would mark a 20,000-byte file red for no reason.
  const isOver = (size: number) => tooBig.limit === 'file_size' && size > tooBig.maximum;
  return (
    <>
      <div role="alert">
        <Say>
          {lead} <b className="font-strong text-ink">{amount}</b>
          {rest}
        </Say>
      </div>
      {tooBig.biggest.length > 0 && (
        <ul aria-label="Biggest files" className="mb-3">
          {tooBig.biggest.slice(0, mostFiles).map(({ path, size }) => (
            <li key={path} className="flex h-6 items-center gap-3">
              <span title={path} className="min-w-0 flex-1 truncate">
                {path}
              </span>
              <span className={`figures ${isOver(size) ? 'text-failed' : 'text-ink-3'}`}>{fileSize(size)}</span>
            </li>
          ))}
        </ul>
      )}
      <Say>
        Nothing was sent, and your project is unchanged on this {systemWords.computer}. Remove or shrink the biggest
        files, then check again.
      </Say>
      <CheckAgain actions={actions} />
    </>
  );
}

export function Failed({ actions, failure }: { actions: SyncActions; failure: SyncFailure }) {
  const { file, marked, next, retry, what } = syncFailureWords(failure);
  // The failure's `retry` picks the action by key, so a new retry kind needs an entry here. `send`
  // is wrapped so that whatever the click passes along does not reach it as an argument.
  const run = { start: actions.startAndSend, check: actions.check, send: () => actions.send() }[retry];
  return (
    <>
      <div role="alert">
        <Say>
          {file && <Code>{file}</Code>} {marked ? marked.before : what}
          {marked?.as === 'code' && <Code>{marked.text}</Code>}
          {marked?.as === 'name' && <b className="font-strong text-ink">{marked.text}</b>}
          {marked?.after}
        </Say>
      </div>
      <Say>{next}</Say>
      <div className="mb-1 flex gap-2">
        <Button data-share-first kind="solid" blocked={actions.blocked} onClick={run}>
          Try again
        </Button>
        {file && 'reveal' in desktop.media && (
          <Button onClick={() => void desktop.media.reveal(actions.project, file).catch(console.warn)}>
            Show the file
          </Button>
        )}
      </div>
    </>
  );
}

const Code = ({ children }: { children: string }) => <code className="font-mono text-tool text-ink">{children}</code>;
