import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import type { AppWindow } from '@vantora/shell/types.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { during, listOpenSteps } from '@vantora/system/reports/openSteps.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { MiddlewareHandler } from 'hono';
import { cpus, freemem, totalmem } from 'node:os';

/** After this time a page counts as lost, not as slow. */
const lostMs = 30_000;

/** Lets a report on a hang name the requests that the app was at. Ids and names of files stay out of it. */
export const nameRequests: MiddlewareHandler = (context, next) => {
  const [, route = ''] = /^\/api\/projects\/[^/]+\/(file-mutations\/[a-z-]+|[\w-]+)/.exec(context.req.path) ?? [];
  return route ? during('step', `${context.req.method} ${route}`, next) : next();
};

/** How large the film is that the page was showing. */
async function filmFacts(project: Folder | undefined) {
  const html = project && (await readInside(project, 'index.html').catch(() => undefined))?.toString('utf8');
  const facts = html ? compositionFactsOf(html) : null;
  if (!html || !facts) return { page: 'home' };
  const page = new HtmlDocument(html);
  return {
    page: 'project',
    duration_s: Math.round(facts.duration ?? 0),
    clips: page.querySelectorAll(`[${names.start}]`).length,
    compositions: page.querySelectorAll(`[${names.compositionSrc}]`).length,
    timeline: html.includes('__timelines') ? 'gsap' : 'none',
  };
}

/** Tells what a page and this process were at while the page did not answer. */
export function watchHangs(window: AppWindow, shownProject: () => Folder | undefined, log: (line: string) => void) {
  let since: number | undefined;
  let lost: NodeJS.Timeout | undefined;

  async function report(name: 'desktop_workspace_slow' | 'desktop_workspace_hung', unanswered: number) {
    const steps = listOpenSteps().map(({ name: step, began }) => `${step} ${Math.round(performance.now() - began)} ms`);
    // A page that still hangs answers this as little as anything else.
    const busy = name === 'desktop_workspace_slow' ? await window.metrics().catch(() => undefined) : undefined;
    const facts = {
      unanswered_s: Math.round(unanswered / 1000),
      ...(await filmFacts(shownProject())),
      ...(busy && { heap_mb: Math.round(busy.heapBytes / 1e6) }),
      free_mem_pct: Math.round((freemem() / totalmem()) * 100),
      cpus: cpus().length,
    };
    track(name, facts);
    log(`[hang] ${name} ${JSON.stringify(facts)}${steps.length ? `, at work: ${steps.join(', ')}` : ''}`);
  }
  const over = () => {
    clearTimeout(lost);
    const began = since;
    since = undefined;
    return began;
  };

  window.on('hung', () => {
    since ??= performance.now();
    clearTimeout(lost);
    lost = setTimeout(() => {
      const began = over();
      if (began !== undefined) void report('desktop_workspace_hung', performance.now() - began);
    }, lostMs).unref();
  });
  window.on('answering', () => {
    const began = over();
    if (began !== undefined) void report('desktop_workspace_slow', performance.now() - began);
  });
  window.on('closed', over);
}
