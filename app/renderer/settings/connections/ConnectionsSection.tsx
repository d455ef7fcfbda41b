/*
 * Holds the shared state for the chat app cards and runs the connecting for them. A press on a
 * card reaches `connect`, which marks the app as pending, asks the desktop bridge, and files the
 * answer under that app. The status comes from a polling hook, which is told to ask again at once
 * after a success.
 */
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { chatApps } from './chatApps.data.ts';
import { ChatAppCard } from './ChatAppCard.tsx';
import { type ConnectResult, useConnectionStatus } from './useConnectionStatus.ts';
import { withoutKey } from './withoutKey.ts';

/** Programs beside this one that may ask it for films. */
export function ConnectionsSection() {
  const { activity, error, refresh, status } = useConnectionStatus();
  const [pending, setPending] = useState<string>();
  // Kept per app, so connecting one leaves the details of another in view. A failed attempt does
  // not remove an earlier result.
  const [results, setResults] = useState<Record<string, ConnectResult>>({});
  // One failure for all cards, with the app it belongs to; starting any connection clears it.
  const [failure, setFailure] = useState<{ of: string; words: string }>();

  async function connect(app: string) {
    setPending(app);
    setFailure(undefined);
    try {
      const result = await desktop.mcp.connect(app);
      setResults((all) => ({ ...all, [app]: result }));
      refresh();
    } catch (reason) {
      // The reason may quote a line with the key in it, so it is masked before it is kept for
      // display.
      setFailure({ of: app, words: withoutKey(failureSentence(reason)) });
    }
    // Reached after success and failure alike. Without it every card would stay disabled, as they
    // all look at `pending`.
    setPending(undefined);
  }

  return (
    <section aria-labelledby="chat-apps-title" data-setting="chatApps" className="pt-8">
      <h2 id="chat-apps-title" className="cut-wide text-title">
        Chat apps
      </h2>
      <p className="mt-1 mb-3 max-w-[60ch] text-read text-ink-2">
        Ask for a film where you already chat. {activity && `${activity}.`}
      </p>
      {error && (
        <p role="alert" className="mb-3 text-read text-failed">
          {error}
        </p>
      )}
      <ul>
        {chatApps.map((app) => (
          <ChatAppCard
            key={app.id}
            app={app}
            status={status}
            pending={pending}
            result={results[app.id]}
            failure={failure?.of === app.id ? failure.words : undefined}
            onConnect={() => void connect(app.id)}
          />
        ))}
      </ul>
    </section>
  );
}
