/*
 * Splits the sentence about an exceeded limit into three parts, so that the caller can set the
 * amount apart. They read in the order lead, amount, rest; a space belongs after lead but none
 * before rest, which begins with its own full stop.
 */
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { OverLimit } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { digits } from '../syncWords.ts';

/** Why a project is too large to sync. `amount` is what stands out. */
export function limitWords({ actual, limit, maximum }: Pick<OverLimit, 'actual' | 'limit' | 'maximum'>) {
  // A limit without a case here would give undefined, so a new one needs its own.
  switch (limit) {
    case 'project_size':
      return {
        lead: 'This project is',
        amount: fileSize(actual),
        rest: `. Sync takes up to ${fileSize(maximum)} per project.`,
      };
    case 'file_size':
      return {
        lead: 'Its biggest file is',
        amount: fileSize(actual),
        rest: `. Sync takes up to ${fileSize(maximum)} per file.`,
      };
    // Counts files, not bytes, hence digits instead of fileSize.
    case 'file_count':
      return {
        lead: 'This project has',
        amount: `${digits(actual)} files`,
        rest: `. Sync takes up to ${digits(maximum)}.`,
      };
    case 'manifest_size':
      return {
        lead: 'This project’s list of files is',
        amount: fileSize(actual),
        rest: `. Sync takes a list up to ${fileSize(maximum)}; fewer files make it shorter.`,
      };
  }
}
