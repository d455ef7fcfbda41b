import type { ListedSession } from '@vantora/studio-contracts/runs/sessionView.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { textOf } from '@vantora/agents/parsers/parser.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

import { cleanAnswer } from '../cleanWords.ts';
import {
  claudeFoldersOf,
  isSessionFileId,
  namesIn,
  readFirstRecords,
  type SessionFolders,
  truePath,
} from './sessionFiles.ts';
import { claudeMessages, sessionTitle } from './sessionMessages.ts';
import { type QuorSession, quorRecords } from './view/quorRecords.ts';

/** A time in which a project lay in a folder; another project may lie there before and after. */
export interface FolderTime {
  path: Folder;
  since: Epoch;
  until: Epoch;
}

const mostListed = 100;

/** A session whose start is not known counts only for the project that lies there now. */
function startedWithin(times: readonly FolderTime[], folders: readonly Folder[], start: Epoch | undefined) {
  return times.some(
    ({ path, since, until }) =>
      folders.includes(path) && (start === undefined ? until === Infinity : start >= since && start < until),
  );
}

const timeOf = (text: unknown): Epoch | undefined => Date.parse(textOf(text)) || undefined;

function titleOf(records: Parameters<typeof claudeMessages>[0], id: string): string {
  const typed = claudeMessages(records).map(({ role, text }) => (role === 'user' ? cleanAnswer(text) : ''));
  return sessionTitle(typed.find(Boolean) ?? '') || id;
}

/** Newest first. Different folders can share a name there, so each file must say itself where it was held. */
export async function listClaudeSessions(folders: SessionFolders, times: readonly FolderTime[]) {
  const listed = new Map<string, ListedSession>();
  const spellings = await Promise.all(times.map(async ({ path }) => [path, await truePath(path)]));
  for (const folder of new Set(spellings.flat().flatMap((path) => claudeFoldersOf(folders, path)))) {
    for (const name of await namesIn(folder)) {
      const id = name.replace(/\.jsonl$/, '');
      if (id === name || !isSessionFileId(id) || listed.has(id)) continue;
      const file = join(folder, name);
      const [facts, records] = await Promise.all([stat(file), readFirstRecords(file)]).catch(() => []);
      const cwd = textOf(records?.find((record) => record.cwd)?.cwd);
      if (!facts || !records || !cwd) continue;
      const start = timeOf(records.find(({ timestamp }) => timestamp)?.timestamp);
      const there = spellings.filter((both) => both.includes(cwd)).flat();
      if (!startedWithin(times, [await truePath(cwd), ...there], start)) continue;
      const { birthtimeMs, mtimeMs: modified, size: bytes } = facts;
      listed.set(id, { id, title: titleOf(records, id), start: start ?? birthtimeMs, modified, bytes });
    }
  }
  return [...listed.values()].toSorted((a, b) => b.modified - a.modified).slice(0, mostListed);
}

/** `stored`: what the hosted agent keeps for the project, under all paths that it has had. */
export function listQuorSessions(stored: readonly QuorSession[]): ListedSession[] {
  return stored.slice(0, mostListed).map((session) => {
    const { id, header, events, modified, bytes } = session;
    const start = timeOf(header.createdAt) ?? (Number(header.createdAt) || Number(events[0]?.time) || modified);
    return { id, title: titleOf(quorRecords(session), id), start, modified, bytes, engine: 'quor' };
  });
}
