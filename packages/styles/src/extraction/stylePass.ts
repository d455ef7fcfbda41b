/*
 * Carries one question to the model and back: fillPrompt makes the prompt, runStylePass sends it
 * with its pictures and answers the raw text, and objectIn or recordsIn take the JSON out of it.
 */
import { type Fields, listOf, parseObject } from '@vantora/agents/parsers/parser.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { join } from 'node:path';
import { type ModelBlock, modelBlocks } from './modelBlocks.ts';

export type AskModel = (question: {
  system: string;
  blocks: ModelBlock[];
  signal: AbortSignal;
}) => Promise<{ text: string; replies: { stop_reason: unknown; usage: unknown }[]; cut: boolean }>;

export interface PassParts {
  ask: AskModel;
  /** Keeps what was asked and answered. */
  folder: Folder;
  signal: AbortSignal;
}

interface Pass {
  /**
   * Also names the file under raw, so the passes of one run need different names.
   */
  name: string;
  system: string;
  prompt: string;
  images?: readonly string[];
}

/** One question to the model. Its answer is kept before anybody looks at it. */
export async function runStylePass({ ask, folder, signal }: PassParts, pass: Pass): Promise<string> {
  // Stops before any picture is read.
  signal.throwIfAborted();
  const blocks = await modelBlocks(pass.prompt, pass.images ?? []);
  const { cut, replies, text } = await ask({ system: pass.system, blocks, signal });
  await writeText(folder, `raw/${pass.name}.json`, JSON.stringify({ replies, text }, null, 1));
  const failed = (why: string) => new Error(`Style extraction ${pass.name}: ${why}`);
  if (!text.trim()) throw failed('the model returned no answer.');
  // A reply that was cut is refused even where its text would still parse.
  if (cut) throw failed('the reply was cut off at the output limit.');
  return text;
}

export const writeText = (folder: Folder, path: string, text: string): Promise<void> =>
  writeWhole(join(folder, path), text);

/** The object in an answer, also with words or a fence around it. */
export function objectIn(text: string): Fields {
  // Reaches from the first { to the last }. With no brace at all this is slice(-1, 0), an empty
  // text.
  const found = parseObject(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
  if (!found) throw new Error('The answer of the model holds no JSON object.');
  return found;
}

export const recordsIn = (text: string, name: string): Fields[] => listOf(objectIn(text)[name]);

/** "{name}" is a value, "{{" a brace. */
export function fillPrompt(template: string, values: Record<string, string | number>): string {
  // Doubled braces are tried first, so {{{k}}} gives the value of k in single braces.
  return template.replaceAll(/\{\{|\}\}|\{(\w+)\}/g, (found, name: string | undefined) => {
    if (name === undefined) return found[0]!;
    // A slot without a value fails here, before the model is asked; values without a slot are
    // ignored.
    if (!(name in values)) throw new Error(`The prompt lacks ${name}.`);
    return String(values[name]);
  });
}
