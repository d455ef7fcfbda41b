import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { SyncTransferError } from '../transfers/syncTransferError.ts';
import { putRange } from '../transfers/putRange.ts';
import { pauseAfter } from './beginUpload.ts';

/** What is larger goes in parts of this size, so that a broken connection costs no more than one of them. */
export const partBytes = 64 * 2 ** 20;
export const mostAtOnce = 4;
const mostTries = 5;

/** A file, or a part of it. */
export interface Piece {
  file: string;
  path: ProjectPath;
  /** Of the piece alone. */
  sha256: string;
  start: number;
  length: number;
}

export interface Grant {
  url: string;
  headers: Record<string, string>;
  expiresAt: string;
}

interface SendParts {
  granted: Grant | undefined;
  /** Another address, where there is none or its time is over. */
  grant: () => Promise<Grant | undefined>;
  signal: AbortSignal;
  /** Bytes that have gone out; fewer than none when they count no more. */
  onBytes: (bytes: number) => void;
}

export async function sendPiece(piece: Piece, { grant, granted, onBytes, signal }: SendParts): Promise<void> {
  let address = granted;
  for (let tried = 1; ; tried++) {
    if (!address || Date.parse(address.expiresAt) <= Date.now()) address = await grant();
    if (!address) throw new SyncTransferError('expired', { path: piece.path });
    let counted = 0;
    const count = (bytes: number) => {
      counted += bytes;
      onBytes(bytes);
    };
    try {
      await putRange({ ...address, ...piece, signal, onBytes: count });
      return;
    } catch (failure) {
      onBytes(-counted);
      if (!(failure instanceof SyncTransferError)) throw failure;
      if (failure.kind === 'exists') return onBytes(piece.length);
      const isPassing = failure.kind === 'transient' || failure.kind === 'expired';
      if (!isPassing || tried === mostTries) throw failure;
      if (failure.kind === 'expired') address = undefined;
      else await wait(pauseAfter(tried), undefined, { signal });
    }
  }
}
