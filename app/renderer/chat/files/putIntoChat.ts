import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { withTokens, writePillToken } from '../../composer/references/promptReference.ts';

/** Files of the project, into the request that the person writes. */
export function putIntoChat(project: Folder, files: readonly { path: ProjectPath; name: string; kind: MediaKind }[]) {
  const tokens = files.map(({ kind, name, path }) => writePillToken({ t: 'file', path, name, kind }));
  draftOf(project).setState(({ words }) => ({ words: withTokens(words, tokens) }));
}
