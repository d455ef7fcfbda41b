import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';

/**
 * What ends when, and how long each may take. A phase begins when the one before it has ended or its time is over; what
 * outlives its time is left behind, for the process ends in any case.
 */
const phases = {
  /** The app vanishes at once, whatever still ends behind it. */
  windows: 2000,
  /** Agents and whatever else still writes. */
  work: 8000,
  /** Histories and queues, once nothing writes any more. */
  records: 4000,
  /** Helper programs. */
  programs: 3000,
  update: 4000,
  reports: 2000,
  /** Server, windows and browsers. */
  shell: 4000,
} as const;

export type QuitPhase = keyof typeof phases;

/** What a quit has got behind it, for the next launch to read when it was cut off. */
export type QuitMark = 'begun' | 'agents_stopped' | 'steps_done' | 'steps_capped' | 'clis_killed' | 'exiting';

/** When a phase ends in time, and when not. Once one has been late nothing later counts as done. */
const marks: Partial<Record<string, { inTime: QuitMark; late?: QuitMark }>> = {
  work: { inTime: 'agents_stopped' },
  records: { inTime: 'steps_done', late: 'steps_capped' },
  programs: { inTime: 'clis_killed' },
};

/** Long work that the person may not want to lose. */
export interface QuitHolder {
  name: string;
  holds: () => boolean;
  /** "An export is running. Quit and stop it?" */
  question: string;
  /** The button that goes on working: "Keep exporting". */
  keep: string;
  stop?: () => void | Promise<void>;
  /** Whose it is, for whoever waits for its end. */
  projects?: () => Folder[];
}

export interface QuitParts {
  log: (line: string) => void;
  /** True for quit. */
  ask: (holder: QuitHolder) => Promise<boolean>;
  /** The app seems gone; for a moment the person can still have it back as it was. Answers how, where that works. */
  vanish?: () => Promise<(() => Promise<void>) | undefined>;
  exit: () => void;
}

/** How far the quit has come, for those who look for what holds it up. */
interface QuitProgress {
  phase: string;
  /** Names of the steps that still run. */
  open: ReadonlySet<string>;
  /** How long the windows took to vanish. */
  hiddenMs?: number;
}

const graceMs = 3000;
/** A desktop that does not answer must not hold up the quit. */
const hidesWithinMs = 1000;

async function within(limitMs: number, work: Promise<unknown>): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<false>((settle) => {
    timer = setTimeout(() => settle(false), limitMs);
  });
  const inTime = await Promise.race([work.then(() => true), late]);
  clearTimeout(timer);
  return inTime;
}

