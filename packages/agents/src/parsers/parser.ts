import type { RunEvent, TurnResult } from '@vantora/studio-contracts/runs/runEvent.ts';

export type Emit = (event: RunEvent) => void;

/** Reads one line of an engine's output; answers at the line that ends the turn. Made anew for each run. */
export interface LineParser {
  (line: string, emit: Emit): TurnResult | undefined;
  /**
   * For an engine that prints one document over several lines: answers its text once it is whole, and the parser is
   * given that instead of the lines.
   */
  whole?: (line: string) => string | undefined;
}

/** What programs print is unknown until it is read field by field. */
export type Fields = Record<string, unknown>;

export function parseObject(line: string): Fields | undefined {
  if (!/^\s*\{/.test(line)) return undefined;
  try {
    return fieldsOf(JSON.parse(line));
  } catch {
    return undefined;
  }
}

export function fieldsOf(value: unknown): Fields | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : undefined;
}

export function listOf(value: unknown): Fields[] {
  return Array.isArray(value) ? value.map(fieldsOf).filter((item) => item !== undefined) : [];
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function numberOf(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

/** A piece of prose that came as a whole: shown, and part of the answer. */
export function emitWhole(emit: Emit, kind: 'text' | 'thinking', text: string): void {
  emit({ type: 'prose', kind, text: '', starts: true });
  if (!text) return;
  emit({ type: 'prose', kind, text, starts: false });
  if (kind === 'text') emit({ type: 'output', text });
}

export function renameKeys(input: Fields, names: Record<string, string> = {}): Fields {
  return Object.fromEntries(Object.entries(input).map(([key, value]) => [names[key] ?? key, value]));
}

/** Whichever of it an agent tells. `status`: what its model's service answered, if it did. */
export function retryOf(attempt: number | undefined, most: number | undefined, status: number | undefined) {
  return attempt ? { retry: { attempt, ...(most && { most }), ...(status && { status }) } } : {};
}
