/*
 * Wires the desktop overlay to the rest of the app. Focus, the guide's switch and run events
 * become presence events; `hear` folds them into `state`, and a change queues `show`, which opens,
 * fills or hides the window. What the page draws is put together by `view` from `state`, `told`,
 * `target` and the updater, and sent by `tellView`. Calls from the overlay's page come in through
 * the handlers and go to the window, the composer or the main window.
 */
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { presenceBridge } from '@vantora/studio-contracts/bridge/areas/presence.ts';
import type { presenceOverlayBridge, PresenceView } from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { basename, join } from 'node:path';
import type { Host } from '../../host.ts';
import { projectsOf } from '../../projects/projectService.ts';
import { runsOf } from '../../runs/runService.ts';
import { updatesOf } from '../../updates/updateService.ts';
import { endOf, questionOf } from '../notices/runWords.ts';
import { createComposeActions } from './composeActions.ts';
import { createPresenceStills } from './presenceStills.ts';
import { guideOnDesktop } from './guideOnDesktop.ts';
import {
  hasLine,
  initialPresenceState,
  isPresenceVisible,
  nextPresenceState,
  type PresenceEvent,
} from './presenceState.ts';
import { createPresenceWindow } from './presenceWindow.ts';

/** An agent at work tells of itself many times a second. */
const pauseMs = 500;

