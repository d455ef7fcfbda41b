import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { create } from 'zustand';
import { isKeyAsked } from '../frame/keyAsk.ts';
import { noteError } from '../frame/reports.ts';
import { accountNow, useAccount } from './accountStore.ts';

/** A sign-in that this page waits for. */
export interface SignInAsk {
  /** What the person wants to do, as a verb: "share your film". Nothing where they pressed "Sign in" itself. */
  purpose: string | undefined;
  at: 'asking' | 'starting' | 'under-way' | 'not-started';
  answered: Promise<boolean>;
  answer: (signedIn: boolean | Promise<never>) => void;
}

/** One that is over stays until the next: its dialog fades with the words that it had. */
export const useSignInAsk = create<{ ask?: SignInAsk; isOpen: boolean }>(() => ({ isOpen: false }));
const openAsk = () => {
  const { ask: last, isOpen } = useSignInAsk.getState();
  return isOpen ? last : undefined;
};

/**
 * For the first press that needs the account: asks the person to sign in, and answers whether they have, so that the press
 * goes on by itself: `if (await signInFor('share your film')) share()`. Whoever asks meanwhile waits for the same answer.
 * Where there is nobody to sign in to, the press goes on as it is.
 */
export function signInFor(purpose: string): Promise<boolean> {
  return ask(purpose);
}

/** A dialog asks on the way to something paid: what the person was doing waits under it, open as it is. */
export const isAskedFirst = (): boolean => isKeyAsked() || useSignInAsk.getState().isOpen;

/** The person wants to sign in. Fails where that cannot even begin. */
export async function signInNow(): Promise<boolean> {
  const answered = ask(undefined);
  if (openAsk()?.at === 'asking') void beginSignIn();
  return answered;
}

function ask(purpose: string | undefined): Promise<boolean> {
  const account = accountNow();
  if (!account || account.state === 'signed-in') return Promise.resolve(true);
  const asked = openAsk();
  if (asked) return asked.answered;
  let answer: SignInAsk['answer'] = () => undefined;
  const answered = new Promise<boolean>((settle) => (answer = settle));
  useSignInAsk.setState({ ask: { purpose, at: 'asking', answered, answer }, isOpen: true });
  return answered;
}

const moveTo = (at: SignInAsk['at']) =>
  useSignInAsk.setState(({ ask: asked }) => (asked ? { ask: { ...asked, at } } : {}));

export async function beginSignIn(): Promise<void> {
  moveTo('starting');
  try {
    await desktop.account.signIn();
    moveTo('under-way');
    hear(accountNow());
  } catch (failure) {
    noteError(failure, 'signIn');
    if (openAsk()?.purpose) moveTo('not-started');
    else end(Promise.reject(failure as Error));
  }
}

function end(answer: boolean | Promise<never>) {
  const asked = openAsk();
  useSignInAsk.setState({ isOpen: false });
  asked?.answer(answer);
}

export function giveUpSignIn(): void {
  const hasBegun = openAsk()?.at !== 'asking';
  end(false);
  if (hasBegun) desktop.account.cancelSignIn().catch((failure: unknown) => noteError(failure, 'cancelSignIn'));
}

/** A sign-in in another window counts as well; one that was called off there leaves nothing to wait for. */
function hear(account: AccountState | null) {
  if (account?.state === 'signed-in') end(true);
  else if (account?.state === 'signed-out' && openAsk()?.at === 'under-way') end(false);
}

/** A page in a browser's tab, which can open the sign-in beside it. */
export const isInBrowser = () => !('reveal' in desktop.projects);
const linkOf = (account: AccountState | null) => (account && 'link' in account ? account.link : undefined);

export const followSignIns = (): (() => void) =>
  useAccount.subscribe(({ account }, { account: before }) => {
    hear(account);
    const link = linkOf(account);
    // The press that began it lets its page open another one for a few seconds.
    if (link && link !== linkOf(before) && isInBrowser() && navigator.userActivation.isActive)
      window.open(link, '_blank', 'noopener');
  });
