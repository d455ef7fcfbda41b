/*
 * Hands a picked idea, reference or save to the prompt through startBarActions and then goes to
 * Home, where it can be seen. A save takes one of the other two ways, so it does not navigate by
 * itself.
 */
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { promptMomentOf } from '../../inspirations/promptMomentOf.ts';
import { referenceOf } from '../../inspirations/savedStore.ts';
import type { FeedItem } from '../feed/feedItem.ts';
import { startBarActions } from '../start/startBarActions.ts';

// There is no prompt on the page of inspirations: what is picked waits in the one on Home.

export function addIdea({ moment, template }: FeedItem): void {
  if (moment) startBarActions.remixMoment(promptMomentOf(moment));
  else startBarActions.pickTemplate(template);
  void navigateTo({ kind: 'home' });
}

export function addReference(reference: PromptReference): void {
  startBarActions.add(reference);
  void navigateTo({ kind: 'home' });
}

/**
 * A moment comes before a template, and a save with neither, such as a plain link, is added as a
 * reference.
 */
export function addSaved(saved: Inspiration): void {
  if (saved.moment) addIdea({ moment: saved.moment });
  else if (saved.template) addIdea({ template: saved.template });
  else addReference(referenceOf(saved));
}