/** Zibbo on the desktop: while the person works elsewhere, he tells above their other windows what agents do. */
export function installPresence(host: Host): void {
  const { cleanup, emit, handlers, mainWindow, paths, quit, shell } = host;
  const { table } = runsOf(host);
  const { open, recents } = projectsOf(host);
  const { updater } = updatesOf(host);
  const guide = guideOnDesktop(host);
  const overlay = createPresenceWindow({
    shell,
    file: join(paths.data, 'zibbo.json'),
    // `overlay` is read when the side changes, by which time the constant is set.
    turned: (side) => overlay.current && emit('presence:side', side, overlay.current),
  });
  const stills = createPresenceStills(host, (picture) => {
    if (overlay.current) emit('presence:frame', picture, overlay.current);
  });
  let state = initialPresenceState;
  /** The run that he tells of, or has told of last. */
  let told: JobFacts | undefined;
  // The project shown in the main window, under a token that the overlay sends back with its
  // words.
  let target: { token: string; projectPath: string; name: string } | undefined;
  let isAppHidden = false;
  // The tail of the queue of `show` calls. Failures are caught on it, so one that fails doesn't
  // block those behind it.
  let turn = Promise.resolve();
  let soon: NodeJS.Timeout | undefined;

  function hear(event: PresenceEvent) {
    const next = nextPresenceState(state, event);
    // The reducer hands back the same object when nothing changes, so comparing identity is enough
    // to spare a refresh.
    if (next === state) return;
    state = next;
    refresh();
  }

  /** One after the other: a window that is still opening cannot be hidden yet. */
  function refresh() {
    turn = turn.then(show).catch((failure: unknown) => noteError(failure, 'presence'));
  }

  // Reads the state when its turn comes, not when it was queued. After several quick events the
  // last call settles on the newest state.
  async function show() {
    const isVisible = isPresenceVisible(state) && shell.can('overlay') && !isAppHidden && !quit.begun;
    if (!isVisible) {
      stills.stop();
      return overlay.hide();
    }
    // He comes with the first thing that he has to say.
    if (!overlay.current && !hasLine(state) && !update()) return;
    // Has to finish before the view is told, since `tellView` sends nothing while there is no
    // window.
    await overlay.show();
    // A page that has opened just now may have asked before its window was known.
    tellView();
    // `state.running` is false both while a run asks and after it has ended, so in those cases the
    // stills stop after a few pictures instead of going on.
    if (told && hasLine(state)) stills.follow(told.projectPath, state.running);
    else stills.stop();
  }

  // The version of an update that is available and not yet seen, otherwise null. It can bring him
  // up without any run to tell of.
  function update() {
    const status = updater?.status;
    return status?.state === 'available' && updater?.isUnseen ? status.version : null;
  }

  function tellView() {
    // Whatever a waiting timer would have told is told now. Clearing `soon` also lets the next job
    // event set a new timer.
    clearTimeout(soon);
    soon = undefined;
    const window = overlay.current;
    if (!window) return;
    emit('presence:side', overlay.side, window);
    if (guide.look) emit('presence:meta', guide.look, window);
    emit('presence:view', view(), window);
  }

  function view(): PresenceView {
    // Running shows the activity, or "Working" where there is none. Asking leaves this undefined,
    // so the line falls to the question, and after the end to the closing words.
    const working = told && state.running ? told.activity || 'Working' : undefined;
    const line = told && hasLine(state) ? (working ?? (state.asking ? questionOf(told) : endOf(told).body)) : null;
    return {
      line,
      running: state.running,
      since: state.running ? (told?.ranAt ?? told?.startedAt ?? null) : null,
      update: update(),
      target: target ? { token: target.token, name: target.name } : null,
    };
  }

  function hearJob(job: JobFacts) {
    if (job.kind !== 'run') return;
    // Looks at the whole table, not just at the job of this event, because another run may matter
    // more.
    const live = table.all().filter((one) => one.kind === 'run' && isAtWork(one));
    // Whoever asks comes first, then who began last.
    const asking = live.findLast((one) => jobState(one) === 'asking');
    // With A and B at work he tells of B, the later one. When A asks he turns to A, and when B
    // ends while A goes on, he stays with A and B's end is not told.
    const next = asking ?? live.at(-1);
    if (next) {
      told = next;
      hear({ type: 'running', running: asking ? 'asking' : true, workId: next.id });
      // The first event sets the timer and those that follow within the half second only replace
      // `told`, so ten events in that time lead to one view from here.
      soon ??= setTimeout(tellView, pauseMs).unref();
    } else if (job.id === told?.id) {
      // Reached when no run is at work and the one he told of has changed. A cancelled run leaves
      // no notice.
      told = job;
      hear({ type: 'running', running: false, notice: job.status !== 'cancelled' });
    }
  }

  // Each call makes a new token, even for the same project, so words sent with an earlier token
  // are refused. Without a project the target is undefined and sending is refused as well.
  async function followTarget() {
    const id = await mainWindow.shown.get();
    const project = id === undefined ? undefined : await open.byId(id);
    const name = project && ((await recents.find(project.dir))?.name ?? basename(project.dir));
    target = project && { token: randomUUID(), projectPath: project.dir, name: name! };
    tellView();
  }

  const compose = createComposeActions({
    async window() {
      const window = mainWindow.current;
      await window?.loaded();
      return window;
    },
    emit,
    // Passed as a function because `target` is replaced over time.
    target: () => target,
  });
  // With something to say, a click leads to that run; otherwise the window is shown without a
  // path.
  const back = () => {
    const project = told && hasLine(state) ? `/?project=${projectIdOf(told.projectPath)}&run=${told.id}` : undefined;
    return mainWindow.show(project);
  };
  async function showUpdate() {
    const window = await mainWindow.show();
    // The page has to be loaded before it can hear that the settings should open.
    await window?.loaded();
    if (window) emit('settings:open', 'updates', window);
  }
  const noted = (done: Promise<unknown>) => void done.catch((failure: unknown) => noteError(failure, 'presence'));

  handlers.add({
    'presence:answer': (_event, answer) => compose.answered(answer),
    'presence:ready'() {
      tellView();
      stills.again();
    },
    'presence:click': (_event, to) => noted(to === 'update' ? showUpdate() : back()),
    'presence:escape': () => hear({ type: 'escape' }),
    'presence:hide': () => guide.set(false),
    'presence:move': (_event, dx, dy) => noted(overlay.move(dx, dy)),
    'presence:dragging': (_event, isDragged) => noted(overlay.setDragging(isDragged)),
    'presence:interactive': (_event, takes) => noted(overlay.takeKeys(takes)),
    'presence:outline': (_event, parts) => noted(overlay.setOutline(parts)),
    'presence:pill': ({ signal }, action) => compose.act(action, signal),
  } satisfies Handlers<Pick<typeof presenceBridge, 'presence:answer'> & typeof presenceOverlayBridge>);

  // The page may have told the guide before this was installed, so its word is read once here as
  // well as followed.
  const enable = () => hear({ type: 'enabled', enabled: guide.enabled });
  guide.onChange(enable);
  enable();
  mainWindow.onFocus(() => hear({ type: 'focus', focused: true }));
  mainWindow.onBlur(() => hear({ type: 'focus', focused: false }));
  // The state starts out as focused. A window that is already in the background gives no blur to
  // correct that.
  if (mainWindow.current && !mainWindow.current.focused) hear({ type: 'focus', focused: false });
  mainWindow.shown.onChange(() => noted(followTarget()));
  noted(followTarget());
  // Being hidden is not part of the presence state, so `hear` would see no change; the refresh is
  // asked for directly.
  quit.onHidden((isHidden) => {
    isAppHidden = isHidden;
    refresh();
  });
  cleanup.add(table.onEvent(({ job }) => hearJob(job)));
  if (updater) cleanup.add(updater.onStatus(refresh));
  cleanup.add(stills.stop);
}
