/*
 * Writes a token for each file into the project's draft, reports each by its kind, and sends the
 * first few flying into the message.
 */
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { flyIntoMessage } from '../../composer/flyIntoMessage.ts';
import { track } from '../../frame/reports.ts';
import { withTokens, writePillToken } from '../../composer/references/promptReference.ts';

/** More at once would be a swarm. */
const MOST_FLYING = 6;

/** Files of the project, into the request that the person writes. */
export function putIntoChat(project: Folder, files: readonly { path: ProjectPath; name: string; kind: MediaKind }[]) {
  // Tokens are made first and added in one change of the draft. With nine files, nine tokens are
  // written and nine reported, but six fly.
  const tokens = files.map(({ kind, name, path }) => writePillToken({ t: 'file', path, name, kind }));
  draftOf(project).setState(({ words }) => ({ words: withTokens(words, tokens) }));
  for (const { kind } of files) track(`media_item_used:chat:${kind}`);
  for (const { path } of files.slice(0, MOST_FLYING)) flyIntoMessage(path, path);
}
