import type { GuideLook, ResolvedChrome } from '../../appearance.ts';
import type { Folder, Seconds } from '../../units.ts';
import { call, event, send } from '../entry.ts';

/** What the guide's overlay has the app's page do for it. Files are paths of this computer. */
export type PresenceAsk =
  | { kind: 'pick-files'; id: string }
  | { kind: 'new-video'; id: string; words: string; files: string[] }
  | { kind: 'send'; id: string; words: string; files: string[]; projectPath: Folder };

export type PresenceAnswer =
  | { kind: 'files'; id: string; files: string[] }
  | { kind: 'sent'; id: string }
  | { kind: 'error'; id: string; message: string };

/** What the page tells the guide's overlay, and what that asks of the page. */
export const presenceBridge = {
  /** Whether this desktop lets a small window stand above the others. */
  'presence:possible': call<() => boolean>(),
  'presence:setEnabled': send<(visible: boolean) => void>(),
  'presence:enabled-changed': event<boolean>(),
  'presence:reportLook': send<(look: { chrome: ResolvedChrome; agent: GuideLook }) => void>(),
  'presence:project': send<(project: { path: Folder; name: string } | null) => void>(),
  /** The film that the person turns away from, and where it stands. */
  'presence:report': send<(film: { path: Folder; at: Seconds } | null) => void>(),
  'presence:ask': event<PresenceAsk>(),
  'presence:cancel': event<string>(),
  'presence:answer': send<(answer: PresenceAnswer) => void>(),
};
