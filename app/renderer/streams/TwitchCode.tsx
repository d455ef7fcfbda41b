/*
 * Draws the step of the Twitch sign-in in which a person carries a code over to Twitch. It keeps
 * no state of its own: what it shows follows from the view that `useTwitch` hands out, and Cancel
 * goes back through the same object.
 */
import { PopoverTitle } from '@vantora/kit/popups/PopoverTitle.tsx';
import { Button, buttonLook } from '@vantora/kit/controls/Button.tsx';
import type { Twitch } from './useTwitch.ts';

/** Twitch asks for a code once, on a page of its own. */
export function TwitchCode({ twitch: { cancel, view } }: { twitch: Twitch }) {
  // Any other state, and a view that is not there yet, gives an empty object: both names are
  // undefined, so the code and the link stay out.
  const { userCode, verificationUri } = view?.state === 'code' ? view : {};
  return (
    <>
      <PopoverTitle large>Connect Twitch</PopoverTitle>
      <p className="text-read text-ink-2">
        {userCode
          ? 'Enter this code on Twitch. This panel goes on by itself.'
          : 'Vantora’s window shows the code to enter on Twitch.'}
      </p>
      {userCode && (
        <output
          aria-label="Twitch code"
          className="mt-1 mb-1.5 block font-mono text-[26px] leading-normal font-strong tracking-[0.16em] select-all"
        >
          {userCode}
        </output>
      )}
      <div className="mt-2 -ml-0.5 flex gap-1">
        {verificationUri && (
          <a
            href={verificationUri}
            target="_blank"
            rel="noopener noreferrer"
            className={buttonLook('solid', 'control')}
          >
            Open Twitch
          </a>
        )}
        <Button onClick={cancel}>Cancel</Button>
      </div>
    </>
  );
}
