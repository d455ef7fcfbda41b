/*
 * Turns a list of runs into the menu's entries, without reading or changing anything itself. The
 * runs are sorted, split into those that need the person, those at work and recent ones, and cut
 * to a common limit; each then becomes an entry whose form depends on its state. What an entry
 * does is left to the callbacks in the parts, and the time comes in as now, so the same input
 * gives the same menu.
 */
import type { MenuItem } from '@vantora/shell/types.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState, needsPerson } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';

type TrayRun = Pick<
  AgentJob,
  'id' | 'status' | 'projectPath' | 'startedAt' | 'ranAt' | 'endedAt' | 'activity' | 'question' | 'expiredQuestion'
> &
  Pick<AgentJob, 'plan' | 'chatOffer' | 'failure' | 'dismissed'>;

export interface TrayMenuParts {
  runs: readonly TrayRun[];
  now: Epoch;
  nameOf: (project: Folder) => string;
  isUnseen: (project: Folder) => boolean;
  isAsleep: (project: Folder) => boolean;
  pictureOf: (project: Folder) => Uint8Array | undefined;
  /** Shows the project at that run; with `retry` its request is sent once more. */
  open: (project: Folder, run: string, options?: { retry: true }) => void;
  stop: (run: string) => void;
  newVideo: () => void;
  newVideoKey?: string | undefined;
  showAll: () => void;
  showApp: () => void;
  /** One that is ready to be installed; its version may be unknown. */
  update?: { version: string; install: () => void } | undefined;
  quit: () => void;
}

const mostShown = 8;
/**
 * One hour. A run that has been seen leaves the recent group once its end, or its start if it has
 * no end, lies this far back.
 */
const recentMs = 3_600_000;
const separator: MenuItem = { kind: 'separator' };

/**
 * The ellipsis counts towards the limit: 'Reading files' cut to 8 keeps 7 characters and becomes
 * 'Reading…'.
 */
const cut = (text: string, most: number) => (text.length > most ? `${text.slice(0, most - 1).trimEnd()}…` : text);

/**
 * Rounds down and knows no unit above hours: 59 999 ms is less than a minute, 90 minutes are '1 h'
 * and two days are '48 h'.
 */
function span(ms: number): string {
  const minutes = Math.floor(ms / 60_000);
  if (minutes < 1) return 'less than a minute';
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h`;
}

function statusOf(run: TrayRun, now: Epoch): string {
  const ago = `${span(now - (run.endedAt ?? run.startedAt))} ago`;
  // These tests come before the switch, so an ended run that left a question says so, whatever its
  // job state would say.
  if (!isLive(run)) {
    // However it ended, this is what it left for the person.
    if (run.expiredQuestion) return `Asked you a question · ${ago}`;
    if (needsPerson(run, true)) return `Needs you · ${ago}`;
  }
  switch (jobState(run)) {
    case 'asking':
      return 'Asks you a question';
    case 'waiting':
    case 'queued':
      return `Queued · ${span(now - run.startedAt)}`;
    case 'working':
      // Time at work counts from ranAt where it is set and otherwise from the start, while a
      // queued run counts from its start.
      return `${cut(run.activity || 'Working', 30)} · ${span(now - (run.ranAt ?? run.startedAt))}`;
    case 'failed':
      return `Hit a problem · ${ago}`;
    case 'stopped':
      return `Stopped · ${ago}`;
    case 'done':
      return `Ready · ${ago}`;
  }
}

/** The person's runs by what they need, and the ways into the app. */
export function trayMenu(parts: TrayMenuParts): MenuItem[] {
  const { runs, now, isUnseen, isAsleep, nameOf, pictureOf, open, stop, newVideoKey, update } = parts;
  // The sorting makes a new array and leaves the caller's as it was. The filters below keep its
  // order, so every group lists the newest start first.
  const latest = runs.toSorted((a, b) => b.startedAt - a.startedAt);
  const asks = (run: TrayRun) => jobState(run) === 'asking';
  const working = latest.filter((run) => isLive(run) && !asks(run));
  // A run that asks belongs here even if its project is seen or asleep. One that has ended must be
  // unseen, awake and in need of the person.
  const needs = latest.filter(
    (run) =>
      asks(run) || (!isLive(run) && isUnseen(run.projectPath) && !isAsleep(run.projectPath) && needsPerson(run, false)),
  );
  // Takes what neither group above has, if it is unseen or ended within the hour. An unseen run
  // that has ended in a sleeping project thus lands here and not under those that need the person.
  const recent = latest.filter(
    (run) =>
      !working.includes(run) &&
      !needs.includes(run) &&
      (isUnseen(run.projectPath) || now - (run.endedAt ?? run.startedAt) < recentMs),
  );
  // The limit runs across the groups in this order. With 3 that need the person, 4 at work and 5
  // recent, the first two groups are shown whole and one recent run is left.
  const shown = new Set([...needs, ...working, ...recent].slice(0, mostShown));

  function item(run: TrayRun): MenuItem {
    const question = (run.question ?? run.expiredQuestion)?.items[0]?.question;
    const picture = pictureOf(run.projectPath);
    const show = () => open(run.projectPath, run.id);
    const stopping: MenuItem[] = isLive(run) ? [{ label: 'Stop', pick: () => stop(run.id) }] : [];
    const asked: MenuItem[] = question ? [{ label: cut(question, 60), enabled: false }] : [];
    const label = `${nameOf(run.projectPath)}: ${statusOf(run, now)}`;
    // Label and picture of this entry; inside item the name hides the outer set of runs.
    const shown = { label, ...(picture && { icon: picture }) };
    // A question or a live run gets a submenu. The question's text stands there as a disabled
    // line, and only a live run can be stopped.
    if (question || isLive(run)) {
      return {
        ...shown,
        items: [...asked, { label: question ? 'Answer in Vantora…' : 'Open', pick: show }, ...stopping],
      };
    }
    // Other ended runs open at a click. A failed one offers a new try first, which opens the run
    // with retry set.
    if (jobState(run) !== 'failed') return { ...shown, pick: show };
    const again = { label: 'Try again', pick: () => open(run.projectPath, run.id, { retry: true }) };
    return { ...shown, items: [again, { label: 'Open', pick: show }] };
  }
  // A group whose runs all fell to the limit loses its header too.
  const group = (label: string, list: TrayRun[]): MenuItem[] => {
    const seen = list.filter((run) => shown.has(run));
    return seen.length ? [{ kind: 'header', label }, ...seen.map(item)] : [];
  };

  // The counts take in runs that the limit hides. A count of 0 is falsy and drops out, so 0 and 2
  // give '2 working', and two zeros give the sentence for no agent.
  const counts = [needs.length && `${needs.length} need you`, working.length && `${working.length} working`];
  return [
    { label: counts.filter(Boolean).join(', ') || 'No agent is working', enabled: false },
    ...group('Needs you', needs),
    ...group('Working', working),
    ...group('Recent', recent),
    ...(needs.length + working.length + recent.length > mostShown
      ? [{ label: 'Show all in Vantora…', pick: parts.showAll }]
      : []),
    separator,
    { label: 'New video…', pick: parts.newVideo, ...(newVideoKey && { key: newVideoKey, keyShownOnly: true }) },
    { label: 'Open Vantora', pick: parts.showApp },
    separator,
    ...(update
      ? [{ label: `Restart to update${update.version && ` to ${update.version}`}`, pick: update.install }]
      : []),
    { label: 'Quit Vantora', key: 'CommandOrControl+Q', keyShownOnly: true, pick: parts.quit },
  ];
}
