/*
 * Tells in one line whether the plan or the person's own key pays, and shows nothing without a
 * signed-in account. That check sits in an outer component, so PayerLine doesn't read the purses
 * until somebody is signed in.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { PaidRoute } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { creditNumber } from '@vantora/studio-contracts/account/credits.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { useAccount } from '../accountStore.ts';
import { usePursesNow } from '../whoPays.ts';

/** What a request on Home may have made. */
const madeFromHome = ['image', 'video', 'avatarVideo', 'speech', 'music'] satisfies PaidRoute[];

/** Who pays for what Zentrik makes for a film that is begun here. */
export function HomeKeyLine() {
  const isSignedIn = useAccount(({ account }) => account?.state === 'signed-in');
  return isSignedIn ? <PayerLine /> : null;
}

function PayerLine() {
  const { balance, key, plan } = usePursesNow();
  const line = (at: string, words?: React.ReactNode, action?: React.ReactNode) => (
    <div data-home-key-line data-home-zentrik-key={at} className="mt-2.5 flex gap-2 text-read text-ink-2 empty:hidden">
      {words && <span className="min-w-0 truncate">{words}</span>}
      {action}
    </div>
  );
  // One route outside the plan is enough to pass this by: with music not on the plan and the other
  // four on it, the key lines below decide.
  if (plan?.on && madeFromHome.every((route) => plan.routes[route] === 'plan')) {
    return line('plan', `Zentrik media is paid from your plan · ${creditNumber(plan.left)} left`);
  }
  // Without both a known plan and a saved key there are no words to show. The div still stands
  // with its mark, and the empty:hidden class takes it out of sight.
  if (!plan || !key || key.at !== 'saved') return line('empty');
  if (key.rejected) {
    return line(
      'rejected',
      'Zentrik no longer accepts your saved API key',
      <TextButton onClick={() => openKeyAsk({ from: 'home' })}>Replace key</TextButton>,
    );
  }
  return line(
    balance?.low ? 'low' : 'saved',
    <>
      Zentrik media is paid with your Zentrik API key
      {balance && <span className={balance.low ? 'text-waiting' : undefined}> · {balance.words}</span>}
    </>,
  );
}
