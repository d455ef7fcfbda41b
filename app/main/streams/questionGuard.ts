import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { askInWindow, type WindowQuestion } from '../shell/askInWindow.ts';

interface GuardedQuestion extends WindowQuestion {
  /** Tells two questions apart that have the same words. */
  scope?: string;
  /** It ends something: a page that was told no once may still do that. */
  stops?: boolean;
}

interface Asked {
  open?: { key: string; answer: Promise<boolean> };
  refused?: { key: string; until: number };
}

/** After a no. Whoever asks again at once hopes for a slip. */
const quietMs = 30_000;

/** The person's own window, or the tab that stands for it where there can be none. */
export const isOwnPage = ({ shell }: Pick<Host, 'shell'>, { sender }: Pick<CallEvent, 'sender'>): boolean =>
  sender.kind === 'window' || (!shell.can('windows') && sender.projectPath === undefined);

/** Other pages may be in an agent's hands: the person is asked, once for each question, and a no holds for a while. */
export function createQuestionGuard(host: Pick<Host, 'mainWindow' | 'shell'>, now = Date.now) {
  const senders = new Map<string, Asked>();

  return async (event: Pick<CallEvent, 'sender'>, question: GuardedQuestion): Promise<boolean> => {
    if (isOwnPage(host, event)) return true;
    const { scope = '', stops = false, ...words } = question;
    const id = event.sender.kind === 'tab' ? event.sender.sessionId : event.sender.windowId;
    const asked = senders.get(id) ?? {};
    senders.set(id, asked);
    const key = [words.message, words.detail, scope].join('\n');
    if (asked.open) return asked.open.key === key ? asked.open.answer : false;
    const { refused } = asked;
    if (refused && now() < refused.until && (!stops || refused.key === key)) return false;
    const answer = askInWindow(host, event, words).finally(() => delete asked.open);
    asked.open = { key, answer };
    const isYes = await answer;
    if (!isYes) asked.refused = { key, until: now() + quietMs };
    return isYes;
  };
}

export type AskGuarded = ReturnType<typeof createQuestionGuard>;
