import type { EngineId } from '../engineFacts.data.ts';
import { isEngine, isSessionId } from '../engines.ts';
import { claudeArgs } from './claude.ts';
import { codexArgs } from './codex.ts';
import {
  agyArgs,
  copilotArgs,
  grokArgs,
  hermesArgs,
  openclawArgs,
  opencodeArgs,
  qoderArgs,
  quorArgs,
} from './others.ts';
import type { RunOptions } from './runOptions.ts';

const builders: Record<EngineId, (project: string, options: RunOptions) => string[]> = {
  claude: claudeArgs,
  codex: codexArgs,
  grok: grokArgs,
  agy: agyArgs,
  opencode: opencodeArgs,
  copilot: copilotArgs,
  hermes: hermesArgs,
  openclaw: openclawArgs,
  qoder: qoderArgs,
  quor: quorArgs,
};

/** The arguments of one run. The prompt is none of them: it goes to the agent's input. */
export function engineArgs(engine: string, project: string, options: RunOptions): string[] {
  if (!isEngine(engine)) throw new Error(`unknown engine: ${engine}`);
  const resume = isSessionId(options.resume) ? options.resume : undefined;
  return builders[engine](project, { ...options, resume });
}

/** The run takes its turns as lines on its input, and its process can go on to the next. */
export function takesTurns(args: readonly string[]): boolean {
  const place = args.indexOf('--input-format');
  return place >= 0 && args[place + 1] === 'stream-json' && args.includes('--print');
}
