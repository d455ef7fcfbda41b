import type { Folder } from '../../units.ts';
import { call, event, send } from '../entry.ts';

export const usageBridge = {
  'usage:noticeAnswered': call<() => void>({ tab: true }),
  'usage:statusChanged': event<{ notice: unknown; sharing: unknown; traces: unknown }>({ tab: true }),
  'usage:recording': call<() => { host: unknown; key: unknown; distinctId: string; epoch: unknown; id: string } | null>(
    { tab: true },
  ),
  'usage:reportChoppy': call<(project: Folder, report: unknown) => 'sent' | 'skipped'>({ tab: true }),
  'usage:reportUsageLine': send<(choice: 'name:value:…') => void>({ tab: true }),
  'usage:setSharing': call<(on: boolean) => void>({ tab: true }),
  'usage:setTelemetry': call<(on: boolean) => void>({ tab: true }),
  'usage:setTraces': call<(on: boolean) => void>({ tab: true }),
  'usage:status': call<() => { notice: unknown; sharing: unknown; telemetry: unknown; traces: unknown }>({ tab: true }),
};
