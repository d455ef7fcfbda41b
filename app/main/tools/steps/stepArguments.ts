import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { parseArgs } from 'node:util';
import type { ToolParts } from '../toolParts.ts';

export type StepParts = Pick<ToolParts, 'agents' | 'checks' | 'lint' | 'previews' | 'studio'>;

type Options = Record<string, { type: 'string' | 'boolean'; short?: string }>;

/** What stands behind a step's name. Options that it does not have are refused. */
export function readArguments<Given extends Options>(args: readonly string[], options: Given) {
  try {
    return parseArgs({ args: [...args], options, allowPositionals: true });
  } catch (failure) {
    throw new Refusal((failure as Error).message.split('. ')[0]!, { cause: failure });
  }
}
