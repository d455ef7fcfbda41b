/*
 * Lists, keeps and drops the files of a draft for the person's own page. Every handler gets the
 * draft store through one check, so a page that is not the person's is refused before the store is
 * used.
 */
import type { assetsBridge } from '@vantora/studio-contracts/bridge/areas/assets.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Host } from '../host.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import { readReferencePath } from './linkHandlers.ts';
import { draftFilesOf } from './referenceService.ts';

type DraftFileHandlers = Pick<
  Handlers<typeof assetsBridge>,
  'assets:draftFiles' | 'assets:keepDraftFiles' | 'assets:dropDraftFiles'
>;

/** What a person has put into a film that has not begun. */
export function buildDraftFileHandlers(host: Host): DraftFileHandlers {
  const drafts = draftFilesOf(host);
  const own = (event: CallEvent) => {
    if (!isPersonsPage(event)) throw new Refusal('This page may use the files of its own project alone.');
    return drafts;
  };
  // The handlers are async, so a refusal thrown by the check reaches the caller as a rejected
  // promise. In keepDraftFiles the check also runs before any path is read.
  return {
    'assets:draftFiles': async (event, draft) => own(event).list(draft),
    'assets:keepDraftFiles': async (event, draft, files) =>
      own(event).keep(
        draft,
        files.map((path) => readReferencePath(host, path, event)),
      ),
    'assets:dropDraftFiles': async (event, draft, files) => own(event).drop(draft, files.map(String)),
  };
}
