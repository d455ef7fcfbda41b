/*
 * Shows the saved key and lets the person save, replace or remove it, in the settings as well as
 * in the popup. The status from useKeyStatus picks between the line for a saved key and the form.
 * Saving and removing both run through act, which holds the busy mark and the failure for
 * whichever of the two is drawn. A success writes the new status, and this redraws the field.
 */
import { usdAmount } from '@vantora/studio-contracts/account/credits.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextLink } from '@vantora/kit/controls/TextLink.tsx';
import type { KeyRefusal, SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import { useState } from 'react';
import { failureSentence, track } from '../../frame/reports.ts';
import { isUsable, useKeyStatus } from './keyStatus.ts';
import { useMakerPages } from './makerPages.ts';

const refusals: Record<KeyRefusal, string> = {
  empty: 'Paste a key first.',
  signed_out: 'Sign in to your Zentrik account first. The key is kept with it.',
  account_changed: 'Another account is signed in now. Save the key again.',
  unsafe: 'This computer cannot keep a key safely, so it was not saved.',
  invalid: 'Zentrik does not know this key. Copy it again.',
  no_access: 'This key may not be used here. Make another one.',
  offline: 'Zentrik could not be reached. Check your connection, then try again.',
  unavailable: 'Zentrik could not check the key just now. Try again in a moment.',
};

interface ZentrikKeyFieldProps {
  /** In the popup it is the one thing to do. */
  at: 'settings' | 'popup';
  /**
   * Gets whatever key was kept, so the parent itself checks whether it can be used.
   */
  onSaved?: (key: NonNullable<SavedKey>) => void;
}

/** The person's own key for the maker's services: which one is saved, another one, or none any more. */
export function ZentrikKeyField({ at, onSaved }: ZentrikKeyFieldProps) {
  const { acted, checking, setStatus, status } = useKeyStatus();
  // True from the press on Replace key until a save is taken or Cancel is pressed. A refused save
  // leaves it as it is, so the form stays with its complaint.
  const [isAsked, setReplacing] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  const saved = status?.at === 'saved' ? status : undefined;
  // Whoever is led here with a key that is refused has asked to replace it.
  const isReplacing = isAsked || (at === 'popup' && saved?.rejected === true);
  // The popup's saves are counted in KeyAskHost, so these events are for the settings alone.
  const tell = (event: string) => at === 'settings' && track(`settings_zentrik_key_${event}`);

  // A refusal is set as the failure by the work itself, while a thrown error is caught here. As
  // the catch settles the promise either way, the busy mark goes without a finally. The failure is
  // cleared at the start, so an old complaint doesn't outlive the next try.
  async function act(work: () => Promise<void>) {
    acted();
    setBusy(true);
    setFailure(undefined);
    await work().catch((reason: unknown) => setFailure(failureSentence(reason)));
    setBusy(false);
  }
  const save = (typed: string) =>
    act(async () => {
      const answer = await desktop.zentrikKey.save(typed);
      if (answer?.at === 'refused') {
        tell(`refused:${answer.reason}`);
        // A refusal ends here, before the status is touched, so a key saved earlier goes on being
        // shown as the current one.
        return setFailure(refusals[answer.reason]);
      }
      tell('saved');
      // The new status is set before the parent is told, since onSaved may close the popup and
      // start the waiting work. An answer of null still becomes the status but isn't handed to the
      // parent.
      setStatus(answer);
      setReplacing(false);
      if (answer) onSaved?.(answer);
    });
  const remove = () =>
    act(async () => {
      await desktop.zentrikKey.remove();
      tell('removed');
      // The status becomes null only after the removal went through. If that throws, the key stays
      // on show with the failure below it.
      setStatus(null);
    });

  return (
    <div className="grid gap-2">
      {saved && !isReplacing ? (
        <SavedKeyLine
          saved={saved}
          isChecking={checking}
          isBusy={isBusy}
          onReplace={() => setReplacing(true)}
          onRemove={() => void remove()}
        />
      ) : (
        <>
          <KeyForm
            at={at}
            isBusy={isBusy}
            failure={failure}
            onSave={(typed) => void save(typed)}
            onCancel={isAsked && saved ? () => setReplacing(false) : undefined}
          />
          {saved && !saved.rejected && (
            <p data-private data-zentrik-key="current" className="text-read text-ink-2">
              Current key ending in {saved.last4} stays in use until Zentrik accepts a new one.
            </p>
          )}
          {status?.at === 'unreadable' && (
            <p data-zentrik-key="unreadable" className="text-read text-failed">
              The saved key can't be read on this computer. Paste it again.
            </p>
          )}
        </>
      )}
      {saved && !isReplacing && failure && (
        <p role="alert" className="text-read text-failed">
          {failure}
        </p>
      )}
    </div>
  );
}

interface SavedKeyLineProps {
  saved: Extract<SavedKey, { at: 'saved' }>;
  isChecking: boolean;
  isBusy: boolean;
  onReplace: () => void;
  onRemove: () => void;
}

function SavedKeyLine({ isBusy, isChecking, onRemove, onReplace, saved }: SavedKeyLineProps) {
  const pages = useMakerPages();
  // The amount is tested for being a number, so 0 is shown as an amount and a missing one as "In
  // use". An unusable key that isn't rejected is told as one without credits. A rejected one
  // leaves the status line empty, and empty:hidden hides it.
  const { last4, rejected, usd } = saved;
  return (
    <div data-zentrik-key="saved" className="flex items-center gap-3">
      <div className="min-w-0 flex-1">
        <div data-private className="font-strong">
          Key ending in {last4}
        </div>
        <p role="status" className="figures text-read text-ink-2 empty:hidden">
          {isChecking ? 'Checking…' : !rejected && (typeof usd === 'number' ? `${usdAmount(usd)} left` : 'In use')}
        </p>
        {!isChecking && !isUsable(saved) && (
          <p role="alert" data-zentrik-key={rejected ? 'refused' : 'no-credits'} className="text-read text-failed">
            {rejected ? (
              'Zentrik no longer accepts this key. Replace it.'
            ) : (
              <>
                No API credits left, so Zentrik's models won't run.{' '}
                {pages && <TextLink href={pages.credits}>Add credits</TextLink>}
              </>
            )}
          </p>
        )}
      </div>
      <Button kind={rejected ? 'solid' : 'line'} disabled={isBusy} onClick={onReplace}>
        Replace key
      </Button>
      <Button disabled={isBusy} onClick={onRemove}>
        Remove
      </Button>
    </div>
  );
}

interface KeyFormProps {
  at: 'settings' | 'popup';
  isBusy: boolean;
  failure: string | undefined;
  onSave: (typed: string) => void;
  /**
   * Given just while the person has pressed Replace key and a key is still saved. Without it no
   * Cancel is drawn.
   */
  onCancel: (() => void) | undefined;
}

function KeyForm({ at, failure, isBusy, onCancel, onSave }: KeyFormProps) {
  // The typed key is kept in this form. It stays through a refused save, as the form is still
  // drawn, and goes when the line for the saved key takes the form's place.
  const [typed, setTyped] = useState('');
  const isPopup = at === 'popup';
  const word = isPopup ? 'Save' : 'Save key';
  return (
    <form
      data-private
      data-zentrik-key="form"
      className="flex items-start gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        // The text is passed on as typed; trim just decides the look of the button and whether it
        // can be pressed.
        onSave(typed);
      }}
    >
      <Field
        className="flex-1"
        size="home"
        type="password"
        aria-label="Zentrik API key"
        placeholder={isPopup ? 'Paste your API key' : 'Paste a Zentrik API key'}
        autoComplete="off"
        autoFocus={isPopup}
        disabled={isBusy}
        error={failure}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <Button
        type="submit"
        size="home"
        kind={isPopup && typed.trim() ? 'go' : 'line'}
        disabled={isBusy || !typed.trim()}
      >
        {isBusy ? 'Checking…' : word}
      </Button>
      {onCancel && (
        <Button size="home" disabled={isBusy} onClick={onCancel}>
          Cancel
        </Button>
      )}
    </form>
  );
}
