/*
 * Gathers what is known about agents, folders, notices, the guide and chat apps, and has
 * `setupRows` turn it into rows. These are shown in three groups: what work waits for, what else
 * is there, and agents not installed, folded away. Some facts come from stores, while three are
 * asked of the bridge by `read`, once at the start and again after each action of a row. A fact
 * not yet known is undefined, and its row is left out or shown without it.
 */
import { Fold } from '@vantora/kit/controls/Fold.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useCallback, useEffect, useState } from 'react';
import { followAgents, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { useAppearance } from '../../frame/appearance/appearanceStore.ts';
import { useFound } from '../../home/found/foundStore.ts';
import { ForgetGitRow } from './ForgetGitRow.tsx';
import { useConnectionStatus } from '../connections/useConnectionStatus.ts';
import { SetupLine } from './SetupLine.tsx';
import { type SetupRow, setupRows } from './setupRows.ts';

/**
 * Taken from the parameter of `setupRows`, so the possible answers are written down in one place.
 */
type Notices = Parameters<typeof setupRows>[0]['notices'];

/** All that can still be turned on; what work waits for comes first. */
export function SetupList() {
  const agents = useAgentChoice((choice) => choice.engines);
  const search = useFound((found) => found.search);
  const { status } = useConnectionStatus();
  const [access, setAccess] = useState<'auto' | 'full'>();
  const [notices, setNotices] = useState<Notices>();
  const { visible } = useAppearance().presence;
  const [hasGuide, setGuide] = useState(false);
  // The function is itself the effect, so what it returns is taken as the cleanup. The empty list
  // makes it run on mounting, not on each render.
  useEffect(followAgents, []);
  // Must stay the same function between renders, because the effect below depends on it. A new one
  // each time would ask again after each render, and the answers cause renders themselves.
  const read = useCallback(() => {
    // The three questions are independent: one that fails is logged and leaves its old value, and
    // the others still arrive.
    desktop.agent.access().then(setAccess, console.warn);
    // Where the bridge has no such method `hasGuide` stays false, the guide is passed on as
    // undefined, and its row does not appear. The notices below work in the same way.
    if ('possible' in desktop.presence) desktop.presence.possible().then(setGuide, console.warn);
    if ('answer' in desktop.notifications) desktop.notifications.answer().then(setNotices, console.warn);
  }, []);
  useEffect(read, [read]);

  // A refused folder counts as not searched: 0 unsearched and 1 refused gives false, and the row
  // keeps its "Allow". Of the chat apps just the connected ones are counted.
  const rows = setupRows({
    ...{ access, agents, notices },
    guide: hasGuide ? visible : undefined,
    foldersSearched: search ? search.unsearched.length + search.refused.length === 0 : undefined,
    chatApps: status && Object.values(status.states).filter((state) => state === 'connected').length,
  });
  const needed = rows.filter(({ needs }) => needs);
  // Also takes the rows that say nothing about `needs`. Both filters keep the order of
  // `setupRows`.
  const others = rows.filter(({ needs }) => !needs);
  // Taken from `others`, so an agent that work waits for stays at the top even when it is not
  // installed. Custom agents are not folded away either.
  const absent = others.filter(({ agent }) => agent && !agent.installed && !agent.custom);
  // Each call makes a list of its own, and keys hold just within one list. A row that moves from
  // one group to another is mounted anew and starts without its earlier problem or opened button.
  const list = (shown: SetupRow[]) => (
    <ul>
      {shown.map((row) => (
        <SetupLine key={row.id} row={row} onDone={read} />
      ))}
    </ul>
  );
  // This block is no `SettingRow`, so it sets `data-setting` itself, with the key that the table
  // has for it. In the badge a count of 0 gives way to the check mark.
  return (
    <section aria-labelledby="setup-title" data-setting="setup" className="pt-8">
      <h2 id="setup-title" className="cut-wide mb-3 flex items-center gap-2.5 text-title">
        <span
          aria-hidden
          className="figures grid size-6 place-items-center rounded-full bg-solid text-tool text-on-solid"
        >
          {needed.length || <Icon name="check" size={14} />}
        </span>
        {heading(needed.length)}
      </h2>
      {list(needed)}
      {needed.length > 0 && <h3 className="border-t border-line pt-6 pb-2 text-ink-2">Also available</h3>}
      {list(others.filter((row) => !absent.includes(row)))}
      {absent.length > 0 && (
        <Fold
          className="border-t border-line py-2"
          label={`${absent.length} more ${absent.length === 1 ? 'agent' : 'agents'}`}
        >
          {list(absent)}
        </Fold>
      )}
      <ForgetGitRow />
    </section>
  );
}

/**
 * 0 gives "Ready to work", 1 gives "One thing needs you", 3 gives "3 things need you".
 */
function heading(count: number): string {
  if (count === 0) return 'Ready to work';
  return count === 1 ? 'One thing needs you' : `${count} things need you`;
}
