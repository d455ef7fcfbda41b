/*
 * Shows one line by who pays, tried in order: the plan, then a saved key, then a press that asks
 * for a key. The outer component draws nothing without an account state, and the inner one nothing
 * until the plan is known, so the offer of a key doesn't flash up before that.
 */
import IconKey from '@tabler/icons-react/icons/IconKey';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { creditNumber } from '@vantora/studio-contracts/account/credits.ts';
import type { ReactNode } from 'react';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { track } from '../../frame/reports.ts';
import { useAccount } from '../accountStore.ts';
import { usePursesNow } from '../whoPays.ts';

/** Who pays for a film that follows a reference video. */
export function PayerHint() {
  const hasServices = useAccount(({ account }) => account !== null);
  return hasServices ? <Hint /> : null;
}

function Hint() {
  const { balance, key, plan } = usePursesNow();
  const note = (at: string, words: ReactNode) => (
    <p
      data-viral-key-hint={at}
      data-agent-rest-clear
      className="mt-2.5 flex min-w-0 items-center gap-1.5 text-read text-ink-2"
    >
      {words}
    </p>
  );
  const check = <Icon name="check" size={14} className="flex-none" />;
  if (!plan) return null;
  // A plan that is on isn't enough: it must also pay the omniRef route, or the key is looked at
  // next.
  if (plan.on && plan.routes.omniRef === 'plan') {
    return note(
      'plan',
      <>
        {check}
        <span className="truncate">Paid from your plan · {creditNumber(plan.left)} left</span>
      </>,
    );
  }
  if (key?.at === 'saved' && !key.rejected) {
    return note(
      balance?.low ? 'low' : 'saved',
      <>
        <IconKey aria-hidden size={14} stroke={1.75} className="flex-none" />
        {check}
        <span className="truncate">
          Paid with your Zentrik API key
          {balance && <span className={balance.low ? 'text-waiting' : undefined}> · {balance.words}</span>}
        </span>
      </>,
    );
  }
  // A saved key that gets this far has been rejected, as a good one returned above. Without a
  // saved key this is false, and the words for a first key show.
  const isRefused = key?.at === 'saved';
  function ask() {
    track(`zentrik_key_asked:viral:${isRefused ? 'new_key' : 'none'}`);
    openKeyAsk({ from: 'viral' });
  }
  return note(
    isRefused ? 'rejected' : 'none',
    <TextButton onClick={ask}>
      {isRefused ? 'Zentrik no longer accepts your key · Replace it' : 'Unlock more capabilities with your Zentrik key'}
    </TextButton>,
  );
}
