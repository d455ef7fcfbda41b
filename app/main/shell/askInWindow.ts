import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import type { Host } from '../host.ts';

export interface WindowQuestion {
  kind?: 'question' | 'warning';
  message: string;
  detail: string;
  yes: string;
  /** Enter means yes, which only what can be taken back may have. */
  yesFirst?: boolean;
}

type AskHost = Pick<Host, 'mainWindow' | 'shell'>;

/**
 * Asks the person about what would leave the computer, or be gone for others. No page can press for them: the question is
 * the system's own, and closing it means no. What a browser tab wants is asked on the app's window. Only where there can
 * be none, the tab with the app's own link is the person; one that is bound to a project may be an agent's.
 */
export async function askInWindow(
  { mainWindow, shell }: AskHost,
  { sender }: Pick<CallEvent, 'sender'>,
  { kind = 'question', yes, yesFirst = false, ...words }: WindowQuestion,
): Promise<boolean> {
  if (sender.kind === 'tab' && !shell.can('windows')) return sender.projectPath === undefined;
  const own = shell.windows.all().find((one) => sender.kind === 'window' && one.id === sender.windowId);
  const window = own ?? (sender.kind === 'tab' ? await mainWindow.show() : undefined);
  if (!window) return false;
  const buttons = yesFirst ? [yes, 'Cancel'] : ['Cancel', yes];
  const cancel = buttons.indexOf('Cancel');
  const { button } = await inDialog(() => shell.dialogs.message({ kind, ...words, buttons, cancel, window }));
  return button !== cancel;
}
