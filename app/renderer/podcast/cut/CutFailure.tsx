/*
 * Turns a failed attempt, or a missing transcript with a known error, into one notice with the
 * buttons that may help. The failure's `need` and the account's state together decide between
 * signing in and adding a key, and asking in the chat is offered in every case.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useAccount } from '../../account/accountStore.ts';
import { signInNow } from '../../account/signInFor.ts';
import { askInChat, lookIntoIt } from '../../composer/projectChat.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { noteError } from '../../frame/reports.ts';
import { usePodcast, type DoneStatus } from '../podcastStore.ts';
import { Told } from '../Told.tsx';

/** The button that led here stands below a long list: what came of it must not hide there. */
const inSight = (told: HTMLElement | null) => told?.scrollIntoView({ block: 'nearest' });

interface CutFailureProps {
  project: Folder;
  status: DoneStatus;
}

/** Why no episode came of the last press, or why none would come of the next one; and what would help. */
export function CutFailure({ project, status }: CutFailureProps) {
  const result = usePodcast(project, (page) => page.result);
  // A null account does not count as signed out, so the sign-in button waits until the account is
  // known.
  const isOut = useAccount(({ account }) => account !== null && account.state !== 'signed-in');
  const { transcribeError, transcribeNeed, transcript } = status;
  // An error from writing out the words counts only while there is no transcript; once there is
  // one, the old error is ignored.
  const wordless = !transcript && transcribeError ? { error: transcribeError, need: transcribeNeed } : null;
  // A failed result goes before the transcript's error, and a successful one lets that error
  // through. The empty `missing` comes first in each spread so that a list in the result replaces
  // it, and the join below has an array either way.
  const failure = result && !result.ok ? { missing: [], ...result } : wordless && { missing: [], ...wordless };
  // A run that was stopped is not told as a failure. The `in` check is needed because a failure
  // built from the transcript has no `code`.
  if (!failure || ('code' in failure && failure.code === 'stopped')) return null;
  const { error, missing, need } = failure;
  const sentence = [error, ...missing].join(' ');
  // At most one of the two buttons appears. With the need 'key', somebody signed out sees "Sign
  // in" and somebody signed in sees "Add key". The need 'transcriber', or none at all, gives
  // neither, which leaves only the chat.
  const signsIn = isOut && (need === 'key' || need === 'sign_in');
  const takesKey = need !== undefined && need !== 'transcriber' && !signsIn;
  return (
    <Told
      tone="failed"
      title={sentence}
      ref={inSight}
      // Above the buttons that stay at the foot.
      className="mt-3 scroll-mb-24"
      actions={
        <>
          {signsIn && (
            <Button
              size="tool"
              kind="solid"
              data-podcast-sign-in
              onClick={() => void signInNow().catch((failure: unknown) => noteError(failure, 'sign-in'))}
            >
              Sign in
            </Button>
          )}
          {takesKey && (
            <Button size="tool" kind="solid" onClick={() => openKeyAsk({ goOn: false })}>
              Add key
            </Button>
          )}
          <Button
            size="tool"
            onClick={() => askInChat(project, `The episode could not be made: ${sentence}`, lookIntoIt)}
          >
            Ask Zibbo
          </Button>
        </>
      }
    />
  );
}
