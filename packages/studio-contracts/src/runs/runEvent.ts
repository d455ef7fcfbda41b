import type { Ask } from './question.ts';

/** What every engine's output is translated into. Call ids are unique within a run. */
interface RunEvents {
  prose: {
    kind: 'text' | 'thinking';
    text: string;
    /** Begins a new piece of prose; otherwise it continues the last one. */
    starts: boolean;
  };
  /** The answer broke off, and is asked for anew: the last piece of prose does not count. */
  'prose-cancel': unknown;
  output: { text: string };
  tool: { callId: string; name: string; detail?: string; speculative?: true };
  command: { id: string; command: string; description?: string };
  'command-end': { id: string; failed: boolean; output: string; exitCode?: number; declined?: true };
  step: { id: string; name: string; target: string; file?: string; changes?: { path: string; kind: string }[] };
  'step-cancel': { id: string };
  blocked: { id: string; name: string; reason?: string };
  'denial-reason': { id: string; reason: string };
  denied: { id: string; command: string };
  /** No progress. `retry`: its model has not answered, and it asks once more after a while. `said`: why, in its words. */
  chatter: { retry?: { attempt: number; most?: number; status?: number; said?: string } };
  'access-limited': unknown;
  compacted: unknown;
  context: { tokens?: number; window?: number };
  'model-call': { id: string; model?: string; firstEventMs?: number; cacheRead?: number; cacheWrite?: number };
  'model-call-end': { id: string };
  ask: { ask: Ask };
  'ask-end': { requestId: string | number };
}

/** Readers skip a `type` they do not know. */
export type RunEvent = { [Type in keyof RunEvents]: { type: Type } & RunEvents[Type] }[keyof RunEvents];

/** Once per turn, at the engine's last line. */
export interface TurnResult {
  reply: string;
  isError: boolean;
}
