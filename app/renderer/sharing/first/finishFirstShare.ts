import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import type { Share } from '../createShare.ts';

/** The link is there: it lies in the clipboard, and the person hears of it also with the panel closed. */
export async function finishFirstShare(share: Share, name: string): Promise<void> {
  const { isOpen, status } = share.now();
  if (!status?.url) return;
  const isCopied = await share.copy(status.url);
  if (isOpen) return;
  const look = { label: 'Show', run: () => void share.press() };
  noticeChannel('share').showNotice(
    isCopied ? `“${name}” is online. Its link is copied.` : `“${name}” is online.`,
    'info',
    look,
  );
}
