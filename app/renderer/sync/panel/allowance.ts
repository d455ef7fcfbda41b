/*
 * Decides whether a workspace has room and words its count.
 */
import type { SyncAllowance } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { digits } from '../syncWords.ts';

/**
 * Reaching the limit is enough: 5 of 5 is full, 4 of 5 isn't. A missing allowance or limit never
 * counts as full.
 */
export const isFull = (allowance: SyncAllowance | null): boolean =>
  allowance?.limit != null && allowance.used >= allowance.limit;

/** "3 of 5 synced projects". */
export const projectCount = ({ limit, used }: SyncAllowance): string =>
  `${digits(used)} of ${digits(limit ?? used)} synced projects`;
