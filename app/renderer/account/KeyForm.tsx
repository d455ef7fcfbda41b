/*
 * Takes a typed key, has the desktop side save it, and tells the parent once that is done. A
 * refusal comes back as an answer and gets its own sentence, while a thrown failure is noted and
 * gets a general one. Both show at the field, and the typed text stays in the state to be sent
 * again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { KeyRefusal, SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import { type ReactNode, useState } from 'react';
import { noteError, track } from '../frame/reports.ts';
import { systemWords } from '../frame/platform.ts';

/**
 * The Record type asks for a sentence for each reason, so a new refusal doesn't compile until it
 * has its words here.
 */
const refusals: Record<KeyRefusal, string> = {
  empty: 'Paste your API key first.',
  signed_out: 'Sign in with your Zentrik account first. The key is kept for it.',
  account_changed: 'Another account is signed in now. Paste its key.',
  unsafe: `This ${systemWords.computer} has no keychain to keep the key in, so it was not saved.`,
  invalid: 'Zentrik doesn’t know this key. Copy it again, whole.',
  no_access: 'This key may not make media. Create another one.',
  offline: 'Zentrik can’t be reached. Check your connection, then save again.',
  unavailable: 'Zentrik couldn’t check the key. Try again in a moment.',
};

interface KeyFormProps {
  /** The service takes it, and it is kept. */
  onSaved: (key: SavedKey) => void;
  /** Other ways out, before the button. */
  children?: ReactNode;
}

/** Where the person gives their own API key. What they typed stays until it is saved. */
export function KeyForm({ children, onSaved }: KeyFormProps) {
  const [typed, setTyped] = useState('');
  const [busy, setBusy] = useState(false);
  const [why, setWhy] = useState<string>();

  // Clears the last complaint before it asks, so an old sentence doesn't stand beside a running
  // check. The busy mark goes in finally, as the field would otherwise stay locked after a
  // failure.
  async function save() {
    setBusy(true);
    setWhy(undefined);
    try {
      const answer = await desktop.zentrikKey.save(typed);
      if (answer?.at === 'refused') {
        track(`desktop_settings_zentrik_key_refused:${answer.reason}`);
        setWhy(refusals[answer.reason]);
      } else onSaved(answer);
    } catch (failure) {
      noteError(failure, 'saveKey');
      setWhy('The key could not be saved. Try again.');
    } finally {
      setBusy(false);
    }
  }

  return (
    <form
      data-zentrik-key="form"
      onSubmit={(event) => {
        event.preventDefault();
        // Enter can submit as well as the button, so blank text and a second save during a running
        // one are held back here.
        if (typed.trim() && !busy) void save();
      }}
    >
      <Field
        type="password"
        autoComplete="off"
        aria-label="Zentrik API key"
        placeholder="Paste your API key"
        disabled={busy}
        value={typed}
        onChange={({ currentTarget: { value } }) => setTyped(value)}
        error={why}
      />
      <div className="mt-5 flex justify-end gap-2">
        {children}
        <Button type="submit" kind="go" size="home" disabled={!typed.trim() && !busy} busy={busy}>
          {busy ? 'Checking…' : 'Save'}
        </Button>
      </div>
    </form>
  );
}
