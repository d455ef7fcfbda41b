/*
 * Shows one chat app with its state, its connect button and whatever came of the last attempt. It
 * connects nothing itself: the parent owns the status, the pending app, the result and the
 * failure, and onConnect goes back up to it. Only the question before a settings file is edited
 * lives here. For an app with isEdited, the first press opens that question and the second calls
 * onConnect; for the others the first press calls it directly.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { relativeTime } from '../../frame/relativeTime.ts';
import type { chatApps } from './chatApps.data.ts';
import { ConnectDetails } from './ConnectDetails.tsx';
import type { ConnectionStatus, ConnectResult } from './useConnectionStatus.ts';

interface ChatAppCardProps {
  app: (typeof chatApps)[number];
  /** Not known yet: nothing can be pressed. */
  status: ConnectionStatus | undefined;
  /** The app that is being connected; one at a time. */
  pending: string | undefined;
  /**
   * Stays undefined until an attempt has succeeded; then the details appear below the card.
   */
  result: ConnectResult | undefined;
  failure: string | undefined;
  onConnect: () => void;
}

export function ChatAppCard({ app, failure, onConnect, pending, result, status }: ChatAppCardProps) {
  const { hint, id, isEdited, label } = app;
  const [isAsking, setAsking] = useState(false);
  // 'any' stands for no particular app, so it never counts as connected, and its button goes on
  // saying "Show address".
  const isConnected = id !== 'any' && status?.states[id] === 'connected';
  // A time of last use is shown only for a connected app or for 'any'. An app that is no longer
  // connected shows its hint again, even if `seen` still has a time for it.
  const usedAt = isConnected || id === 'any' ? status?.seen[id] : undefined;
  const file = status?.files[id];
  // The accessible name is built from this: 'Connect' gives "Connect Codex", the others put the
  // label behind a colon, as in "Show address: Another app". Tests find the buttons by those
  // names.
  const words = isConnected ? 'Connect again' : id === 'any' ? 'Show address' : 'Connect';
  const press = isEdited ? () => setAsking(true) : onConnect;
  return (
    <li data-chat-app={id} data-connected={isConnected} className="grid gap-2.5 border-t border-line py-[13px]">
      <div className="flex items-center gap-4">
        <div className="min-w-0 flex-1">
          <div className="flex items-center gap-2 font-strong">
            {label}
            {isConnected && (
              <span className="flex items-center gap-1 text-read font-normal text-ink-2">
                <Icon name="check" size={14} />
                Connected
              </span>
            )}
          </div>
          <div className="text-read text-ink-2">{usedAt ? `Used ${relativeTime(usedAt)}` : hint}</div>
        </div>
        <Button
          kind={isConnected ? 'plain' : 'line'}
          aria-label={words === 'Connect' ? `Connect ${label}` : `${words}: ${label}`}
          disabled={!status || pending !== undefined || isAsking}
          onClick={press}
        >
          {pending === id ? 'Connecting…' : words}
        </Button>
      </div>
      {isAsking && (
        <div role="group" aria-label={`Connect ${label}`} className="grid gap-2.5 rounded-panel bg-sunk p-3 text-read">
          <p className="break-words">Edits {file} to add Vantora. A backup of the file is kept.</p>
          <div className="flex gap-2">
            <Button
              kind="solid"
              autoFocus
              disabled={pending !== undefined}
              onClick={() => {
                // Closing the question first takes away its button, and the main button, which
                // isAsking had disabled, is then held by `pending` alone.
                setAsking(false);
                onConnect();
              }}
            >
              Edit file
            </Button>
            <Button onClick={() => setAsking(false)}>Cancel</Button>
          </div>
        </div>
      )}
      {failure && (
        <p role="alert" className="text-read text-failed">
          {failure}
        </p>
      )}
      {result && <ConnectDetails app={app} result={result} isConnected={isConnected} />}
    </li>
  );
}
