/*
 * Tells what connecting did and which steps remain. The same list of steps is placed in one of two
 * spots: in the open while the app is not connected, inside the fold once it is. The line to copy
 * is shown with its key masked, while copying goes through the desktop bridge or uses the unmasked
 * line. CopyButton knows nothing of that choice and only reports what the given function answers.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { useState } from 'react';
import { copyText } from '../../frame/copyText.ts';
import { exampleRequest, type chatApps } from './chatApps.data.ts';
import type { ConnectResult } from './useConnectionStatus.ts';
import { withoutKey } from './withoutKey.ts';

interface ConnectDetailsProps {
  app: (typeof chatApps)[number];
  result: ConnectResult;
  isConnected: boolean;
}

/** What was done, and what is left to the person. */
export function ConnectDetails({ app: { id, isEdited, label, steps }, isConnected, result }: ConnectDetailsProps) {
  // `line` is there when the person has something to paste, `ran` when there is a command to show.
  // `wrote` false means that the settings already had the entry, and the text in the fold says so.
  const { backupPath, line, parseError, ran, wrote } = result;
  // A browser tab gets no key, and a line without one needs no leave.
  const isWhole = line !== undefined && !line.includes('•');
  // Where the bridge has copyLine, it gets only the id, and the text on the page plays no part.
  // Otherwise the line is copied here, if it is whole. A line such as "…?token=••••••" would be
  // useless once pasted, so copyLine stays undefined and a sentence takes the place of the button.
  const copyLine =
    'copyLine' in desktop.mcp ? () => desktop.mcp.copyLine(id) : isWhole ? () => copyText(line) : undefined;
  // Built once and rendered once, since the two places that use it test isConnected in opposite
  // ways. An edited app that is not yet reported as connected gets the list above and the fold
  // with the file details below; when the status catches up, the list moves into the fold.
  const list = (
    <div className="grid gap-2">
      {isEdited && <p role="status">{label} is connected</p>}
      {line && (
        <div className="flex items-center gap-2">
          <code className="min-w-0 flex-1 rounded-control bg-sunk px-2.5 py-1.5 font-mono text-tool break-all text-ink select-text">
            {withoutKey(line)}
          </code>
          {copyLine ? (
            <CopyButton label={id === 'any' ? 'Copy address' : 'Copy line'} write={copyLine} />
          ) : (
            <span>Copy it in the app’s own window.</span>
          )}
        </div>
      )}
      <ol className="grid list-decimal gap-1.5 pl-5 marker:text-ink-3">
        {steps(result).map((step) => (
          <li key={step}>{step}</li>
        ))}
        <li>
          Try it: “{exampleRequest}” <CopyButton label="Copy" write={() => copyText(exampleRequest)} /> Paste it in{' '}
          {id === 'any' ? 'that app' : label}.
        </li>
      </ol>
    </div>
  );
  return (
    <div className="grid gap-2 text-read text-ink-2">
      {parseError && (
        <p role="alert" className="break-words text-failed">
          Existing config could not be parsed; kept as {backupPath}. Restore settings from that backup if needed.
        </p>
      )}
      {!isConnected && list}
      {(isConnected || isEdited) && (
        <Fold label="Details" open>
          <div className="grid gap-2 pt-1">
            {isConnected && list}
            {ran && <code className="font-mono text-tool break-all select-text">{withoutKey(ran)}</code>}
            {isEdited && (
              <p className="break-words">
                {wrote
                  ? `Vantora is in the settings of ${label} now.`
                  : `Vantora was there already; nothing was changed.`}
                {backupPath && ` The file as it was lies at ${backupPath}.`}
              </p>
            )}
          </div>
        </Fold>
      )}
    </div>
  );
}

/** `write` answers whether the text is on the clipboard: the person may have said no. */
function CopyButton({ label, write }: { label: string; write: () => Promise<boolean> }) {
  // 'idle' also covers a refusal, so saying no leaves the button as it was. 'copied' lasts until
  // another press changes it.
  const [state, setState] = useState<'idle' | 'copied' | 'failed'>('idle');
  async function copy() {
    try {
      // The three outcomes stay apart: true is copied, false is a no from the person, and only a
      // throw counts as a failure and shows the alert.
      setState((await write()) ? 'copied' : 'idle');
    } catch {
      setState('failed');
    }
  }
  return (
    <span className="inline-flex items-center gap-2">
      <Button kind="line" size="tool" onClick={() => void copy()}>
        {state === 'copied' ? 'Copied' : label}
      </Button>
      {state === 'failed' && (
        <span role="alert" className="text-failed">
          Could not copy. Try again.
        </span>
      )}
    </span>
  );
}
