export interface ToolUse {
  /** In Claude's words; each voice has its own for the same. */
  name: 'Read' | 'Write' | 'Edit' | 'Bash' | string;
  input: Record<string, unknown>;
}

export interface Question {
  header: string;
  question: string;
  options: string[];
  multiple?: boolean;
  secret?: boolean;
}

/** How the scenes speak; each coding agent's output has a form of its own. */
export interface Voice {
  begin(session: string): void;
  think(text: string): void;
  say(text: string): void;
  /** Tells of a call, does the work, and tells what came of it. A failed work is told as failed. */
  use(tool: ToolUse, work: () => Promise<string>): Promise<void>;
  /** Missing: this agent cannot ask. */
  ask?(questions: Question[]): Promise<string[]>;
  /** What the person has said since the turn began, for agents that hear it. */
  correction?(): string | undefined;
  /** Set by the scene: it looks for corrections just now; it does not stop when it is asked to. */
  listens?: boolean;
  deaf?: boolean;
  /** Its model's service has answered with this status, and is asked again. Missing: it says nothing of that. */
  retry?(attempt: number, status: number): void;
  end(reply: string): void;
  /** `error`: the cause in the agent's own words, where it has such. */
  fail(message: string, error?: string): void;
}

export function print(line: object): void {
  process.stdout.write(`${JSON.stringify(line)}\n`);
}
