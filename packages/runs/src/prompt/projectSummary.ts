/*
 * Reads the project's record and its film page side by side and turns them into the lines that
 * introduce the folder to an agent, plus the frame size when the page yields one. composeRunPrompt
 * measures marks in that size, and leaves the summary out of a resumed conversation.
 */
import { readPlain } from '@vantora/system/files/readPlain.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { fieldsOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { basename, join } from 'node:path';

import { quote } from './quote.ts';

/** What the project is, as it stands on disk now. Never fails: a damaged project is what an agent may have to mend. */
export async function readProject(project: Folder): Promise<{ summary: string; size?: Size }> {
  // Each read has its own fallback, so a damaged record does not cost the facts of the page, nor
  // the other way round.
  const [record, page] = await Promise.all([
    readJsonOr(join(project, 'project.json'), {}).catch(() => ({})),
    readPlain(join(project, FILM_PAGE)).catch(() => ''),
  ]);
  // A name of nothing but spaces counts as none, and the folder's name takes its place.
  const name = textOf(fieldsOf(record)?.name).trim() || basename(project);
  const facts = compositionFactsOf(page);
  const length = facts?.duration ? `${facts.duration}s ` : '';
  const summary = [
    `Project: ${quote(name)}, the folder ${quote(project)}.`,
    ...(facts ? [`Entry: index.html, ${length}at ${facts.width}x${facts.height}.`] : []),
    "Work on this folder may also have happened outside this chat (a terminal agent, another session), so read the folder's current state, not only this conversation.",
  ].join('\n');
  return { summary, ...(facts && { size: { width: facts.width, height: facts.height } }) };
}
