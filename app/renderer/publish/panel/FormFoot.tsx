/*
 * Closes a publish form with its notices, the publish button and the terms. A press goes to the
 * publish store with the project's path, and the store's submitting flag comes back through the
 * state to show the button as busy. An alert leaves the button usable, so that the user can mend
 * the field and press again. Both blocked and disabled lock it, but only blocked gives its reason
 * here.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import type { PublishState } from '../publishState.ts';
import { platformWords } from '../platforms.data.ts';
import { press } from '../publishStore.ts';

interface FootProps {
  path: string;
  state: PublishState;
  /** What a press has found missing. */
  alert?: string | undefined;
  /** Why nothing can go out as it is. */
  blocked?: string | undefined;
  /**
   * For what the form already shows in its own place, such as an audience not yet chosen.
   */
  disabled?: boolean | undefined;
}

export function FormFoot({ alert, blocked, disabled, path, state }: FootProps) {
  const { name, terms, verb } = platformWords[state.platform];
  return (
    <div className="flex flex-col gap-2">
      {alert && (
        <p role="alert" className="rounded-control bg-failed-soft px-3 py-2 text-failed">
          {alert}
        </p>
      )}
      {blocked && (
        <p role="status" className="text-waiting">
          {blocked}
        </p>
      )}
      <Button
        kind="go"
        size="home"
        busy={state.submitting}
        disabled={disabled || blocked !== undefined}
        onClick={() => void press(path)}
      >
        Publish to {name}
      </Button>
      <p className="text-ink-3">
        Nothing {verb} until you press Publish. By publishing, you agree to the{' '}
        <TextLink href={terms.href}>{terms.label}</TextLink>.
      </p>
    </div>
  );
}
