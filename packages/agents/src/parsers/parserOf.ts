/*
 * Finds the parser for an engine by its id. The entries are factories and not parsers, because a
 * parser may keep state between lines and each run needs its own. An engine id without an entry
 * here fails the type check.
 */
import type { EngineId } from '../engineFacts.data.ts';
import { createClaudeParser } from './claude.ts';
import { createCodexParser } from './codex.ts';
import {
  createAgyParser,
  createCopilotParser,
  createGrokParser,
  createHermesParser,
  createOpenclawParser,
  createOpencodeParser,
} from './others.ts';
import type { LineParser } from './parser.ts';
import { createQuorParser } from './quor.ts';

export const parsers: Record<EngineId, () => LineParser> = {
  claude: createClaudeParser,
  codex: createCodexParser,
  grok: createGrokParser,
  agy: createAgyParser,
  opencode: createOpencodeParser,
  copilot: createCopilotParser,
  hermes: createHermesParser,
  openclaw: createOpenclawParser,
  // It writes Claude's form.
  qoder: createClaudeParser,
  quor: createQuorParser,
};
