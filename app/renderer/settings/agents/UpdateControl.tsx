/*
 * Offers an agent's update in two sizes, a short one for list rows and a fuller one for the
 * agent's page. Both read useAgentUpdate for the row and start the work through renewAgent, and
 * both show nothing when there is no update to speak of. A failure keeps the button in place, so
 * the person can try again from either.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { renewAgent, type UpdateFailure, useAgentUpdate } from '../../composer/agents/agentUpdates.ts';
import { ManualSteps } from './ManualSteps.tsx';

/** In the list: one word, and why the last try failed. */
export function UpdateOffer({ row }: { row: EngineRow }) {
  // The running state and the failure come from the hook, not from this component, which only
  // draws them.
  const update = useAgentUpdate(row);
  if (!update) return null;
  const { failure, running } = update;
  // Takes the place of the button, so no second update can be started from this row while one
  // runs.
  if (running) {
    return (
      <span role="status" data-harness-update="running" className="text-read text-ink-2">
        Updating…
      </span>
    );
  }
  // The failure's raw message is cut to the row's width and kept whole in the title. The agent's
  // page has room for a full sentence instead.
  return (
    <span className="flex items-center gap-2 text-read">
      {failure && (
        <span role="status" title={failure.message} className="max-w-48 truncate text-failed">
          {failure.message}
        </span>
      )}
      <TextButton
        data-harness-update="offer"
        aria-label={`Update ${row.label}`}
        onClick={() => void renewAgent(row.id)}
      >
        Update
      </TextButton>
    </span>
  );
}

/** On the agent's own page. */
export function UpdateControl({ row }: { row: EngineRow }) {
  // Unlike the list, this names the new version when latest is known. After a failure the
  // explanation replaces that line and the button reads “Try again”.
  const { id, label } = row;
  const update = useAgentUpdate(row);
  if (!update) return null;
  const { failure, latest, running } = update;
  return (
    <div className="grid gap-3 border-t border-line py-[13px]">
      {running ? (
        <p role="status" data-harness-update="running" className="flex items-center gap-2">
          <Spinner />
          Updating {label}…
        </p>
      ) : (
        <>
          {failure ? (
            <FailedUpdate label={label} failure={failure} />
          ) : (
            latest && <p className="text-read text-ink-2">Version {latest} is out.</p>
          )}
          <Button kind="solid" className="w-fit" data-harness-update="offer" onClick={() => void renewAgent(id)}>
            {failure ? 'Try again' : `Update ${label}`}
          </Button>
        </>
      )}
    </div>
  );
}

/**
 * Sentences for the kinds of failure that have words of their own, keyed by kind. The string key
 * type lets a kind without an entry be looked up too, and FailedUpdate then falls back to the
 * message.
 */
const failed: Record<string, (label: string) => string> = {
  offline: (label) => `${label} could not reach the internet to update. Check your connection, then try again.`,
  no_space: (label) => `There is not enough room to update ${label}. Free up at least 1 GB, then try again.`,
  denied: (label) => `${label} lies where your account can't change it.`,
  stopped: (label) => `The update of ${label} stopped before it was done.`,
  silent: (label) => `${label} stopped answering after its update.`,
  stale: (label) => `${label} didn't change after its update. Another copy of it may be running first.`,
};

/**
 * Explains the failure and, where a command is known, adds the steps for doing it by hand. A kind
 * of no_space for Codex gives “There is not enough room to update Codex…”, followed by the command
 * if there is one. For offline the steps are left out even when a command exists, since the
 * sentence already asks for a connection first.
 */
function FailedUpdate({ failure: { command, kind, message }, label }: { label: string; failure: UpdateFailure }) {
  return (
    <div className="grid gap-2">
      <p role="status" className="text-failed">
        {failed[kind]?.(label) ?? message}
      </p>
      {kind !== 'offline' && command && (
        <>
          <p className="text-read text-ink-2">Or update it yourself:</p>
          <ManualSteps
            action={{ label: 'Copy update command', text: command }}
            agent={label}
            last="Come back here and press Try again."
          />
        </>
      )}
    </div>
  );
}
