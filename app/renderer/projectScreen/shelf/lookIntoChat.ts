import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useStore } from 'zustand';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { flyIntoMessage } from '../../composer/flyIntoMessage.ts';
import { referencesOf, withTokens, writePillToken } from '../../composer/references/promptReference.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { track } from '../../frame/reports.ts';
import { catalogStillAddress } from '../../player/catalogAddress.ts';
import { showChat } from '../../studio/layout/layout.ts';
import { lookKey } from './useCaptions.ts';

const namedIn = (words: string) => referencesOf(words, 'catalog').map(({ name }) => name);

/** The looks and pieces of the catalogue that the message names which the person is writing. */
export function useItemsInChat(project: Folder): string[] {
  return namedIn(useStore(draftOf(project), ({ words }) => words));
}

/** For the agent, who builds it into the film as the person says. */
export function putItemIntoChat(project: Folder, { name, title, type, still }: CatalogItem): void {
  const draft = draftOf(project);
  track(`catalog_item_used:chat:${name}`);
  if (!namedIn(draft.getState().words).includes(name)) {
    const picture = still && catalogStillAddress(name, still);
    const token = writePillToken({ t: 'catalog', name, title, type, still: picture });
    draft.setState(({ words }) => ({ words: withTokens(words, [token]) }));
    flyIntoMessage(name, `catalog:${name}`);
    noticeChannel('editor').showNotice(`${title} is in the chat. Say where it belongs, and send.`, 'info');
  }
  showChat();
  requestAnimationFrame(focusComposer); // the chat may have been folded until now
}

/** For the agent, who makes captions like these; the film stays as it is. The sentence is the person's to change. */
export function putLookIntoChat(project: Folder, look: CaptionLook): void {
  const { id, looks, title } = look;
  const draft = draftOf(project);
  track(`caption_style_used:tab:${lookKey(look)}`);
  if (!namedIn(draft.getState().words).includes(id)) {
    const token = writePillToken({ t: 'catalog', name: id, title, type: 'caption style' });
    draft.setState(({ words }) => ({
      words: `${withTokens(words, ['Add captions like', token]).trimEnd()}: ${looks}`,
    }));
    flyIntoMessage(id, `catalog:${id}`);
    const told = `${title} is in the chat. Nothing was added to the timeline; edit the sentence and send.`;
    noticeChannel('captions').showNotice(told, 'info');
  }
  focusComposer();
}
