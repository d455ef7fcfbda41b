import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';
import type { EarlierFailure } from './earlierFailure.ts';
import { errorOf, firstLine, summaryOf } from './eventWords.ts';
import { type CheckedFeed, releaseFiles } from './feed/releaseFeed.ts';
import { oneInstallAtATime } from './install/oneInstallAtATime.ts';
import type { RestartWait } from './install/restartWait.ts';
import type { UpdatePlatform } from './platform.ts';
import { scrubUpdateNote } from './scrubUpdateNote.ts';
import type { InstallProgress, UpdateEvent } from './updateEvent.ts';
import { UpdateFailure } from './updateFailure.ts';
import type { UpdateFailures } from './updateFailures.ts';

export interface UpdaterParts {
  running: { label: string; sha: string };
  platform: UpdatePlatform;
  /** One look at the newest release. */
  look: () => Promise<UpdateEvent>;
  /** A file of the release folder, checked, as this kind of copy reads it. */
  feed: (file: string) => Promise<CheckedFeed>;
  /** Whether updates install by themselves. */
  isAutomatic: () => boolean;
  mayRestart: RestartWait;
  /** The new build is in place, and nothing may undo that any more. */
  committed: () => Promise<void>;
  /** Ends the app and opens the new build. */
  relaunch: () => void;
  openDownload: (address: string) => Promise<void>;
  /** What the install before this launch has left to say. */
  earlier: Promise<EarlierFailure | undefined>;
  /** The launch before this one had no proper end. */
  isAfterCrash: () => boolean;
  failures: UpdateFailures;
  log: (line: string) => void;
}

type By = 'press' | 'away' | 'quit';

interface Target {
  version: string;
  isRollback: boolean;
  /** Of a build that was picked. Runs with the swap, so that both are there after the restart or none. */
  installed?: () => Promise<void>;
}

interface Order extends Target {
  /** This build and no other: what is newest by now does not count. */
  picked: boolean;
  by: By;
  phase: InstallProgress['phase'];
  /** Nobody has asked for it yet: it gets as far as it can without a restart, unseen. */
  isQuiet: boolean;
  /** Ends that rest. */
  go?: () => void;
  isAtQuit?: true;
  /** The person does not wait for what holds the restart. */
  isReleased?: true;
  /** Its download gets nothing just now. */
  isStalled?: boolean;
}

/** The release has changed since it was offered. */
const withdrawn = ['already_running', 'not_newer', 'marked_bad'];
const isWithdrawn = (failure: unknown) =>
  failure instanceof UpdateFailure && failure.detail !== undefined && withdrawn.includes(failure.detail);

const generalWords = 'The update did not work. Try again later.';

