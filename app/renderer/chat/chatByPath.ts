/*
 * Keeps the chat's stores in step with a project's folder, all of them keyed by its path. A move
 * hands the same old and new path to one store after another; a freed path has its entries
 * dropped.
 */
import { moveAgentChoice } from '../composer/agents/agentChoice.ts';
import { forgetDraft, moveDraft } from '../composer/draft/draftStore.ts';
import type { PathKeyed } from '../frame/project/renames.ts';
import { declinedOffers } from './declinedOffers.ts';
import { moveKeep } from './plugins/keepState.ts';
import { forgetReference, moveReference } from '../composer/references/referenceState.ts';
import { moveChats } from '../runs/chats.ts';
import { moveRuns } from '../runs/runList.ts';

/** What was written, chosen and shown in a project's chat goes where its folder goes. */
export const chatByPath: PathKeyed = {
  move(from, { path: to }) {
    moveRuns(from, to);
    moveChats(from, to);
    moveKeep(from, to);
    moveDraft(from, to);
    moveAgentChoice(from, to);
    moveReference(from, to);
    declinedOffers.move(from, to);
  },
  // Covers the draft, the reference and the declined offers; the other stores in move are not
  // touched here.
  free(path) {
    forgetDraft(path);
    forgetReference(path);
    declinedOffers.forget(path);
  },
};
