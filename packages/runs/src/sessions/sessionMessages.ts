/*
 * Turns the session files of three agents into one common list of what was said.
 * `readSessionMessages` takes the engine's entry in `readers`, finds the file by id, compares its
 * time and size with the last reading and, if they differ, parses the records and maps them. The
 * mappers pass over tool traffic and text that the agent's program put in, and hand the rest to
 * `message`, which trims it, limits its length and answers an empty list when nothing is left.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { type Fields, fieldsOf, listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { stat } from 'node:fs/promises';

import {
  codexFiles,
  codexIdOf,
  findClaudeSession,
  findGrokSession,
  isSessionFileId,
  readRecords,
  type SessionFolders,
  type Watermark,
} from './sessionFiles.ts';

/** What the person or the agent said, without the scaffolding of the agent's program. */
export interface SessionMessage {
  role: 'user' | 'assistant';
  text: string;
  /** An ISO time. */
  at: string | null;
}

const longestMessage = 20_000;
const longestTitle = 80;

const claudeScaffolding = /^\s*(?:<command-|<local-command|\[Request interrupted)/;
const codexScaffolding =
  /^\s*(?:<recommended_plugins>|# AGENTS\.md instructions|<environment_context>|<in-app-browser-context|<user_instructions>|<permissions|<collaboration_mode>)/;

const isRole = (role: unknown): role is SessionMessage['role'] => role === 'user' || role === 'assistant';

function message(role: SessionMessage['role'], texts: readonly string[], at: unknown): SessionMessage[] {
  const text = texts
    .filter((part) => part.trim())
    .join('\n\n')
    .trim();
  return text ? [{ role, text: text.slice(0, longestMessage), at: textOf(at) || null }] : [];
}

const textsOf = (content: unknown, types: readonly string[]) =>
  listOf(content)
    .filter(({ type }) => types.includes(textOf(type)))
    .map(({ text }) => textOf(text));

export function claudeMessages(records: readonly Fields[]): SessionMessage[] {
  return records.flatMap(({ type, isMeta, isSidechain, message: said, timestamp }) => {
    if (!isRole(type) || isMeta || isSidechain) return [];
    const content = fieldsOf(said)?.content;
    const texts = typeof content === 'string' ? [content] : textsOf(content, ['text']);
    if (type === 'assistant') return message(type, texts, timestamp);
    // Reminders go first: a text that holds nothing else turns blank and is dropped by `message`,
    // and scaffolding behind a reminder then stands at the start, where the pattern looks for it.
    const typed = texts
      .map((text) => text.replaceAll(/<system-reminder>[^]*?<\/system-reminder>/g, ''))
      .filter((text) => !claudeScaffolding.test(text));
    return message(type, typed, timestamp);
  });
}

export function codexMessages(records: readonly Fields[]): SessionMessage[] {
  return records.flatMap(({ type, payload, timestamp }) => {
    const { content, role, type: kind } = fieldsOf(payload) ?? {};
    if (type !== 'response_item' || kind !== 'message' || !isRole(role)) return [];
    const texts = textsOf(content, ['input_text', 'output_text']);
    return message(role, role === 'user' ? texts.filter((text) => !codexScaffolding.test(text)) : texts, timestamp);
  });
}

const grokRoles = new Map<unknown, SessionMessage['role']>([
  ['user_message_chunk', 'user'],
  ['agent_message_chunk', 'assistant'],
]);

/**
 * Speech comes in chunks here, so successive ones of the same role are joined: "Hel" and "lo"
 * become one "Hello" with the time of the first. Other updates are skipped and do not end a
 * message. Trimming waits until all is joined, or spaces at the edges of chunks would be lost.
 */
function grokMessages(records: readonly Fields[]): SessionMessage[] {
  const joined: SessionMessage[] = [];
  for (const { params, timestamp } of records) {
    const update = fieldsOf(fieldsOf(params)?.update);
    const [role, content] = [grokRoles.get(update?.sessionUpdate), fieldsOf(update?.content)];
    if (!role || content?.type !== 'text') continue;
    // This time is in seconds; a missing one counts as 0 and ends up as null.
    const [last, seconds] = [joined.at(-1), numberOf(timestamp) ?? 0];
    if (last?.role === role) last.text += textOf(content.text);
    else joined.push({ role, text: textOf(content.text), at: seconds > 0 ? new Date(seconds * 1000).toJSON() : null });
  }
  return joined.flatMap(({ role, text, at }) => message(role, [text], at));
}

interface Reading {
  folders: SessionFolders;
  project: Folder;
  /** The file as it was last read: nothing is read while it is the same. */
  seen?: Watermark;
}

const readers = {
  claude: { find: (id: string, { folders }: Reading) => findClaudeSession(folders, id), read: claudeMessages },
  codex: {
    // `codexIdOf` answers in lower case, so the id asked for must be lowered too.
    find: async (id: string, { folders }: Reading) =>
      (await codexFiles(folders.codex)).find((file) => codexIdOf(file) === id.toLowerCase()),
    read: codexMessages,
  },
  grok: {
    find: (id: string, { folders, project }: Reading) => findGrokSession(folders, id, project),
    read: grokMessages,
  },
};

/**
 * Only own keys count, so a name that objects inherit, such as "toString", is no engine.
 */
export const keepsReadableSessions = (engine: unknown): engine is keyof typeof readers =>
  typeof engine === 'string' && Object.hasOwn(readers, engine);

export async function readSessionMessages(
  engine: string,
  id: string,
  reading: Reading,
): Promise<{ messages: SessionMessage[]; file: Watermark }> {
  // The id is checked before a finder runs, because `findGrokSession` makes it a part of a path
  // without looking at it.
  if (!isSessionFileId(id)) throw new Refusal('Unknown session.');
  if (!keepsReadableSessions(engine)) throw new Refusal('Unknown harness.');
  const path = await readers[engine].find(id, reading);
  if (!path) throw new Refusal('Session not found.');
  // The watermark is taken before the reading. Records added in between are then in the messages
  // while the mark is still the old one, so the next call reads again; the other order could pass
  // over them.
  const { mtimeMs, size } = await stat(path);
  const isKnown = reading.seen?.mtimeMs === mtimeMs && reading.seen.size === size;
  return { messages: isKnown ? [] : readers[engine].read(await readRecords(path)), file: { mtimeMs, size } };
}

export function sessionTitle(text: string): string {
  const line = text
    .replaceAll(/<\/?pasted_content\b[^>]*>/g, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim();
  // A line of 80 characters stays whole; one of 81 is cut to 79 and the ellipsis, which makes 80
  // again.
  return line.length > longestTitle ? `${line.slice(0, longestTitle - 1)}…` : line;
}
