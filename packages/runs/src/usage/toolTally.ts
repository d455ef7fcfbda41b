/*
 * Counts the tool calls of one run from its events. An event opens or closes a call by its id, and
 * closing adds the time to a bucket and any failure to the error counts. Because calls may
 * overlap, the time in which at least one was open is kept apart from the time per bucket. The
 * readers at the end change nothing, so they may be asked while calls are still open.
 */
import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { factsOf } from '@vantora/agents/engines.ts';

import { isStaleRead } from '../runMarks.ts';

interface Call {
  name: string;
  startedAt: Epoch;
  ended?: true;
  /** The app said no: that is no failure of the tool. */
  refused?: true;
}

/**
 * Bounds the number of different names; a tool already in the map is still counted beyond it.
 */
const mostFailedTools = 50;
const mostSkills = 30;

const buckets: [bucket: string, names: RegExp][] = [
  ['shell', /^(?:Bash|command)$/],
  ['read', /^(?:Read|Glob|Grep|LS)$/],
  ['write', /^(?:Write|Edit|MultiEdit|NotebookEdit|file_?[cC]hange)$/],
  ['web', /^[wW]eb_?(?:[fF]etch|[sS]earch)$/],
  ['app', /^mcp__vna/],
];
/**
 * The first pattern that fits decides, and a name that fits none goes to other.
 */
const bucketOf = (name: string) => buckets.find(([, names]) => names.test(name))?.[0] ?? 'other';
/**
 * For mcp__plugin_abc_run this gives abc.
 */
const pluginOf = (name: string) => /^mcp__plugin_([\da-z-]+)_/.exec(name)?.[1];
/** The names of the person's own servers are theirs. */
export const countedName = (name: string) => (/^mcp__(?!vna|plugin_)/.test(name) ? 'other_mcp' : name);

/** Counts the calls of one run, and how long it waited for them. `appSkills` are the only ones that are named. */
export function createToolTally(engine: string, appSkills: () => readonly string[]) {
  const { notCalls, takesPlugins } = factsOf(engine) ?? {};
  const calls = new Map<string, Call>();
  const failuresByTool = new Map<string, number>();
  const msByBucket = new Map<string, number>();
  const skills = new Set<string>();
  const plugins = { used: new Set<string>(), failed: new Set<string>() };
  const counts = { errors: 0, staleReads: 0, otherSkills: 0, busyMs: 0, open: 0, busySince: 0 };

  function begin(id: string, name: string, at: Epoch, detail = '') {
    // An id counts once, even after its call has ended, so a call announced twice is not doubled.
    if (!name || calls.has(id)) return;
    calls.set(id, { name, startedAt: at });
    // Only the first of several overlapping calls starts the busy clock. Calls from 0 to 100 and
    // from 50 to 150 give 150 ms busy, though their buckets add up to 200.
    if (counts.open++ === 0) counts.busySince = at;
    const plugin = pluginOf(name);
    if (plugin) plugins.used.add(plugin);
    if (name !== 'Skill') return;
    // Compares whole words: plan-cut/SKILL.md splits into plan-cut, SKILL and md, so a skill named
    // plan is not found in it.
    const skill = appSkills().find((own) => detail.split(/[^\w-]+/).includes(own));
    if (skill) skills.add(skill);
    else counts.otherSkills++;
  }

  function end(id: string, at: Epoch, failure?: string): Call | undefined {
    const call = calls.get(id);
    // An end without a beginning, or a second end, changes no count; otherwise open could fall
    // below zero.
    if (!call || call.ended) return undefined;
    call.ended = true;
    const [bucket, name, plugin] = [bucketOf(call.name), countedName(call.name), pluginOf(call.name)];
    msByBucket.set(bucket, (msByBucket.get(bucket) ?? 0) + at - call.startedAt);
    if (--counts.open === 0) counts.busyMs += at - counts.busySince;
    // The time of a refused call is counted above, but its failure is not.
    if (failure === undefined || call.refused) return call;
    counts.errors++;
    if (isStaleRead(failure)) counts.staleReads++;
    if (name.length <= 64 && (failuresByTool.has(name) || failuresByTool.size < mostFailedTools))
      failuresByTool.set(name, (failuresByTool.get(name) ?? 0) + 1);
    if (plugin) plugins.failed.add(plugin);
    return call;
  }

  return {
    /** Answers the call that the event has ended. */
    hear(event: RunEvent, at: Epoch): Call | undefined {
      // Speculative calls and names that the engine lists as no calls are left out; a later end
      // for their id then finds nothing.
      if (event.type === 'tool' && !event.speculative && !notCalls?.includes(event.name))
        begin(event.callId, event.name, at, event.detail);
      else if (event.type === 'command') begin(event.id, 'Bash', at);
      else if (event.type === 'step') begin(event.id, event.name, at, event.target);
      else if (event.type === 'blocked' || event.type === 'step-cancel') end(event.id, at);
      else if (event.type === 'command-end') return end(event.id, at, event.failed ? event.output : undefined);
      return undefined;
    },
    /** One of the app's tools has refused its newest open call. */
    noteRefused(tool: string) {
      // The tool may appear with underscores for its dots and behind a prefix, so render.start
      // also matches a name ending in render_start.
      const spellings = [tool, tool.replaceAll('.', '_')];
      // The map keeps the order of beginning, so the last match is the newest.
      const call = [...calls.values()].findLast(
        ({ name, ended }) => !ended && spellings.some((own) => name.endsWith(own)),
      );
      if (call) call.refused = true;
    },
    fields: () => ({
      tool_calls: calls.size,
      tool_errors: counts.errors,
      stale_reads: counts.staleReads,
      skills_loaded: [...skills],
      other_skill_loads: counts.otherSkills,
      ...(takesPlugins && {
        plugin_tools_used: [...plugins.used],
        plugin_tools_failed: [...plugins.failed],
      }),
    }),
    /** Open calls count up to now. */
    timings(now: Epoch): Record<string, number> {
      // Works on a copy, so time of open calls is not added to the lasting sums.
      const spent = new Map(msByBucket);
      for (const { name, startedAt, ended } of calls.values())
        if (!ended) spent.set(bucketOf(name), (spent.get(bucketOf(name)) ?? 0) + now - startedAt);
      const busy = counts.busyMs + (counts.open ? now - counts.busySince : 0);
      const fields = [...spent].map(([bucket, ms]) => [`tool_ms_${bucket}`, Math.round(ms)] as const);
      return { ...Object.fromEntries(fields), tools_busy_ms: Math.round(busy) };
    },
    /** All that a trace may carry of it. */
    summary: () => ({
      tool_calls: calls.size,
      tool_errors: counts.errors,
      failed_tools: Object.fromEntries(failuresByTool),
      skills_loaded: [...skills].slice(0, mostSkills),
    }),
  };
}
