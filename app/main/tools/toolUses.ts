/*
 * Runs a tool call under a clock and reports how it ended and how long it took. The answer or the
 * error reaches the caller unchanged.
 */
import type { Tool, ToolCall, ToolPart } from '@vantora/agent-runtime/tools/tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';

/** Notes which tools are used and how long they take; never what they were asked or answered. */
export function createToolUses() {
  return {
    async note(tool: Tool, call: ToolCall & { engine: string }, use: () => Promise<ToolPart[]>): Promise<ToolPart[]> {
      const began = performance.now();
      let outcome = 'failed';
      try {
        const answer = await use();
        outcome = 'answered';
        return answer;
      } catch (failure) {
        // A refusal or an aborted call is an expected end, so neither is noted as an error, though
        // both are still thrown on.
        if (!(failure instanceof Refusal) && !call.signal.aborted) noteError(failure, 'agentTool', { tool: tool.name });
        throw failure;
      } finally {
        // An aborted signal outranks the outcome: a call that answered after the abort still
        // counts as 'stopped'.
        track('desktop_tool_call', {
          tool: tool.name,
          engine: call.engine,
          surface: call.job ? 'run' : 'external',
          outcome: call.signal.aborted ? 'stopped' : outcome,
          took_ms: Math.round(performance.now() - began),
        });
      }
    },
  };
}

export type ToolUses = ReturnType<typeof createToolUses>;
