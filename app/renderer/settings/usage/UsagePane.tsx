/*
 * Opens with the credits that are left and puts the history of spending beneath. Only a signed-in
 * account gets that far, and both halves wait until the subscription has been read or has failed.
 * They share one figure: the history reports what the billing period came to, and the headline
 * turns it into a bar. Until that report, credits that are left show without one.
 */
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { useEffect, useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { useMakerPages } from '../../account/paying/makerPages.ts';
import { usePursesNow } from '../../account/whoPays.ts';
import { forgetCharges } from './readUsage.ts';
import { UsageHistory } from './UsageHistory.tsx';
import { figure, videoFor, type Viewer } from './usageWords.ts';

interface Billing {
  hasPeriod: boolean;
  renewsAt?: string;
  canManage: boolean;
}

/** How much is left, where the rest went, and charge by charge. */
export function UsagePane() {
  const account = useAccount((state) => state.account);
  if (account?.state !== 'signed-in')
    return <p className="border-t border-line py-[13px] text-ink-2">Sign in to see where your credits went.</p>;
  // Nothing of one workspace is left over for the next.
  return <Usage key={`${account.email} ${account.space?.space_id}`} person={account} />;
}

function Usage({ person }: { person: Viewer }) {
  const billing = useBilling();
  const [spent, setSpent] = useState<number>();
  // The function itself is the cleanup, so it runs when the page closes and when the key changes.
  // Charges kept for one account or workspace are thereby forgotten before they could show in
  // another.
  useEffect(() => forgetCharges, []);
  if (!billing) return <p className="animate-late border-t border-line py-[13px] text-ink-2">Reading your usage…</p>;
  return (
    <div data-usage="page">
      <CreditsLeft billing={billing} spent={spent} />
      <UsageHistory hasPeriod={billing.hasPeriod} canManage={billing.canManage} viewer={person} onSpent={setSpent} />
    </div>
  );
}

function useBilling(): Billing | undefined {
  const [billing, setBilling] = useState<Billing>();
  useEffect(() => {
    let isHere = true;
    // An answer that arrives after the page has gone is dropped.
    const keep = (read: Billing) => isHere && setBilling(read);
    // A failure settles the billing too, with no period and no right to manage. Otherwise the page
    // would go on saying that it is reading, and the history would never be drawn.
    desktop.billing.subscription().then(
      ({ can_manage: canManage, subscription }) => {
        const renewsAt = subscription?.renews_at;
        // A renewal time that is no string leaves the key out, and the headline then names no day.
        keep({ canManage, hasPeriod: Boolean(subscription), ...(typeof renewsAt === 'string' && { renewsAt }) });
      },
      // The history itself says what is wrong.
      () => keep({ canManage: false, hasPeriod: false }),
    );
    return () => void (isHere = false);
  }, []);
  return billing;
}

const dayOf = (time: string) => new Date(time).toLocaleDateString('en-GB', { day: 'numeric', month: 'long' });

interface CreditsLeftProps {
  billing: Billing;
  /** In this period, once that is known. */
  spent: number | undefined;
}

function CreditsLeft({ billing: { renewsAt }, spent }: CreditsLeftProps) {
  const pages = useMakerPages();
  const { balance, plan } = usePursesNow();
  // Without the pages there is nowhere to link to, so the button is left out.
  const add = pages && <ExternalLinkButton href={pages.credits}>Add credits</ExternalLinkButton>;
  // A plan that is not on counts as unknown, which is something other than 0 credits left.
  const left = plan?.on ? plan.left : undefined;
  // A balance on one's own key takes over when the plan is unknown or used up. Without such a
  // balance an unknown plan shows nothing at all, while a used-up one goes on to the headline that
  // says so.
  if (left === undefined || (left <= 0 && balance)) {
    if (!balance) return null;
    return <Headline title="Paid with your own key" line={`${balance.words} on it.`} />;
  }
  const until = renewsAt && dayOf(renewsAt);
  // With 300 left and 100 spent the share is 300 / 400, so the bar is filled to 75%. The least
  // divisor of 1 covers the case where both are 0.
  const share = spent === undefined ? undefined : left / Math.max(1, left + spent);
  const buys = videoFor(left);
  // Whatever is not known falls out, so the line can hold both parts, one of them or none, with a
  // comma only between two.
  const lines = [until && `until ${until}`, buys && `enough for ${buys}`].filter(Boolean).join(', ');
  return left > 0 ? (
    <Headline title={`${figure(left)} credits left`} line={lines} share={share}>
      {add}
    </Headline>
  ) : (
    <Headline
      title="No credits left"
      line={`${until ? `New ones come on ${until}. ` : ''}Cutting, exporting and your own agents go on.`}
      share={0}
    >
      {add}
    </Headline>
  );
}

interface HeadlineProps {
  title: string;
  line?: string | undefined;
  /** What is left of all there was, from 0 to 1. */
  share?: number | undefined;
  children?: React.ReactNode;
}

function Headline({ children, line, share, title }: HeadlineProps) {
  // A share of 0 still draws the empty track. Only an undefined one leaves the bar out.
  return (
    <>
      <div className="flex items-center gap-5">
        <div className="flex-1">
          <h2 className="cut-wide figures text-title">{title}</h2>
          <p className="text-read text-ink-2">{line}</p>
        </div>
        {children}
      </div>
      {share !== undefined && (
        <div aria-hidden className="mt-3 h-1 overflow-hidden rounded-[2px] bg-line-strong">
          <i className="block h-full bg-ink-2" style={{ width: `${share * 100}%` }} />
        </div>
      )}
    </>
  );
}
