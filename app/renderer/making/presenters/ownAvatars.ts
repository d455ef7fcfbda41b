/*
 * Holds the person's own avatars for the whole app, and the one open question for a new avatar.
 * `followOwnAvatars` fills the first store and reads again on avatar or account changes until its
 * returned function is called. `askForAvatar` puts a callback into the second store, and whoever
 * calls that settles the waiting promise.
 */
import type { Avatar } from '@vantora/studio-contracts/bridge/areas/avatars.ts';
import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { create } from 'zustand';
import { noteError } from '../../frame/reports.ts';

type Answer = Awaited<ReturnType<typeof desktop.avatars.list>>;

/** The person's own avatars, newest first; undefined until they are known. */
export const useOwnAvatars = create<{ answer: Answer | undefined }>(() => ({ answer: undefined }));

/**
 * Both an unknown answer and one without avatars give an empty list.
 */
export const avatarsIn = (answer: Answer | undefined): readonly Avatar[] =>
  answer && 'avatars' in answer ? answer.avatars : [];

export function followOwnAvatars(): () => void {
  let latest = 0;
  const read = () => {
    const mine = ++latest;
    desktop.avatars.list().then(
      (answer) => mine === latest && useOwnAvatars.setState({ answer }),
      (failure: unknown) => noteError(failure, 'ownAvatars'),
    );
  };
  read();
  const stops = [desktop.avatars.onChanged(read), desktop.account.onEvent(read)];
  return () => {
    // An answer still on its way no longer matches and is dropped.
    latest++;
    for (const stop of stops) stop();
  };
}

type AvatarReference = ReferenceOf<'avatar'>;

/** Somebody wants a new one; `answer` ends the question. */
export const useAvatarAsk = create<{ answer: ((avatar: AvatarReference | null) => void) | null }>(() => ({
  answer: null,
}));

/** Null: the person has given up. */
export const askForAvatar = (): Promise<AvatarReference | null> =>
  new Promise((settle) => {
    // Ends an earlier question with null, so its caller isn't left waiting. It must come first, as
    // that answer also empties the store.
    useAvatarAsk.getState().answer?.(null);
    useAvatarAsk.setState({
      answer(avatar) {
        useAvatarAsk.setState({ answer: null });
        settle(avatar);
      },
    });
  });
