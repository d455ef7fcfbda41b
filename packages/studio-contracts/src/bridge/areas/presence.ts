import { event, send } from '../entry.ts';

export const presenceBridge = {
  'presence:answer': send<(details: { kind: 'files'; id: string }) => void>(),
  'presence:ask': event<{ kind: 'pick-files'; id: string }>(),
  'presence:cancel': event<unknown>(),
  'presence:enabled-changed': event<boolean>(),
  'presence:report':
    send<(details: { text: string; running: unknown; workId: string; frame: unknown; since: unknown }) => void>(),
  'presence:reportLook': send<(guideLookChrome: unknown) => void>(),
  'presence:project': send<(details: unknown) => void>(),
  'presence:setEnabled': send<(visible: boolean) => void>(),
};
