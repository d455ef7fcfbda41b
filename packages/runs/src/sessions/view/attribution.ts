/*
 * Reads the JSONL records kept beside one harness session and sorts the injected texts in them by
 * how they reach the view. Results rewritten for a tool call are grouped by that call, texts
 * restored after a compaction are listed, and the rest go into a lookup from text to plugin. The
 * view builder queries the lookup while it walks the transcript and places the other two groups
 * after the walk.
 */
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';

import { attributionFolder } from '@vantora/agents/harness/runRecord.ts';
import { type Fields, listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { recordsOf } from '../sessionFiles.ts';

/** A text that a plugin put into the conversation. */
interface Injected {
  plugin: string;
  text: string;
  kind: string;
  at: Epoch;
  delivered: boolean;
}

/** What a harness wrote down beside a session about its plugins. */
export function attributionRecords(project: Folder, harness: string, sessionId: string): Promise<Fields[]> {
  // A failed read gives an empty list, so the view is still built, without attribution. An error
  // thrown while parsing the bytes is not caught here.
  return readInside(project, `${attributionFolder}/${harness}-${sessionId}.jsonl`).then(
    (bytes) => recordsOf(String(bytes)),
    () => [],
  );
}

export function indexAttribution(records: readonly Fields[]) {
  const rewrites = new Map<string, Injected[]>();
  const restorations: Injected[] = [];
  const known = new Map<string, Injected>();
  const keyOf = (tool: string, text: string) => `${tool}\n${text.trim()}`;

  for (const { type, kind, toolUseId, inline, delivered, at, entries } of records) {
    if (type !== 'injection') continue;
    const tool = textOf(toolUseId);
    for (const entry of listOf(entries)) {
      const told = { kind: textOf(kind), at: numberOf(at) ?? 0, delivered: delivered !== false };
      const injected = { plugin: textOf(entry.plugin), text: textOf(entry.text), ...told };
      // An afterTool record without a tool id falls through to the lookup. There, a later text
      // under the same key replaces the earlier one.
      if (kind === 'afterTool' && tool) rewrites.set(tool, [...(rewrites.get(tool) ?? []), injected]);
      else if (kind === 'afterCompaction' && !inline) restorations.push(injected);
      else known.set(keyOf(tool, injected.text), injected);
    }
  }
  return {
    prompt: records.findLast(({ type }) => type === 'prompt'),
    rewrites,
    restorations,
    /** The plugin that wrote a text which turns up in the conversation. */
    authorOf: (text: string, tool = '') => known.get(keyOf(tool, text)) ?? known.get(keyOf('', text)),
  };
}

export type Attribution = ReturnType<typeof indexAttribution>;
