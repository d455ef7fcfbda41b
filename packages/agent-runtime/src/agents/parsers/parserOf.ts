/*
 * Turns an engine's name into a new line parser; claude and qoder share one factory, and a name
 * without an entry throws.
 */
import type { EngineId } from '../engineFacts.data.ts';
import { createClaudeParser } from './claude.ts';
import type { LineParser } from './parser.ts';

const parsers: Partial<Record<EngineId, () => LineParser>> = { claude: createClaudeParser, qoder: createClaudeParser };

export function createParser(engine: string): LineParser {
  const create = parsers[engine as EngineId];
  if (!create) throw new Error(`unknown engine: ${engine}`);
  return create();
}
