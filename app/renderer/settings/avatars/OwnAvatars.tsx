/*
 * Lists the avatars of the person and lets them ask for a new one. The list comes from the shared
 * useOwnAvatars state by way of avatarsIn, while a refusal held in that same state is printed
 * above it. Each avatar becomes a row that shows either a sentence for its phase or, while consent
 * is awaited, a button that asks for a fresh link and opens it. A link that cannot be had is
 * reported in its own row and leaves the other rows alone.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Avatar, AvatarPhase } from '@vantora/studio-contracts/bridge/areas/avatars.ts';
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { askForAvatar, avatarsIn, useOwnAvatars } from '../../making/presenters/ownAvatars.ts';

/**
 * Leaving out 'consent' is what lets the row index this by state after its own check for it. A
 * phase added to AvatarPhase fails the type check here until it has a sentence.
 */
const phases: Record<Exclude<AvatarPhase, 'consent'>, string> = {
  ready: 'Can speak',
  preparing: 'Ready in a while',
  failed: 'It could not be made',
  gone: 'Zentrik no longer has it',
};

/** Presenters that look like the person, or like somebody who has agreed. */
export function OwnAvatars() {
  // Until something has been answered this is empty, and avatarsIn is still called with it. The
  // message further down needs both checks: that there is an answer, and that it carries `at`.
  const answer = useOwnAvatars((state) => state.answer);
  const avatars = avatarsIn(answer);
  return (
    <section aria-labelledby="avatars-title" className="pt-8">
      <div className="mb-3 flex items-center gap-3">
        <h2 id="avatars-title" className="cut-wide flex-1 text-title">
          Avatars
        </h2>
        <span className="text-read text-ink-2">A photo or half a minute of video is enough.</span>
        <Button kind="solid" onClick={() => void askForAvatar()}>
          New avatar
        </Button>
      </div>
      {answer && 'at' in answer && <p className="py-2 text-ink-2">{answer.message}</p>}
      <ul aria-label="Your avatars">
        {avatars.map((avatar) => (
          <AvatarRow key={avatar.id} avatar={avatar} />
        ))}
      </ul>
    </section>
  );
}

function AvatarRow({ avatar: { id, name, state } }: { avatar: Avatar }) {
  // Kept per row, so two avatars can show different errors.
  const [error, setError] = useState<string>();
  // Never rejects on a failed request: the catch turns it into the same shape as a refusal, so one
  // branch below handles both. That is why the button can call it with void.
  async function openConsent() {
    const answer = await desktop.avatars
      .state(id, { newLink: true })
      .catch((failure: unknown) => ({ at: 'refused' as const, message: failureSentence(failure) }));
    // A page opens only for an answer with `group` and a non-empty consentUrl. A refusal shows its
    // own message; a group without a link has no message to show and falls to the fixed sentence.
    // With noopener the opened page gets no handle on this window.
    if ('group' in answer && answer.consentUrl) window.open(answer.consentUrl, '_blank', 'noopener');
    else setError(('message' in answer && answer.message) || 'Zentrik gave no page to agree on. Try again.');
  }
  return (
    <li data-avatar={id} className="flex h-[50px] items-center gap-3 border-t border-line text-read">
      <b title={name} className="min-w-0 flex-1 truncate font-strong">
        {name}
      </b>
      {error && <span className="text-failed">{error}</span>}
      {state === 'consent' ? (
        <Button kind="line" onClick={() => void openConsent()}>
          Waits for consent
        </Button>
      ) : (
        <span className={`flex items-center gap-2 ${state === 'failed' ? 'text-failed' : 'text-ink-2'}`}>
          {state === 'preparing' && <LiveDiamond />}
          {phases[state]}
        </span>
      )}
    </li>
  );
}
