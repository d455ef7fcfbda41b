/*
 * Turns pasted text into a saved inspiration. Text goes through `readLink`, which answers a full
 * address or nothing, then `checkLink`, which compares it with what is already saved, and only
 * then `saveLink` starts a pending save through the desktop bridge. `useLinkPaste` ties the three
 * to a paste event and shows a notice when a link is refused. The order matters, since `checkLink`
 * parses its argument and needs an address that `readLink` has let through.
 */
import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { ClipboardEvent } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { track } from '../../frame/reports.ts';
import { savedNow } from '../../inspirations/savedStore.ts';
import { runPendingSave } from './pendingSaves.ts';

/** Nothing for words that are no link. A person may leave out how it begins. */
export function readLink(text: string): string | undefined {
  const typed = text.trim();
  if (typed === '' || /\s/.test(typed)) return undefined;
  const address = /^https?:\/\//i.test(typed)
    ? typed
    : /^[\w-]+(?:\.[\w-]+)+\/\S+$/.test(typed)
      ? `https://${typed}`
      : '';
  return URL.canParse(address) && new URL(address).hostname.includes('.') ? new URL(address).href : undefined;
}

interface LinkRefusal {
  reason: 'already_saved' | 'no_video';
  sentence: string;
}

const pictures = /\.(?:jpe?g|png|gif|webp|svg|pdf|zip)$/i;
const plain = (link: string) => link.replace(/^https?:\/\/(?:www\.)?/, '').replace(/[/#]+$/, '');

/** Why a link need not be saved, or cannot be; nothing when it can. */
export function checkLink(link: string, saved: readonly Inspiration[]): LinkRefusal | undefined {
  const before = saved.find(({ url }) => url !== undefined && plain(url) === plain(link));
  if (before) return { reason: 'already_saved', sentence: `You have saved “${before.title}” before.` };
  // Only the path is tested, so `/a.png?size=2` still counts as a picture.
  if (pictures.test(new URL(link).pathname)) return { reason: 'no_video', sentence: 'That link leads to no video.' };
  return undefined;
}

export function saveLink(link: string, folder: string | null, via: 'search' | 'link'): Promise<void> {
  const pending = { key: link, name: plain(link), folder, via };
  return runPendingSave(pending, (folders) => desktop.inspirations.save({ source: 'link', url: link, folders }));
}

/** A link that is pasted where one searches is saved, not looked for. */
export function useLinkPaste(folder: string | null) {
  return (event: ClipboardEvent) => {
    const link = readLink(event.clipboardData.getData('text/plain'));
    // Returning before `preventDefault` lets ordinary words be pasted as usual.
    if (!link) return;
    event.preventDefault();
    track('inspiration_link_pasted:search');
    const refusal = checkLink(link, savedNow().inspirations);
    if (!refusal) return void saveLink(link, folder, 'search');
    track(`inspiration_link_refused:${refusal.reason}`);
    const tone = refusal.reason === 'already_saved' ? 'info' : 'error';
    noticeChannel('inspirations').showNotice(refusal.sentence, tone);
  };
}