/** Asks first, about everything, and only then begins to stop anything: an answer never outlives its question. */
export function createQuit({ log, ask, vanish, exit }: QuitParts) {
  const holders: QuitHolder[] = [];
  const steps: { phase: QuitPhase; name: string; run: () => unknown }[] = [];
  let asking: Promise<boolean> | undefined;
  let ending: Promise<void> | undefined;
  let grace: { end: () => void; comeBack: () => Promise<void> } | undefined;
  let hiddenMs: number | undefined;
  const hiddenHearers: ((isHidden: boolean) => void)[] = [];
  const tellHidden = (isHidden: boolean) => hiddenHearers.forEach((hear) => hear(isHidden));
  let progress: QuitProgress = { phase: '', open: new Set() };
  const markHearers: ((mark: QuitMark) => void)[] = [];

  function mark(reached: QuitMark) {
    log(`[quit] ${reached}`);
    for (const hear of markHearers) hear(reached);
  }

  const holding = () => holders.filter((holder) => holder.holds());

  async function askHolders(): Promise<boolean> {
    for (const holder of holding()) {
      const agreed = await ask(holder).catch((failure: unknown) => {
        noteError(failure, `quit question: ${holder.name}`);
        return false;
      });
      if (!agreed) return false;
    }
    return true;
  }

  /** True when nobody wanted the app back. */
  async function waitHidden(): Promise<boolean> {
    if (!vanish) return true;
    let restore: (() => Promise<void>) | undefined;
    const began = performance.now();
    const hidden = runStep('hide', async () => (restore = await vanish()));
    const inTime = await within(hidesWithinMs, hidden);
    hiddenMs = Math.round(performance.now() - began);
    if (!inTime || !restore || ending) return true;
    tellHidden(true);
    let settle: (gone: boolean) => void;
    const over = new Promise<boolean>((done) => (settle = done));
    const timer = setTimeout(() => settle(true), graceMs);
    const comeBack = async () => {
      clearTimeout(timer);
      settle(false);
      tellHidden(false);
      await restore?.();
    };
    grace = { end: () => settle(true), comeBack };
    return over.finally(() => (grace = undefined));
  }

  async function runStep(name: string, run: () => unknown) {
    try {
      await run();
    } catch (failure) {
      noteError(failure, `quit: ${name}`);
    }
  }

  async function end() {
    mark('begun');
    let isClean = true;
    tellHidden(true);
    const leftBehind: string[] = [];
    const tookMs: Record<string, number> = {};
    for (const { name, holds, stop } of holders) {
      if (stop && holds()) steps.push({ phase: 'work', name: `stop ${name}`, run: stop });
    }
    for (const [phase, limitMs] of Object.entries(phases)) {
      const open = new Set<string>();
      const began = performance.now();
      progress = { phase, open, ...(hiddenMs !== undefined && { hiddenMs }) };
      // Before the reports leave.
      if (phase === 'reports') track('desktop_quit', { ...tookMs, left_behind: leftBehind });
      const running = steps
        .filter((step) => step.phase === phase)
        .map(async ({ name, run }) => {
          open.add(name);
          await runStep(name, run);
          open.delete(name);
        });
      const inTime = await within(limitMs, Promise.all(running));
      if (!inTime) log(`[quit] ${phase}: left behind ${[...open].join(', ')}`);
      const reached = isClean && marks[phase]?.[inTime ? 'inTime' : 'late'];
      if (reached) mark(reached);
      if (phase in marks) isClean &&= inTime;
      leftBehind.push(...open);
      tookMs[`${phase}_ms`] = Math.round(performance.now() - began);
    }
    progress = { phase: 'exiting', open: new Set() };
    mark('exiting');
    exit();
  }

  return {
    hold: (holder: QuitHolder) => void holders.push(holder),
    /** What a quit would ask about now. */
    holding,
    /** Steps of one phase run side by side. */
    step: (phase: QuitPhase, name: string, run: () => unknown) => void steps.push({ phase, name, run }),
    get begun() {
      return ending !== undefined;
    },
    get progress() {
      return progress;
    },
    /**
     * Whether the person lets everything go that still works, and does not come back within the moment in which the app
     * is only hidden. One round of questions at a time. A restart has no such moment, and ends one that has begun.
     */
    mayQuit({ grace: waits = true } = {}): Promise<boolean> {
      if (ending) return Promise.resolve(true);
      if (!waits) grace?.end();
      return (asking ??= askHolders()
        .then((agreed) => agreed && (!waits || waitHidden()))
        .finally(() => (asking = undefined)));
    },
    /** The person opens the app that has just been hidden: it is as it was, and goes on. */
    stay: async (): Promise<void> => grace?.comeBack(),
    /** The app seems gone, or is back. */
    onHidden: (hear: (isHidden: boolean) => void) => void hiddenHearers.push(hear),
    onMark: (hear: (mark: QuitMark) => void) => void markHearers.push(hear),
    /** Ends the process; never fails. */
    now: (): Promise<void> => (ending ??= end()),
    /** False when the person keeps the app open. */
    async ask(): Promise<boolean> {
      if (!(await this.mayQuit())) return false;
      await this.now();
      return true;
    },
  };
}

export type Quit = ReturnType<typeof createQuit>;
