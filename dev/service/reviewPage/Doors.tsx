/*
 * What a visitor meets before the film. `Door` turns the reason of a refusal into a card, with a
 * sign-in link where another account could help and a plain notice otherwise. `WhoIsWatching` asks
 * for a name and hands it to `onName`; it holds only the text being typed, so keeping the name and
 * taking the dialog away are left to its parent.
 */
import { Button, buttonLook } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useState, type FormEvent } from 'react';
import type { ClosedDoor } from './pageState.ts';
import { signInAddress } from './useReview.ts';

/** Why the film cannot be watched, and what to do. */
export function Door({ door: { owner = 'its maker', reason } }: { door: ClosedDoor }) {
  // The default owner has to read well inside the sentences below, as in "Ask its maker for a new
  // link."
  if (reason === 'invited_only' || reason === 'members_only') {
    const isInvited = reason === 'invited_only';
    return (
      <section className="w-[420px] max-w-full rounded-sheet bg-raised p-5 shadow-dialog">
        <h1 className="cut-wide text-title">
          {isInvited ? `Only for people ${owner} invited` : `Only for ${owner}’s workspace`}
        </h1>
        <p className="mt-1 text-ink-2">
          {isInvited ? `Sign in with the email ${owner} invited.` : 'Sign in with your account of the workspace.'}
        </p>
        <p className="mt-5 flex justify-end">
          <a href={signInAddress} className={buttonLook('solid', 'home')}>
            Sign in
          </a>
        </p>
      </section>
    );
  }
  // Every reason other than the three named here reads as a film that is gone, so a new one that
  // needs other words needs its own case.
  const isPaused = reason === 'paused';
  return (
    <EmptyPlace
      zibbo
      title={isPaused ? 'This film is paused' : 'This film isn’t here any more'}
      className="w-[420px] max-w-full py-7"
    >
      {isPaused
        ? 'Somebody reported it, and it is being looked into.'
        : `Ask ${owner} for a new link. Your notes are kept.`}
    </EmptyPlace>
  );
}

/** Asked once; a guest has no account that would tell. */
export function WhoIsWatching({ owner, onName }: { owner: string; onName: (name: string) => void }) {
  const [name, setName] = useState('');
  function enter(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Holds the rule of the disabled button for submits that do not come from it; "  Mara " is
    // passed on as "Mara".
    if (name.trim()) onName(name.trim());
  }
  return (
    <Dialog open title="Who is watching?" description={`${owner} sees your name beside your notes.`}>
      <form onSubmit={enter} className="mt-3.5">
        <Field
          autoFocus
          size="home"
          aria-label="Your name"
          autoComplete="name"
          maxLength={80}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <p className="mt-5 flex justify-end">
          <Button type="submit" kind="go" size="home" disabled={!name.trim()}>
            Watch
          </Button>
        </p>
      </form>
    </Dialog>
  );
}
