/*
 * Shows what was spent in a period as a chart, as groups and as a list of charges. The outer
 * component owns the period and a turn counter, and both make up the key of the inner one, so a
 * new period or a refresh mounts it afresh and drops the picked day and the grouping. The inner
 * one loads the sums and reports upward: what the period came to, that there is no billing cycle,
 * or that its figures have grown old. A picked day narrows the list of charges, while chart and
 * groups keep to the whole period.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import type { UsageQuery } from '@vantora/studio-contracts/bridge/areas/billing.ts';
import { useEffect, useState } from 'react';
import { relativeTime } from '../../frame/relativeTime.ts';
import { ChargeList } from './ChargeList.tsx';
import { DayChart } from './DayChart.tsx';
import { forgetCharges, hasNoCycle, isUsageOff, useUsageSums } from './readUsage.ts';
import { type Grouping, groupLabels, UsageGroups } from './UsageGroups.tsx';
import { daysBetween, tz } from './usageSums.ts';
import { figure, shortDay, type Viewer } from './usageWords.ts';

type Period = UsageQuery['period'];

const periodLabels: Record<Period, string> = { current: 'This period', '30d': '30 days' };
/** After which figures are read anew for whoever comes back to them. */
const staleMs = 5 * 60_000;

interface UsageHistoryProps {
  /** Whether there is a billing period to show. */
  hasPeriod: boolean;
  canManage: boolean;
  viewer: Viewer;
  /** What this billing period comes to. */
  onSpent: (credits: number) => void;
}

/** Where the credits went: by day, by kind or member, and charge by charge. */
export function UsageHistory({ canManage, hasPeriod, onSpent, viewer }: UsageHistoryProps) {
  const [wanted, setWanted] = useState<Period>('current');
  // Only ever turned on. From then on the billing period is no longer offered, and the 30 days are
  // shown instead.
  const [noCycle, setNoCycle] = useState(false);
  const [turn, setTurn] = useState(0);
  // Set by a renewal that came from age alone, so that further returns to the window do not bring
  // another. A press on Refresh or a change of period allows one again.
  const [isRenewed, setRenewed] = useState(false);
  const periods: Period[] = hasPeriod && !noCycle ? ['current', '30d'] : ['30d'];
  // What was wanted may not be on offer. The 30 days then stand in without changing the wish, so
  // the billing period comes back by itself if it is offered later.
  const period = periods.includes(wanted) ? wanted : '30d';
  // The charges are forgotten before the turn goes up, because the new turn mounts the history
  // again and that reads them.
  function refresh() {
    forgetCharges();
    setTurn(turn + 1);
  }
  return (
    <section aria-label="Where your credits went" data-usage="history" className="pt-8">
      <History
        key={`${period} ${turn}`}
        period={period}
        canManage={canManage}
        viewer={viewer}
        onSpent={onSpent}
        onNoCycle={() => setNoCycle(true)}
        onStale={() => {
          if (isRenewed) return;
          setRenewed(true);
          refresh();
        }}
        onRefresh={() => {
          setRenewed(false);
          refresh();
        }}
        choice={
          periods.length > 1 && (
            <Segmented
              label="Period"
              value={period}
              options={periods.map((value) => ({ value, label: periodLabels[value] }))}
              onChange={(next) => {
                setRenewed(false);
                setWanted(next);
              }}
            />
          )
        }
      />
    </section>
  );
}

interface HistoryProps extends Pick<UsageHistoryProps, 'canManage' | 'onSpent' | 'viewer'> {
  period: Period;
  choice: React.ReactNode;
  onNoCycle: () => void;
  onStale: () => void;
  onRefresh: () => void;
}

