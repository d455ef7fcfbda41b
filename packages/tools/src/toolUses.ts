/*
 * Wraps the use of a tool: `note` times it, reports how it ended and hands the answer or the
 * failure on unchanged, so the caller gets what it would have got without the wrapper. A refusal
 * inside a job also goes to `onRefused`. `noteOffered` works apart from that and reports a key's
 * tools once, by a bounded memory of the keys it has seen.
 */
import { agentOf } from '@vantora/runs/usage/runFields.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Tool, ToolCall, ToolPart } from './tool.ts';
import { InputProblem } from './callTool.ts';

const rememberedRuns = 500;

/** Notes which tools are offered and used, and how long they take; never what they were asked or answered. */
export function createToolUses(onRefused: (job: string, tool: string) => void) {
  const offered = new Set<string>();
  return {
    async note(tool: Tool, call: ToolCall & { engine?: string }, use: () => Promise<ToolPart[]>): Promise<ToolPart[]> {
      const began = performance.now();
      const where = call.engine
        ? { engine: agentOf(call.engine), surface: 'run' }
        : { engine: 'external', surface: 'external' };
      const failed = (how: string) => ({ tool: tool.name, ...where, how, job_id: call.job });
      // `fields` is spread last, so an outcome can replace the measured duration or the zero
      // length.
      const tell = (fields: object) =>
        track('desktop_tool_called', {
          tool: tool.name,
          ...where,
          duration_ms: Math.round(performance.now() - began),
          result_chars: 0,
          ...fields,
        });
      try {
        const answer = await use();
        // Adds up string lengths: a text of 120 characters and a part with 4000 characters of
        // `data` report 4120.
        tell({
          outcome: 'ok',
          result_chars: answer.reduce((sum, part) => sum + (part.type === 'text' ? part.text : part.data).length, 0),
        });
        return answer;
      } catch (failure) {
        if (failure instanceof InputProblem) {
          // Its own sentence repeats what the agent wrote.
          noteError(new Error('A tool was called with a wrong input'), 'agentToolInput', failed('input'));
          tell({ outcome: 'error', kind: 'input', duration_ms: 0 });
        } else if (failure instanceof Refusal) {
          if (call.job) onRefused(call.job, tool.name);
          tell({ outcome: 'refused' });
        } else if (!call.signal.aborted) {
          // Other failures after an abort are thrown on without a report, since cancelling by
          // itself makes calls fail. Wrong input and refusals are sorted out before this and count
          // even then.
          noteError(failure, 'agentTool', failed('threw'));
          tell({ outcome: 'error' });
        }
        throw failure;
      }
    },
    /** Once for each agent process. */
    noteOffered(key: string, fields: Record<string, unknown>): void {
      if (offered.has(key)) return;
      offered.add(key);
      // A Set is walked in the order of insertion, so the 501st key pushes out the first and the
      // rest of the walk deletes nothing. A key that was pushed out would be reported again if it
      // came back.
      for (const oldest of offered) if (offered.size > rememberedRuns) offered.delete(oldest);
      track('desktop_tools_offered', fields);
    },
  };
}

export type ToolUses = ReturnType<typeof createToolUses>;
