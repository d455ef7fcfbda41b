/*
 * Puts an agent's calls into short sentences, in the present while the last one runs and in the
 * past afterwards. callKind sorts a call, and stepWords words a group of one kind by its last
 * call, so the group must not be empty. failedWords does the same for a single call that went
 * wrong, and borrows from stepWords where it has no sentence of its own.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { callWords as computerWords, computerAction } from '@vantora/studio-contracts/runs/computerWords.ts';
import { ownToolWords } from '@vantora/studio-contracts/runs/ownToolWords.ts';
import { appToolWords } from '../narration/shellCommands.ts';
import { fileWords, isPage } from '../../media/fileWords.ts';

export type Call = Extract<LogEntry, { kind: 'step' | 'command' }>;

/** Calls of one kind, made one after the other, are one step of the thread. */
export type CallKind = 'read' | 'look' | 'search' | 'write' | 'edit' | 'command' | 'check' | 'web' | 'other';

/**
 * A name that is not listed becomes 'other', and otherWords then makes its sentence from the name
 * itself.
 */
const kinds: Record<string, CallKind> = {
  Read: 'read',
  LS: 'search',
  Glob: 'search',
  Grep: 'search',
  Write: 'write',
  Edit: 'edit',
  MultiEdit: 'edit',
  NotebookEdit: 'edit',
  fileChange: 'edit',
  file_change: 'edit',
  Bash: 'command',
  WebFetch: 'web',
  WebSearch: 'web',
  web_search: 'web',
};

export function callKind(call: Call): CallKind {
  // Only a command that appToolWords knows becomes a 'check', which is why stepWords can rely on
  // getting words for it.
  if (call.kind === 'command') return appToolWords(call.command) ? 'check' : 'command';
  const kind = kinds[call.name] ?? 'other';
  return kind === 'read' && kindOf(call.file ?? call.target) === 'image' ? 'look' : kind;
}

/** What a call acts on, in a person's words. */
export function callSubject(call: Call): string {
  // An empty description falls back to the command as well, hence `||`.
  if (call.kind === 'command') return call.description || call.command;
  return call.file ? fileWords(call.file) : call.target;
}

/** One step of the thread in words. `now`: its last call still runs. */
export function stepWords(calls: readonly Call[], now: boolean): string {
  const last = calls.at(-1)!;
  // Reading the same file twice leaves one subject, so the step names it instead of counting.
  const subjects = [...new Set(calls.map(callSubject).filter(Boolean))];
  const [subject = ''] = now ? [callSubject(last)] : subjects;
  const many = !now && subjects.length > 1;
  switch (callKind(last)) {
    case 'read':
      // listFiles gets paths, not the words in `subjects`, because it tells the film and the
      // scenes apart by path.
      return now ? `Reading ${subject}` : `Read ${many ? listFiles(calls.map(pathOf)) : subject}`;
    case 'look':
      return now ? `Looking at ${subject}` : `Looked at ${many ? `${subjects.length} images` : subject}`;
    case 'search':
      return now ? 'Looking through the project' : 'Looked through the project';
    case 'write':
      return now ? `Writing ${subject}` : `Wrote ${many ? listFiles(calls.map(pathOf)) : subject}`;
    case 'edit':
      return now ? `Editing ${subject}` : `Edited ${many ? listFiles(calls.map(pathOf)) : subject}`;
    case 'check':
      return appToolWords((last as Extract<Call, { kind: 'command' }>).command)![now ? 0 : 1];
    case 'command':
      return commandWords(calls, now);
    case 'web':
      return now ? 'Looking on the web' : 'Looked on the web';
    case 'other':
      return otherWords(last, now);
  }
}

/** What went wrong, for a call that did not do its work. */
export function failedWords(call: Call): string {
  const subject = callSubject(call);
  if (call.declined) return 'You said no to this step';
  // A command is quoted as it stands, since lower case could change its meaning. Another call
  // continues the sentence: "Not allowed: looking on the web".
  if (call.blocked) return `Not allowed: ${call.kind === 'command' ? subject : stepWords([call], true).toLowerCase()}`;
  switch (callKind(call)) {
    case 'read':
    case 'look':
      return `Could not read ${subject}`;
    case 'write':
    case 'edit':
      return `Could not change ${subject}`;
    case 'command':
      return `Did not work: ${subject}`;
    default:
      // Left are searches, checks, the web and other tools: "Looked on the web, without success".
      return `${stepWords([call], false)}, without success`;
  }
}

function commandWords(calls: readonly Call[], now: boolean) {
  const last = calls.at(-1)!;
  if (!now && calls.length > 1) return `Ran ${calls.length} commands`;
  const { command, description } = last as Extract<Call, { kind: 'command' }>;
  // A description is shown unchanged in both tenses.
  return description || (now ? `Running ${command}` : `Ran ${command}`);
}

const pathOf = (call: Call) => (call.kind === 'step' ? (call.file ?? call.target) : '');

/** "the film and 9 scenes", "3 files". */
export function listFiles(all: readonly string[]): string {
  const paths = new Set(all);
  if (paths.size === 1) return fileWords(all[0]!);
  const pages = [...paths].filter(isPage);
  const isFilm = paths.has(FILM_PAGE);
  // One path that is no page turns the whole list into a count of files.
  if (pages.length !== paths.size) return `${paths.size} files`;
  // Ten pages with the film among them give 9, so "the film and 9 scenes". With the film and one
  // other page, that page is named.
  const scenes = pages.length - Number(isFilm);
  const words = scenes === 1 ? fileWords(pages.find((path) => path !== FILM_PAGE)!) : `${scenes} scenes`;
  return isFilm ? `the film and ${words}` : words;
}

function otherWords(call: Call, now: boolean) {
  // callKind never gives 'other' for a command; this narrows the type, so that `name` can be read
  // below.
  if (call.kind === 'command') return call.command;
  // The first part ends at the earliest double underscore: `mcp__a__b__c` leaves `b__c`, which
  // reads "Used b c" if nothing below knows the tool.
  const tool = /^mcp__.+?__(.+)$/.exec(call.name)?.[1] ?? call.name;
  if (computerAction(call.name)) return `${computerWords(tool, {}).verbs[now ? 0 : 1]} ${call.target}`.trim();
  const own = ownToolWords(tool);
  if (own) return own[now ? 0 : 1];
  const words = tool.replaceAll(/[._]+/g, ' ').trim();
  // A name made only of dots and underscores leaves no words, hence "a tool".
  return `${now ? 'Using' : 'Used'} ${words || 'a tool'}`;
}