function History({ canManage, choice, onNoCycle, onRefresh, onSpent, onStale, period, viewer }: HistoryProps) {
  const { again, state } = useUsageSums({ period, tz });
  const [grouping, setGrouping] = useState<Grouping>('family');
  const [day, setDay] = useState<string>();
  const { at, head, sums } = state;
  const why = at === 'failed' ? state.why : undefined;
  const isCycleless = why !== undefined && hasNoCycle(why);
  // Runs after each render, as the callback is a new one each time. Repeating it is harmless to
  // the parent's state: setting true once more changes nothing, so this does not go round in
  // circles.
  useEffect(() => {
    if (isCycleless) onNoCycle();
  });
  // Only the complete sum of the billing period is told upward. A sum still being loaded, or that
  // of the 30 days, would give a wrong share of what is left. A sum of 0 is passed on as well.
  const spent = at === 'loaded' && period === 'current' ? sums.credits : undefined;
  useEffect(() => {
    if (spent !== undefined) onSpent(spent);
  }, [onSpent, spent]);
  const loadedAt = at === 'loaded' ? state.loadedAt : undefined;
  // Set up anew after each render, so that the listener calls the latest onStale. An older one
  // would still hold the turn and the renewal flag of its own render.
  useEffect(() => {
    if (loadedAt === undefined) return;
    // Age is looked at only when the window gets the focus back. Figures loaded 4 minutes ago
    // stay, those from 6 minutes ago are read again.
    const look = () => Date.now() - loadedAt > staleMs && onStale();
    window.addEventListener('focus', look);
    return () => window.removeEventListener('focus', look);
  });

  const isWorkspace = head?.scope === 'workspace';
  // With fewer than two members the rows go by kind, even if members were chosen before, since the
  // menu to change it back is not drawn then.
  const shownGrouping = sums.members.size > 1 ? grouping : 'family';
  // A day without charges can be picked but has no entry in the sums. Its chip then shows the day
  // without credits.
  const ofDay = day === undefined ? undefined : sums.days.get(day);
  // Two failures raise no alert here: usage being switched off, which the list of charges words
  // itself, and a missing cycle, after which the parent moves to the 30 days. The list gets a
  // viewer only in a workspace, because elsewhere all charges are that person's own.
  return (
    <>
      <header className="flex items-center gap-3">
        <h2 className="cut-wide figures flex-1 text-title">
          {at === 'loaded' && sums.credits > 0 ? `Where ${figure(sums.credits)} went` : 'Where your credits went'}
        </h2>
        {sums.members.size > 1 && (
          <DropdownMenu
            aria-label="Group by"
            align="end"
            trigger={
              <Button data-usage="group-by">
                By <b className="-ml-0.5 font-strong">{groupLabels[grouping]}</b>
                <Icon name="chevronDown" size={12} />
              </Button>
            }
          >
            <MenuRadioGroup
              value={grouping}
              onChange={setGrouping}
              options={[
                { value: 'family', label: 'Kind' },
                { value: 'member', label: 'Member' },
              ]}
            />
          </DropdownMenu>
        )}
        {choice}
      </header>
      {why !== undefined && !isUsageOff(why) && !isCycleless && (
        <p role="alert" className="flex items-center gap-3 py-3 text-read text-failed">
          {why}
          <Button kind="line" onClick={again}>
            Try again
          </Button>
        </p>
      )}
      {head && sums.count > 0 && (
        <>
          <DayChart days={daysBetween(head.window.start, head.as_of, tz)} sums={sums} picked={day} onPick={setDay} />
          <UsageGroups sums={sums} before={at === 'loaded' ? state.before : undefined} grouping={shownGrouping} />
        </>
      )}
      <div className="mt-8 flex items-center gap-3">
        <h2 className="cut-wide text-title">{isWorkspace ? 'Charges in this workspace' : 'Your charges'}</h2>
        {day !== undefined && (
          <button
            type="button"
            aria-label={`Show every day, not only ${shortDay(day)}`}
            onClick={() => setDay(undefined)}
            className="flex h-tool items-center gap-1 rounded-pill bg-chosen px-2.5 text-tool hover:bg-press"
          >
            {shortDay(day)}
            {ofDay && <span className="figures text-ink-2">{figure(ofDay.credits)} credits</span>}
            <Icon name="close" size={12} />
          </button>
        )}
        <span className="flex-1 text-right text-read text-ink-3">
          {loadedAt !== undefined && `Updated ${relativeTime(loadedAt)}`}
        </span>
        <Button busy={at === 'loading'} onClick={onRefresh}>
          {at === 'loading' ? 'Reading' : 'Refresh'}
        </Button>
      </div>
      {isWorkspace && canManage && (
        <p className="pb-2 text-read text-ink-2">
          Charges made in a sub-workspace show when you open Usage from that sub-workspace.
        </p>
      )}
      <ChargeList
        listing={{ period, tz, ...(day !== undefined && { day }) }}
        viewer={isWorkspace ? viewer : undefined}
      />
    </>
  );
}
