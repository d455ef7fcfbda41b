/*
 * Looks after the macOS permissions of the latest run that works the computer. Each look at the
 * desktop stores the grants with their time, and computerUseDecision turns those, the run and its
 * record into one of four decisions. The decision picks the headline and drives the effects, which
 * may report the gap or send the request again. The records are what keep those effects from
 * repeating for a run, so they live outside the component. Setup notes are a card apart, with
 * their own memory in localStorage.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { resend } from '../../composer/send/resend.ts';
import { track } from '../../frame/reports.ts';
import { useRuns } from '../../runs/runList.ts';
import { computerUseDecision, type Decision, type Permissions, type RunRecord } from './computerUseDecision.ts';
import { DockCard } from './DockCard.tsx';

/** What a run that works the computer needs of the person. */
export function ComputerCards() {
  // Runs are searched from the end of the Map's insertion order, so the one added last wins. One
  // whose id equals its clientId is passed over, so no record is kept under that id.
  const run = useRuns(({ runs }) =>
    [...runs.values()].findLast(
      ({ abilities, clientId, id }) => id !== clientId && abilities?.includes('computer-use'),
    ),
  );
  return (
    run && (
      <>
        <ComputerSetupNotes />
        <ComputerPermissionsCard run={run} />
      </>
    )
  );
}

/** By run, for as long as the page lives. */
const useRecords = create<Record<string, RunRecord & { told?: true }>>(() => ({}));
/**
 * setState merges the top level, so other runs keep their records, and the inner spread keeps this
 * run's earlier flags: skipped noted on { told: true } leaves both. A first note spreads
 * undefined, which adds nothing.
 */
const note = (id: string, seen: RunRecord & { told?: true }) =>
  useRecords.setState((all) => ({ [id]: { ...all[id], ...seen } }));

const leads: Record<Decision, string> = {
  off: 'The agent cannot see or work your screen until macOS allows it.',
  working: 'Both are on. The agent carries on.',
  resend: 'Both are on. Your request goes again.',
  manual: 'Both are on. Send the request again.',
};
/**
 * permission is both the key into the grants and the argument of turnOn, so it has to match the
 * desktop's own names.
 */
const rows = [
  { permission: 'accessibility', name: 'Accessibility', line: 'To click and type', icon: 'select' },
  { permission: 'screen', name: 'Screen Recording', line: 'To see what it is doing', icon: 'eye' },
] as const;
/** The person grants them in another program, which tells nobody. */
const lookMs = 2_000;

function ComputerPermissionsCard({ run }: { run: AgentJob }) {
  const { computerRefusals, id } = run;
  // granted is null until the first look answers, and until then there is no decision and no card.
  // A failed look is only logged and leaves the last answer standing.
  const [{ at, granted }, setLooked] = useState<{ granted: Permissions | null; at: number }>({ granted: null, at: 0 });
  const seen = useRecords((all) => all[id]);
  const decision = granted ? computerUseDecision(run, granted, seen ?? {}, at) : undefined;
  // Unknown grants do not count as off, so the timer starts only after a look has found something
  // missing.
  const [isOff, isWorking] = [granted !== null && !(granted.accessibility && granted.screen), isLive(run)];

  // Looks at once, on each return to the window, and every 2 seconds while a permission is off.
  // When the last one is granted, isOff flips, the cleanup stops the timer, and the new pass looks
  // once without starting another. A change in computerRefusals also brings a fresh look.
  useEffect(() => {
    const look = () =>
      void desktop.computerUse.permissions().then((now) => setLooked({ granted: now, at: Date.now() }), console.warn);
    look();
    const timer = isOff ? setInterval(look, lookMs) : undefined;
    window.addEventListener('focus', look);
    return () => {
      // Without a timer this gets undefined, which clearInterval ignores.
      clearInterval(timer);
      window.removeEventListener('focus', look);
    };
  }, [computerRefusals, isOff]);

  useEffect(() => {
    // Read from the store at this moment and not from seen, so that a pass of the effect finds
    // flags noted after the last render.
    const record = useRecords.getState()[id];
    if (decision === 'off' && !record?.told) {
      note(id, { told: true });
      track('computer_permissions_missing');
    }
    // computerUseDecision gets this flag back through seen, so it can still tell, once both are
    // granted, that the run had worked without them.
    if (decision === 'off' && isWorking && !record?.offWhileWorking) note(id, { offWhileWorking: true });
    if (decision !== 'resend' || record?.resent) return;
    // Noted before the resend begins. The effect runs again whenever run is a new object, and
    // without the flag already set, the same request could go out twice.
    note(id, { resent: true });
    void resend(run);
  }, [decision, id, isWorking, run]);

  // Closing the card only hides it for this run: the effects above do not look at skipped and go
  // on.
  if (!decision || !granted || seen?.skipped) return null;
  return (
    <DockCard aria-label="Computer use permissions" data-computer-permissions={isOff ? 'off' : 'on'}>
      <div className="flex items-start gap-2">
        <p role="status" className="flex-1 font-strong">
          {leads[decision]}
        </p>
        <IconButton size="tool" label="Close" className="-mt-0.5 -mr-1" onClick={() => note(id, { skipped: true })}>
          <Icon name="close" size={13} />
        </IconButton>
      </div>
      {rows.map(({ icon, line, name, permission }) => (
        <div key={permission} className="flex items-center gap-2.5">
          <span
            data-row-icon={granted[permission] ? 'on' : 'off'}
            className="grid size-control place-items-center rounded-full bg-chosen text-ink-2 data-[row-icon=on]:bg-solid data-[row-icon=on]:text-on-solid"
          >
            <Icon name={icon} size={15} />
          </span>
          <p className="flex-1 text-tool">
            <b className="block font-strong">{name}</b>
            <span className="text-ink-2">{line}</span>
          </p>
          {granted[permission] || !('turnOn' in desktop.computerUse) ? (
            <span className="text-tool text-ink-2">{granted[permission] ? 'On' : 'Off'}</span>
          ) : (
            <Button
              kind="line"
              size="tool"
              aria-label={`Turn on ${name}`}
              onClick={() => void desktop.computerUse.turnOn(permission)}
            >
              Turn on
            </Button>
          )}
        </div>
      ))}
    </DockCard>
  );
}

const shownNotes = 'vna-computer-setup-notes';

function ComputerSetupNotes() {
  const [notes, setNotes] = useState<string[]>([]);
  useEffect(() => {
    desktop.computerUse.setupNotes().then((lines) => {
      // The notes are compared as one joined text, so the same set stays hidden on later visits,
      // while one changed line brings the whole set back.
      if (lines.length === 0 || lines.join('\n') === localStorage.getItem(shownNotes)) return;
      // Stored when the notes appear and not when they are closed, so leaving the page without
      // pressing Close also counts as having seen them.
      localStorage.setItem(shownNotes, lines.join('\n'));
      setNotes(lines);
    }, console.warn);
  }, []);
  if (notes.length === 0) return null;
  return (
    <DockCard aria-label="Computer use setup">
      {notes.map((line) => (
        <p key={line} className="select-text">
          {line}
        </p>
      ))}
      <Button kind="line" size="tool" className="self-start" onClick={() => setNotes([])}>
        Close
      </Button>
    </DockCard>
  );
}
