/*
 * Explains what the model was given beside the conversation: the system prompt, the tools, and the
 * tools known by name alone. Prompt and tools come from recorded request shapes, with a prompt
 * snapshot as fallback for the prompt. Known texts of plugins and the app are then searched for in
 * the prompt, and the stretches between them are credited to Claude Code. Tools are matched to
 * plugins by name.
 */
import type { ContextSource, PromptPart, SessionView } from '@vantora/studio-contracts/runs/sessionView.ts';

import { type Fields, fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { contentText, cutText, promptPart } from './pieces.ts';

interface Shape {
  system: string[];
  tools: Fields[];
}

/**
 * Accepts a single value as well as a list, and drops entries without text.
 */
const textsIn = (list: unknown): string[] =>
  (Array.isArray(list) ? list : [list]).map((part: unknown) => contentText([part])).filter(Boolean);

export function shapeOf({ shape }: Fields): Shape {
  const { system, tools } = fieldsOf(shape) ?? {};
  return { system: textsIn(system), tools: listOf(tools) };
}

const attachmentsOf = (records: readonly Fields[], type: string) =>
  listOf(records.map(({ attachment }) => attachment)).filter((attachment) => attachment.type === type);

/** What the model was last sent beside the conversation. */
export function lastShape(records: readonly Fields[]): Shape {
  const { system, tools } = shapeOf(records.findLast(({ type }) => type === 'api-request-shape') ?? {});
  // The first snapshot is used, but just for the prompt and when the last shape has none. Tools
  // have no such fallback.
  const [snapshot] = attachmentsOf(records, 'prompt_snapshot');
  return { system: system.length ? system : textsIn(snapshot?.systemPrompt), tools };
}

interface Known {
  source: ContextSource;
  label: string;
  text: string;
}

function knownTexts(prompt: Fields | undefined, appended: readonly string[]): Known[] {
  const ofPlugin = ({ plugin, text }: Fields, hook: string, label: string): Known => ({
    source: { at: 'plugin', plugin: textOf(plugin), hook },
    label,
    text: textOf(text).trim(),
  });
  const sections = listOf(prompt?.sections)
    .map((section) => ofPlugin(section, 'guidance', textOf(section.name) || textOf(section.plugin)))
    .filter(({ text }) => text);
  const rules = appended.map((whole): Known => {
    // An appended text may already contain plugin guidance, so it is cut where the earliest
    // section begins and that section is credited separately. In "Rules. Guide" with the section
    // "Guide" at 7, "Rules." remains. With no section found, Math.min of nothing gives Infinity
    // and the whole text is kept.
    const first = Math.min(...sections.map(({ text }) => whole.indexOf(text)).filter((place) => place >= 0));
    const label = first === Infinity ? 'Vantora chat rules and Mod guidance' : 'Vantora chat rules';
    return { source: { at: 'app', kind: 'chat rules' }, label, text: whole.slice(0, first).trim() };
  });
  const replaced = ofPlugin(fieldsOf(prompt?.systemPrompt) ?? {}, 'system prompt', "Replaces Claude Code's own prompt");
  // Empty texts must go, because indexOf finds an empty string at 0 and would give it a part of
  // its own.
  return [replaced, ...sections, ...rules].filter(({ text }) => text);
}

/** The system prompt, split by who wrote it. What nobody else is known to have written is the program's own. */
export function promptPartsOf(system: readonly string[], prompt: Fields | undefined, appended: readonly string[]) {
  const known = knownTexts(prompt, appended);
  return system.flatMap((whole) => {
    const finds = known
      .map((one) => ({ ...one, start: whole.indexOf(one.text) }))
      .filter(({ start }) => start >= 0)
      .toSorted((a, b) => a.start - b.start || b.text.length - a.text.length);
    const parts: PromptPart[] = [];
    let cursor = 0;
    // Credits the unclaimed text from the cursor up to the given end. Gaps of pure whitespace give
    // no part.
    const addGap = (end: number) => {
      const text = whole.slice(cursor, end).trim();
      if (text) parts.push(promptPart({ at: 'claude-code', kind: 'system prompt' }, 'Claude Code', text));
    };
    for (const { source, label, text, start } of finds) {
      // A text that begins inside one already placed is skipped, so no stretch is counted twice.
      // In "Base. Guide. End." with "Guide." known at 6, the gap is "Base.", the cursor moves to
      // 12, and "End." is the final gap.
      if (start < cursor) continue;
      addGap(start);
      parts.push(promptPart(source, label, text));
      cursor = start + text.length;
    }
    addGap(whole.length);
    return parts;
  });
}

export function toolsOf(tools: readonly Fields[], prompt: Fields | undefined): SessionView['tools'] {
  function sourceOf(name: string): ContextSource {
    // A plugin that added the tool takes precedence over one that merely described it.
    const added = listOf(prompt?.tools).find((tool) => tool.name === name);
    const described = listOf(prompt?.described).find(({ tool }) => tool === name);
    if (added ?? described)
      return { at: 'plugin', plugin: textOf((added ?? described)!.plugin), hook: added ? 'tool' : 'description' };
    // The lazy match stops at the next double underscore, so mcp__files__read gives the server
    // files.
    const server = /^mcp__(.+?)__/.exec(name)?.[1];
    return { at: 'claude-code', kind: server ? `MCP server ${server}` : 'built-in tool' };
  }
  // The size covers the whole definition as JSON, including its input schema, not just the
  // description shown.
  return tools.map((tool) => ({
    name: textOf(tool.name),
    description: cutText(textOf(tool.description)),
    chars: JSON.stringify(tool).length,
    source: sourceOf(textOf(tool.name)),
  }));
}

/** Tools that the model knew by name only. */
export function deferredOf(records: readonly Fields[]): SessionView['deferred'] {
  const changes = attachmentsOf(records, 'deferred_tools_delta');
  const namesIn = (list: unknown) =>
    Array.isArray(list) ? list.map((one: unknown) => textOf(one) || textOf(fieldsOf(one)?.name)) : [];
  // Changes are replayed in record order: adding A and B, then removing A, leaves B. Within one
  // change removals come last, so a name in both lists ends up removed.
  const names = new Set<string>();
  for (const { addedNames, removedNames } of changes) {
    for (const name of namesIn(addedNames)) names.add(name);
    for (const name of namesIn(removedNames)) names.delete(name);
  }
  // Pending and failed servers are a state rather than a change, so the latest record alone
  // supplies them.
  const { pendingMcpServers, failedMcpServers } = changes.at(-1) ?? {};
  return { names: [...names], pending: namesIn(pendingMcpServers), failed: namesIn(failedMcpServers) };
}
