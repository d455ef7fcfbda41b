/*
 * Lists the conversations held with Codex from its session files, for one project or grouped by
 * folder. Each listing checks the size and time of the newest files, reuses the entries of
 * unchanged ones and replaces the shared map with what it found. Messages are read only when a
 * project's list needs them, and the summary stays on the entry, so it lasts until the file
 * changes.
 */
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { fieldsOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { stat } from 'node:fs/promises';

import { codexFiles, codexIdOf, readFirstRecords, readRecords, truePath } from './sessionFiles.ts';
import { codexMessages, type SessionMessage, sessionTitle } from './sessionMessages.ts';

interface CodexSession {
  harness: 'codex';
  id: string;
  title: string;
  startedAt: string | null;
  messageCount: number;
  source: string;
  messages: SessionMessage[];
  modifiedAt: Epoch;
}

/** What the first line of one state of a file tells. */
interface Entry {
  id: string;
  file: string;
  size: number;
  modifiedAt: Epoch;
  /** Only of a session that a person has held. */
  held?: { source: string; folder: Folder; trueFolder: Folder };
  /**
   * Holds the promise, not its result, so that listings which overlap on the same entry share one
   * read.
   */
  summary?: Promise<CodexSession | undefined>;
}

const newestFiles = 128;
const mostSummaryBytes = 4 * 1024 * 1024;
const sourcesOfPeople = new Set(['cli', 'vscode', 'exec']);

/** Conversations that the person held with Codex. A listing costs one look at each file that has not changed. */
export function createCodexSessions(folderOf: () => Promise<Folder>) {
  let known = new Map<string, Entry>();

  async function entryOf(file: string, id: string): Promise<Entry> {
    const { size, mtimeMs: modifiedAt } = await stat(file);
    const before = known.get(file);
    // The same object goes back, with its summary. A file that grew from 900 to 1200 bytes gets a
    // new entry without one.
    if (before?.size === size && before.modifiedAt === modifiedAt) return before;
    const [first] = await readFirstRecords(file);
    const { cwd, source } = (first?.type === 'session_meta' && fieldsOf(first.payload)) || {};
    const entry = { id, file, size, modifiedAt };
    // An entry without `held` is remembered too, which spares opening that file again until it
    // changes.
    if (!sourcesOfPeople.has(textOf(source)) || !textOf(cwd)) return entry;
    return { ...entry, held: { source: textOf(source), folder: textOf(cwd), trueFolder: await truePath(textOf(cwd)) } };
  }

  async function entries(): Promise<Entry[]> {
    const files = await codexFiles(await folderOf(), newestFiles);
    const read = await Promise.all(
      files.map(async (file) => {
        const id = codexIdOf(file);
        // A file that cannot be read, perhaps removed since it was listed, drops out alone and is
        // tried again at the next listing.
        return id === undefined ? undefined : entryOf(file, id).catch(() => undefined);
      }),
    );
    const found = read.filter((entry) => entry !== undefined);
    // Built anew each time, so files no longer among the newest 128 are forgotten.
    known = new Map(found.map((entry) => [entry.file, entry]));
    return found.toSorted((a, b) => b.modifiedAt - a.modifiedAt);
  }

  return {
    /** Newest first. */
    async of(project: Folder, skip: ReadonlySet<string> = new Set()): Promise<CodexSession[]> {
      const own = (await entries()).filter(
        ({ id, held }) => !skip.has(id) && (held?.folder === project || held?.trueFolder === project),
      );
      const summaries = await Promise.all(own.map((entry) => (entry.summary ??= summarise(entry))));
      return summaries.filter((summary) => summary !== undefined);
    },
    async byFolder(): Promise<Map<Folder, { id: string; modifiedAt: Epoch }[]>> {
      const folders = new Map<Folder, { id: string; modifiedAt: Epoch }[]>();
      // Grouping by the resolved folder puts sessions started through a link and through the real
      // path in one list, newest first.
      for (const { id, modifiedAt, held } of await entries())
        if (held) folders.set(held.trueFolder, [...(folders.get(held.trueFolder) ?? []), { id, modifiedAt }]);
      return folders;
    },
    warm: (): Promise<unknown> => entries(),
  };
}

async function summarise({ id, file, modifiedAt, held }: Entry): Promise<CodexSession | undefined> {
  const messages = codexMessages(await readRecords(file, mostSummaryBytes).catch(() => []));
  const asked = messages.find(({ role }) => role === 'user');
  if (!asked || !held) return undefined;
  // `asked` was found, so `messages[0]` exists, though it need not be the person's.
  const facts = { title: sessionTitle(asked.text), startedAt: messages[0]!.at, messageCount: messages.length };
  return { harness: 'codex', id, ...facts, source: held.source, messages, modifiedAt };
}