/** The one status of this copy's updates, and all that changes it. */
export function createUpdater(parts: UpdaterParts) {
  const { failures, feed, log, platform, running } = parts;
  const hearers = new Set<(status: UpdateStatus) => void>();
  let status: UpdateStatus = { state: 'idle' };
  let offer: Target | undefined;
  /** A pick that has just failed: what "Try again" means. */
  let failedPick: Target | undefined;
  /** Its download was not what the feed names: fetched again unasked, it would be so all day. */
  let spoilt: string | undefined;
  let order: Order | undefined;
  let looking: Promise<void> | undefined;
  /** Somebody waits for the answer. */
  let isAsked = false;
  let sending: Promise<void> | undefined;
  let earlier: EarlierFailure | undefined;
  const known = parts.earlier.then((found) => void (earlier = found));
  let seen: string | undefined;
  let last = '';

  const isInstalling = () => order !== undefined && !order.isQuiet;
  /** What is offered is being fetched, or has been, and nobody has asked for it yet. */
  const isStaged = () => order?.isQuiet === true && order.version === offer?.version;

  function publish(next: UpdateStatus) {
    const text = JSON.stringify(next);
    if (text === last) return;
    last = text;
    status = next;
    for (const hear of hearers) hear(next);
  }

  function statusOf(event: UpdateEvent, unasked: boolean): UpdateStatus {
    switch (event.type) {
      case 'checking':
        return { state: 'checking' };
      case 'install-progress': {
        const { type: _type, version = '', ...progress } = event;
        const { by = 'press', isRollback = false } = order ?? {};
        return { state: 'installing', version, by, ...progress, ...(isRollback && { rollback: true }) };
      }
      case 'update-downloaded': {
        const { type: _type, ...offered } = event;
        return { state: 'available', phase: 'ready', ...offered, ...(parts.isAfterCrash() && { afterCrash: true }) };
      }
      case 'rollback-offered': {
        const { note, version } = event;
        return { state: 'available', phase: 'ready', version, rollback: note === undefined ? {} : { note } };
      }
      case 'update-not-available':
        return { state: 'up-to-date', current: event.current };
      case 'error': {
        const { code = 'other', detail, install, reason = generalWords } = event;
        const version = order?.version ?? offer?.version;
        return {
          state: 'error',
          reason,
          code,
          ...(detail !== undefined && { detail }),
          ...(install ? { retry: 'install', ...(version !== undefined && { version }) } : unasked && { unasked: true }),
        };
      }
    }
  }

  /** The first offer after an install that came to nothing says so. */
  function tellsOfEarlier(event: UpdateEvent): boolean {
    if (!earlier || ['checking', 'install-progress', 'error'].includes(event.type)) return false;
    const { why, detail, held } = earlier;
    earlier = undefined;
    if (event.type !== 'update-downloaded') return false;
    const { version } = event;
    if (detail === 'ebusy' && parts.isAutomatic()) {
      log(
        `install: ${version} was refused (${why}); it installs again at the next quit or launch while Automatic updates is on`,
      );
      return false;
    }
    log(`install: ${version} did not install before this launch (${why})`);
    const reason = `The update did not install (${why}). Try again.`;
    const about = { ...(detail !== undefined && { detail: held ? `${detail}_${held}` : detail }) };
    publish({ state: 'error', reason, code: 'other', ...about, retry: 'install', version });
    return true;
  }

  function hear(event: UpdateEvent, unasked = false) {
    if (event.type !== 'error') failedPick = undefined;
    if (event.type === 'update-downloaded') offer = { version: event.version, isRollback: false };
    if (event.type === 'rollback-offered') offer = { version: event.version, isRollback: true };
    if (event.type === 'update-not-available') offer = undefined;
    if (tellsOfEarlier(event)) return;
    const line = summaryOf(event);
    if (line) log(order?.isQuiet ? `${line} (background)` : line);
    if (event.type === 'error') {
      report(event, unasked);
      // An offer stands, whether or not the feed can be read just now.
      if (unasked && !event.install && status.state === 'available') return;
    }
    publish(statusOf(event, unasked));
  }

  function report(
    { code = 'other', detail, facts, install, message }: UpdateEvent & { type: 'error' },
    unasked: boolean,
  ) {
    const note = scrubUpdateNote(message);
    const about = { ...(detail !== undefined && { detail }), ...(note !== undefined && { note }) };
    failures.failed({ operation: install ? 'install' : 'check', reason: code, ...about, background: unasked }, facts);
  }

  async function look() {
    let event: UpdateEvent;
    try {
      event = await parts.look();
      failures.answered();
    } catch (failure) {
      event = errorOf(failure);
    }
    await known;
    const unasked = !isAsked;
    [looking, isAsked] = [undefined, false];
    if (!isInstalling()) hear(event, unasked);
  }

  /** `unasked`: the app looks by itself. An install in progress is not disturbed. */
  async function check({ unasked = false } = {}): Promise<void> {
    if (isInstalling()) return;
    isAsked ||= !unasked;
    // What is offered stays in view while the app looks by itself.
    if (isAsked || !['available', 'error'].includes(status.state)) hear({ type: 'checking' });
    await (looking ??= look());
  }

  function tellProgress(mine: Order, progress: InstallProgress) {
    mine.phase = progress.phase;
    mine.isStalled = progress.stalled === true;
    if (!mine.isQuiet && order === mine) hear({ type: 'install-progress', version: mine.version, ...progress });
  }

  async function perform(mine: Order, signal: AbortSignal) {
    const tell = (progress: InstallProgress) => tellProgress(mine, progress);
    try {
      const latest = await feed(mine.picked ? releaseFiles.feedOf(mine.version) : releaseFiles.latest);
      if (mine.picked && latest.build !== mine.version)
        throw new UpdateFailure('feed', `the feed of ${mine.version} names ${latest.build}`, { detail: 'other_build' });
      mine.version = latest.build;
      await platform.install!({
        ...{ latest, running, log, signal, dest: platform.dest, picked: mine.picked, onProgress: tell },
        ready: () => mayRestart(mine, tell, signal),
        async committed() {
          await mine.installed?.();
          await parts.committed();
        },
      });
    } catch (failure) {
      // Ended for another install, or with the app: that is no failure.
      if (!signal.aborted && (mine.isQuiet || !isWithdrawn(failure))) failed(mine, failure);
      throw failure;
    }
    // What was begun meanwhile holds it as well: the system may have asked for a password for minutes.
    if (!mine.isAtQuit) await mayRestart(mine, tell, signal);
    if (mine.isAtQuit) return;
    tell({ phase: 'quitting' });
    parts.relaunch();
  }

  async function mayRestart(mine: Order, tell: (progress: InstallProgress) => void, signal: AbortSignal) {
    mine.phase = 'waiting';
    if (mine.isQuiet) {
      await new Promise<void>((settle, fail) => {
        mine.go = settle;
        signal.addEventListener('abort', () => fail(signal.reason as Error), { once: true });
        if (signal.aborted) fail(signal.reason as Error);
      });
    }
    if (mine.isAtQuit) return;
    const changed = (holders: NonNullable<InstallProgress['holders']>) => tell({ phase: 'waiting', holders });
    await parts.mayRestart({ isReleased: () => mine.isReleased === true, changed, signal });
  }

  function failed(mine: Order, failure: unknown) {
    const { installed, isQuiet, phase, version } = mine;
    const event = { ...errorOf(failure), install: true as const };
    if (installed) failedPick = mine;
    if (event.code === 'checksum') spoilt = version;
    if (!isQuiet) return hear(event);
    log(`install: the background stage stopped: ${event.message}`);
    report({ ...event, detail: [phase, event.detail].filter(Boolean).join('_') }, true);
  }

  const installs = oneInstallAtATime(perform);
  /** How it ends is told by the status. */
  async function begin({ installed, isRollback, version }: Target, how: Pick<Order, 'by' | 'isQuiet'>): Promise<void> {
    const picked = isRollback || installed !== undefined;
    const mine: Order = { version, isRollback, picked, phase: 'preparing', ...how, ...(installed && { installed }) };
    order = mine;
    tellProgress(mine, { phase: 'preparing' }); // at once, also while an earlier install still ends
    await installs.start(mine).catch(async (failure: unknown) => {
      log(`install: ended (${firstLine(failure)})`);
      if (order !== mine) return;
      order = undefined;
      // Tried again, it would fail again; what there is instead is told by a new look.
      if (isWithdrawn(failure) && !mine.isQuiet) await check();
    });
  }

  function sendBrowser({ installed, isRollback, version }: Target): Promise<void> {
    const isExact = isRollback || installed !== undefined;
    return (sending ??= openDownload(version, isExact).finally(() => (sending = undefined)));
  }

  async function openDownload(version: string, isExact: boolean) {
    const kind = platform.key === 'deb' ? '.deb' : platform.key;
    log(`install: a ${kind} copy, so the browser downloads ${version}`);
    try {
      const { build, url } = await feed(isExact ? releaseFiles.feedOf(version) : releaseFiles.latest);
      if (typeof url !== 'string')
        throw new UpdateFailure('feed', `${build} has no download for ${platform.key}`, { detail: 'no_entry' });
      await parts.openDownload(url);
      publish({ state: 'browser-download', version: build });
    } catch (failure) {
      hear({ ...errorOf(failure), install: true });
    }
  }

  return {
    get status() {
      return status;
    },
    onStatus(listener: (status: UpdateStatus) => void) {
      hearers.add(listener);
      return () => void hearers.delete(listener);
    },
    check,

    /** Installs what is offered, or a build that was picked. Settles when that has ended, or the app is about to. */
    async install({ by = 'press', pick }: { by?: By; pick?: Target } = {}): Promise<void> {
      if (!pick && !offer && !failedPick) await check();
      const target = pick ?? failedPick ?? offer;
      if (!target) return;
      if (!platform.install) return sendBrowser(target);
      if (order && !pick) {
        if (!order.isQuiet) return order.isStalled ? begin(order, { by, isQuiet: false }) : undefined;
        if (order.phase === 'waiting' && isStaged()) {
          Object.assign(order, { isQuiet: false, by } satisfies Partial<Order>);
          hear({ type: 'install-progress', version: order.version, phase: 'waiting' });
          return order.go?.();
        }
      }
      await begin(target, { by, isQuiet: false });
    },

    /** The browser fetches it, for the person to install: also where this copy could not do that itself. */
    download: (): Promise<void> => sendBrowser(failedPick ?? offer ?? { version: '', isRollback: false }),

    /** Goes on at once with a restart that waits for other work. */
    async restartNow(): Promise<void> {
      if (order && !order.isQuiet) order.isReleased = true;
      else await this.install();
    },

    /** Fetches what is offered, and rests before the restart. */
    async stage(): Promise<void> {
      if (!platform.install || isInstalling() || isStaged()) return;
      await check({ unasked: true }); // the offer may be hours old
      if (offer && offer.version !== spoilt && !isInstalling() && !isStaged())
        await begin(offer, { by: 'away', isQuiet: true });
    },
    cancelStage: async (): Promise<void> => (order?.isQuiet ? installs.cancel('The stage was cancelled.') : undefined),
    /** How far that is; nothing while none goes on. */
    get staged() {
      return isStaged() ? order?.phase : undefined;
    },

    /**
     * The app ends. What only waits for the restart takes its place now, and whoever opens the app next has it. A download
     * goes on with the next launch.
     */
    async quit(): Promise<void> {
      // Nobody goes back to an older build without having asked for it.
      const isWanted = isInstalling() || (isStaged() && !order?.isRollback && parts.isAutomatic());
      if (!isWanted || order?.phase !== 'waiting' || platform.asksPassword)
        return installs.cancel('Vantora quit before the update could restart it');
      Object.assign(order, { isAtQuit: true, isReleased: true, by: 'quit' } satisfies Partial<Order>);
      order.go?.();
      await installs.ended();
    },

    /** The person has seen that there is this version. */
    markSeen(version: string) {
      if (seen === version) return;
      seen = version;
      for (const listener of hearers) listener(status);
    },
    get isUnseen() {
      return status.state === 'available' && status.version !== seen;
    },
  };
}

export type Updater = ReturnType<typeof createUpdater>;
