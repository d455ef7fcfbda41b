import type { Epoch } from '../units.ts';

/** One conversation of an agent, as the inspector lists it. */
export interface ListedSession {
  id: string;
  title: string;
  start: Epoch;
  modified: Epoch;
  bytes: number;
  /** Absent: Claude Code. */
  engine?: 'quor';
}

/** Who put a text before the model. */
export type ContextSource =
  | { at: 'app'; kind: 'app_context' | 'chat rules' | 'slash command' }
  | { at: 'plugin'; plugin: string; hook: string }
  | { at: 'mod' | 'settings-hook'; hook: string }
  | { at: 'claude-code' | 'quor'; kind: string }
  | { at: 'skill'; name: string; via: string };

export interface PromptPart {
  source: ContextSource;
  label: string;
  /** Cut where it is very long; `chars` is its whole length. */
  text: string;
  chars: number;
}

export interface ContextPiece extends PromptPart {
  id: string;
  at: Epoch;
  /** False: it was handed over when the model could no longer read it. */
  delivered: boolean;
}

export interface ModelUsage {
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
  cacheWrite1h: number;
  geo: string | null;
  speed: string | null;
}

export interface ModelStep {
  at: 'model';
  id: string;
  time: Epoch;
  model: string;
  thinking: string;
  text: string;
  usage: ModelUsage;
  /** Known only where the agent recorded its requests. */
  sent?: { start: Epoch; systemChars: number; toolChars: number; toolCount: number };
}

export interface ToolStep {
  at: 'tool';
  id: string;
  name: string;
  input: unknown;
  start: Epoch;
  /** Absent while the call is open. */
  end?: Epoch;
  result?: { text: string; chars: number; isError: boolean };
  /** The helper agent that the call started. */
  subagent?: string;
  context: ContextPiece[];
  rewrites: ContextPiece[];
}

export type SessionStep =
  | ModelStep
  | ToolStep
  | { at: 'context'; id: string; injection: ContextPiece }
  | { at: 'notice'; id: string; time: Epoch; level: string; text: string }
  | { at: 'compaction'; id: string; time: Epoch; became: ContextPiece[] };

export interface SessionTurn {
  index: number;
  start: Epoch;
  end: Epoch;
  /** The person's own words, and what came with them. */
  typed: string;
  pieces: ContextPiece[];
  steps: SessionStep[];
}

/** One call of an agent to a route on which the maker's services judge something. */
export interface Judgement {
  route: 'decisions' | 'zud';
  /** Who paid. */
  mode: 'plan' | 'api_key' | 'direct' | 'none';
  ms: number;
  ok: boolean;
  questions?: number;
  status?: number;
  requestId?: string;
  failure?: string;
  code?: string;
  message?: string;
}

/** A conversation as the model saw it. */
export interface SessionView {
  id: string;
  /** The helper agent that is shown; null for the session itself. */
  agent: string | null;
  cwd: string;
  version: string;
  model: string;
  start: Epoch;
  end: Epoch;
  turns: SessionTurn[];
  subagents: string[];
  prompt: PromptPart[];
  tools: { name: string; description: string; chars: number; source: ContextSource }[];
  deferred: { names: string[]; pending: string[]; failed: string[] };
  /** A harness has recorded which plugin added what. */
  attributed: boolean;
  judgements?: (Judgement & { turn: number; at: Epoch; step?: string; stepName?: string })[];
}
