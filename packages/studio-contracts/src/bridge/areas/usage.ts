/*
 * Types how a page reads and sets what usage data may be shared. The setters answer nothing, so
 * the resulting state comes from `usage:status` or from its event, which pages know as `onStatus`.
 */
import type { Folder } from '../../units.ts';
import { call, event, send } from '../entry.ts';

export interface UsageStatus {
  /** The person has not answered the notice yet: nothing leaves the computer. */
  notice: boolean;
  sharing: boolean;
  telemetry: boolean;
  traces: boolean;
}

/**
 * `usage:reportUsageLine` is a `send`: its page method returns void, so the caller has no promise
 * to await or catch, unlike `usage:reportChoppy`.
 */
export const usageBridge = {
  'usage:status': call<() => UsageStatus>({ tab: true }),
  'usage:statusChanged': event<UsageStatus>({ tab: true }),
  'usage:noticeAnswered': call<() => void>({ tab: true }),
  'usage:setSharing': call<(on: boolean) => void>({ tab: true }),
  'usage:setTelemetry': call<(on: boolean) => void>({ tab: true }),
  'usage:setTraces': call<(on: boolean) => void>({ tab: true }),
  'usage:recording': call<() => { host: string; key: string; distinctId: string; epoch: number; id: string } | null>({
    tab: true,
  }),
  'usage:reportChoppy': call<(project: Folder, report: Record<string, unknown>) => 'sent' | 'skipped'>({ tab: true }),
  /** "name:value:…" */
  'usage:reportUsageLine': send<(line: string) => void>({ tab: true }),
};
