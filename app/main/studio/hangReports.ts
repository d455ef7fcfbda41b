import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { compositionAround } from '@vantora/core/timing/startTimeResolver.ts';
import type { AppWindow, Desktop, Windows } from '@vantora/shell/types.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { during, listOpenSteps } from '@vantora/system/reports/openSteps.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { MiddlewareHandler } from 'hono';
import { readdir, readFile } from 'node:fs/promises';
import { cpus, freemem, networkInterfaces, totalmem } from 'node:os';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';

const tickMs = 1000;
/** In ticks. A page that may only be starved is given longer before it counts as lost. */
const limits = { hung: 30, upper: 120 };
/** The shell has waited so many for an answer before it tells of a hang. */
const waitedTicks = 5;
const idleMs = 60_000;
/** A page that gets this little of a processor while this little memory is free waits for the disk. */
const paging = { cpuPercent: 20, freePercent: 10 };

/** Lets a report on a hang name the requests that the app was at. Ids and names of files stay out of it. */
export const nameRequests: MiddlewareHandler = (context, next) => {
  const [, route = ''] = /^\/api\/projects\/[^/]+\/(file-mutations\/[a-z-]+|[\w-]+)/.exec(context.req.path) ?? [];
  return route ? during('step', `${context.req.method} ${route}`, next) : next();
};

/** How large the film is that the page was showing. */
async function filmFacts(project: Folder | undefined) {
  if (project === undefined) return { page: 'home' };
  const html = await readInside(project, FILM_PAGE).then(String, () => '');
  const page = parseComposition(html);
  const root = page.querySelector(`[${names.compositionId}]`);
  return {
    page: 'project',
    duration_s: Math.round(Number(root?.getAttribute(names.duration)) || 0),
    clips: root?.querySelectorAll(`[${names.start}]`).filter((clip) => compositionAround(clip) === root).length ?? 0,
    compositions: page.querySelectorAll(`[${names.compositionSrc}]`).length,
    timeline: html.includes('__timelines') ? 'gsap' : html.includes('vna-seek') ? 'vna-seek' : 'none',
  };
}

/** Linux alone tells it by a file. */
export async function powerSource(): Promise<string> {
  const folder = '/sys/class/power_supply';
  const read = (name: string) => readFile(`${folder}/${name}/online`, 'utf8').catch(() => '');
  return (await Promise.all((await readdir(folder).catch(() => [])).map(read))).join();
}

export interface HangWatchParts {
  window: Pick<AppWindow, 'on' | 'focused' | 'visible'>;
  windows: Pick<Windows, 'processes'>;
  desktop: Pick<Desktop, 'idleMs' | 'onWake'>;
  shownProject: () => Folder | undefined;
  /** The person waits for a film's first picture. */
  isOpening: () => boolean;
  isAgentBusy: () => boolean;
  /** They share the processors with the window. */
  hiddenPages: () => { queue: string; purpose: string }[];
  /** Changes when the computer is plugged in or out. */
  powerSource: () => Promise<string>;
  log: (line: string) => void;
}

/** Tells what a page and this process were at while the page did not answer. The shell asks the page; this counts. */
export function watchHangs(parts: HangWatchParts) {
  const { window, windows, desktop, shownProject, isOpening, isAgentBusy, log } = parts;
  async function readMachine() {
    const [processes, power] = await Promise.all([windows.processes().catch(() => []), parts.powerSource()]);
    return { at: performance.now(), processes, power, network: JSON.stringify(networkInterfaces()) };
  }
  const newStall = (ticks = 0) => ({ ticks, lagMs: 0, slept: false, lastTick: performance.now(), mark: readMachine() });
  type Stall = ReturnType<typeof newStall>;
  let stall: Stall | undefined;
  let ticking: NodeJS.Timeout | undefined;

  async function periodFacts({ mark, slept, lagMs }: Stall) {
    const [then, now] = [await mark, await readMachine()];
    /** How busy the busiest process of a type was. */
    const share = (type: string) => {
      const used = now.processes
        .filter((one) => one.type === type)
        .map(({ pid, cpuSeconds }) => cpuSeconds - (then.processes.find((one) => one.pid === pid)?.cpuSeconds ?? 0));
      return Math.round((Math.max(0, ...used) * 100_000) / Math.max(1, now.at - then.at));
    };
    return {
      cpu_pct: share('renderer'),
      gpu_pct: share('GPU'),
      ...(slept ? { slept } : { main_lag_ms: Math.round(lagMs) }),
      power_changed: then.power !== now.power,
      network_changed: then.network !== now.network,
      free_mem_pct: Math.round((freemem() / totalmem()) * 100),
    };
  }

  async function report(name: 'desktop_workspace_slow' | 'desktop_workspace_hung', over: Stall) {
    const steps = listOpenSteps().map(({ name: step, began }) => `${step} ${Math.round(performance.now() - began)} ms`);
    steps.push(...parts.hiddenPages().map(({ queue, purpose }) => `hidden page for ${purpose} (${queue})`));
    const facts = {
      unanswered_s: over.ticks,
      opening: isOpening(),
      window: window.visible ? 'visible' : 'occluded',
      // Stacks would need a debugger in the page at all times, which every frame would pay for.
      js: 'unknown',
      cpus: cpus().length,
      ...(await periodFacts(over)),
      ...(await filmFacts(shownProject())),
    };
    track(name, facts);
    log(`[hang] ${name} ${JSON.stringify(facts)}${steps.length ? `, at work: ${steps.join(', ')}` : ''}`);
  }

  async function mayBeStarved(mine: Stall): Promise<boolean> {
    const { cpu_pct: cpu, free_mem_pct: free } = await periodFacts(mine);
    return isAgentBusy() || (cpu < paging.cpuPercent && free < paging.freePercent);
  }

  async function tick(): Promise<void> {
    const mine = stall!;
    mine.lagMs = Math.max(mine.lagMs, performance.now() - mine.lastTick - tickMs);
    mine.lastTick = performance.now();
    // Nobody waits for a window that they do not look at.
    if (!window.focused) return void (mine.ticks = 0);
    if (!window.visible && ((await desktop.idleMs().catch(() => undefined)) ?? Infinity) >= idleMs) {
      if (mine.ticks === waitedTicks) mine.ticks = 0; // nobody has waited those either
      return;
    }
    if (++mine.ticks < limits.hung || (mine.ticks < limits.upper && (await mayBeStarved(mine))) || stall !== mine)
      return;
    stall = newStall();
    await report('desktop_workspace_hung', mine);
  }

  function end(): Stall | undefined {
    const over = stall;
    clearInterval(ticking);
    stall = undefined;
    return over;
  }

  window.on('hung', () => {
    end();
    stall = newStall(waitedTicks);
    ticking = setInterval(() => void tick(), tickMs).unref();
  });
  window.on('answering', () => {
    const over = end();
    if (over?.ticks && window.focused) void report('desktop_workspace_slow', over);
  });
  const stopHearing = desktop.onWake(() => stall && (stall.slept = true));
  window.on('loaded', end);
  window.on('crashed', end);
  window.on('closed', () => {
    end();
    stopHearing();
  });
}
