import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/**
 * "transient": the connection broke, another try may do. "corrupt": what came is not what was asked for. "changed" and
 * "unreadable" are about the file here. "expired": the address counts no more. "exists": the storage has the content.
 */
type TransferFailure = 'transient' | 'corrupt' | 'changed' | 'unreadable' | 'expired' | 'exists' | 'refused';

export class SyncTransferError extends Error {
  override name = 'SyncTransferError';
  readonly kind: TransferFailure;
  /** Of the storage's answer. */
  readonly status: number | undefined;
  readonly path: ProjectPath | undefined;

  constructor(kind: TransferFailure, more: { status?: number; path?: ProjectPath; cause?: unknown } = {}) {
    super(`sync transfer: ${kind}`, { cause: more.cause });
    this.kind = kind;
    this.status = more.status;
    this.path = more.path;
  }
}

const kindOf = (status: number): TransferFailure => {
  if (status === 403) return 'expired';
  if (status === 412) return 'exists';
  return status === 408 || status === 429 || status >= 500 ? 'transient' : 'refused';
};

export const refusedWith = (status: number, path?: ProjectPath): SyncTransferError =>
  new SyncTransferError(kindOf(status), { status, ...(path !== undefined && { path }) });
