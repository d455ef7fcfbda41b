import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';

/** Why a status is no success, in the words of the reports on usage. */
export function failureOf(status: SyncStatus): { reason: string; code?: string } | undefined {
  switch (status.at) {
    case 'failed': {
      const { reason } = status.failure;
      const code = 'code' in status.failure ? status.failure.code : null;
      return { reason, ...(code !== null && { code }) };
    }
    case 'off':
      return { reason: status.reason };
    case 'hidden':
      return { reason: 'not-enabled' };
    case 'offline':
    case 'both-changed':
      return { reason: status.at };
    default:
      return undefined;
  }
}
