import type { GuideLook, ResolvedChrome } from '../../appearance.ts';
import type { Epoch, Folder } from '../../units.ts';
import { event, send } from '../entry.ts';

export type PresenceAsk =
  | { kind: 'pick-files'; id: string }
  | { kind: 'new-video'; id: string; words?: string; files?: string[] }
  | { kind: 'send'; id: string; words: string; files?: string[] };

export type PresenceAnswer =
  | { kind: 'files'; id: string; files: string[] }
  | { kind: 'sent'; id: string }
  | { kind: 'error'; id: string; message: string };

/** What the page tells the guide's overlay, and what that asks of the page. */
export const presenceBridge = {
  'presence:setEnabled': send<(visible: boolean) => void>(),
  'presence:enabled-changed': event<boolean>(),
  'presence:reportLook': send<(look: { chrome: ResolvedChrome; agent: GuideLook }) => void>(),
  'presence:project': send<(project: { path: Folder; name: string } | null) => void>(),
  'presence:report':
    send<
      (now: {
        text: string | null;
        running: boolean;
        workId: string | null;
        frame: Record<string, unknown> | null;
        since: Epoch | null;
      }) => void
    >(),
  'presence:ask': event<PresenceAsk>(),
  'presence:cancel': event<string>(),
  'presence:answer': send<(answer: PresenceAnswer) => void>(),
};
