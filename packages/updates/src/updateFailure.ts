import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { basename } from 'node:path';

export type UpdateFailureCode =
  | 'feed'
  | 'checksum'
  | 'signature'
  | 'extraction'
  | 'auth'
  | 'disk_full'
  | 'server'
  | 'unavailable'
  | 'download'
  | 'other';

interface FailureFacts {
  /** A short word for reports. */
  detail?: string;
  cause?: unknown;
  /** For reports alone. */
  facts?: Record<string, unknown>;
  /** What the install would have taken, and what there is. In bytes. */
  space?: { need: number; free: number };
}

/** A step of an update that did not work. Its message is for the log; `failureWords` has the person's. */
export class UpdateFailure extends Error {
  override name = 'UpdateFailure';
  readonly code: UpdateFailureCode;
  readonly detail?: string;
  readonly facts?: Record<string, unknown>;
  readonly space?: { need: number; free: number };

  constructor(code: UpdateFailureCode, message: string, { detail, cause, facts, space }: FailureFacts = {}) {
    super(message, { cause });
    this.code = code;
    if (detail !== undefined) this.detail = detail;
    if (facts) this.facts = facts;
    if (space) this.space = space;
  }
}

/** The person may not write where the app lies. */
export class FolderNotWritable extends UpdateFailure {
  readonly folder: string;

  constructor(folder: string, cause?: unknown) {
    super('other', `${folder} cannot be written`, { detail: 'folder_not_writable', cause });
    this.folder = folder;
  }
}

const deepest = 5;
const nameCodes = new Set(['ENOTFOUND', 'EAI_AGAIN']);
/** Of these the call tells as much as the code. */
const knownCalls = ['rename', 'open', 'spawn', 'chmod', 'unlink'].flatMap((call) =>
  ['eacces', 'eperm', 'ebusy', 'enoent', 'erofs'].map((code) => `${code}_${call}`),
);

function* levelsOf(failure: unknown): Generator<Error & { code?: unknown; reason?: unknown; syscall?: unknown }> {
  let level = failure;
  for (let depth = 0; depth < deepest && typeof level === 'object' && level !== null; depth++) {
    yield level as Error;
    level = (level as { cause?: unknown }).cause;
  }
}

function namedDetail(level: Error & { reason?: unknown; code?: unknown }): string | undefined {
  if (level instanceof UpdateFailure) return level.detail;
  if (nameCodes.has(String(level.code))) return 'dns';
  const isLate = level.name === 'TimeoutError' || (level.name === 'RequestFailure' && level.reason === 'timeout');
  return isLate ? 'timeout' : undefined;
}

/** The short word that reports give a failure, from it and its causes. */
export function failureDetail(failure: unknown): string | undefined {
  let offline = false;
  let system: string | undefined;
  for (const level of levelsOf(failure)) {
    const named = namedDetail(level);
    if (named) return named;
    offline ||= level.name === 'RequestFailure' && level.reason === 'offline';
    if (system === undefined && /^E[A-Z\d]{2,}$/.test(String(level.code))) {
      const code = String(level.code).toLowerCase();
      const pair = `${code}_${String(level.syscall).split(' ')[0]}`;
      system = knownCalls.includes(pair) ? pair : code;
    }
  }
  if (offline) return 'network';
  const kind = /^([A-Z][a-z]+)Error$/.exec((failure as Error | undefined)?.name ?? '')?.[1];
  return system ?? (kind && `${kind.toLowerCase()}_error`);
}

/** Which of the few kinds it is; the disk's own codes count too. */
export function updateFailureCode(failure: unknown): UpdateFailureCode {
  for (const level of levelsOf(failure)) {
    if (level instanceof UpdateFailure && level.code !== 'other') return level.code;
    if (['ENOSPC', 'EDQUOT'].includes(codeOf(level) ?? '')) return 'disk_full';
  }
  return 'other';
}

/** The program that an install could not start, without its folder. */
export function spawnProgram(failure: unknown): string | undefined {
  for (const { syscall } of levelsOf(failure)) {
    const program = /^spawn (.+)$/.exec(String(syscall))?.[1];
    if (program) return basename(program);
  }
  return undefined;
}
