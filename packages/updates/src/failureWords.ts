/*
 * Chooses the sentence a person reads from the code and the detail of a failure. The code picks
 * the group; the detail then tells a lost connection or a missing entry from the rest. Raw
 * messages are not shown, except that of a `Refusal` under `other`, which is passed on as it
 * stands.
 */
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { FolderNotWritable, UpdateFailure, failureDetail, updateFailureCode } from './updateFailure.ts';

const unreachable = 'Vantora could not reach the server for updates. Check your connection, then try again.';
const damaged =
  'The update is not what its makers signed, so it was not installed. Try again; if it stays so, fetch the new version from the website.';

/** What the person reads when an update, or the look for one, has failed. */
export function failureWords(failure: unknown): string {
  // Comes before the codes because its sentence needs the folder, which only this type brings.
  if (failure instanceof FolderNotWritable)
    return `Vantora cannot update itself in ${failure.folder}. Download the new version and replace this one.`;
  const code = updateFailureCode(failure);
  const detail = failureDetail(failure);
  // The same three details make the release folder turn to its mirror. `http_404` is not among
  // them, since a server that answers has been reached.
  const isOffline = detail !== undefined && ['dns', 'network', 'timeout'].includes(detail);
  switch (code) {
    case 'feed':
      if (isOffline) return unreachable;
      if (detail === 'no_entry') return 'The new version is not there for this kind of computer yet. Try again later.';
      // A feed whose signature fails gets the same words as a download that fails its checks.
      // Other details, such as `no_build` or `http_404`, count as a list that could not be read.
      return detail === 'unsigned' ? damaged : 'The list of new versions could not be read. Try again later.';
    case 'download':
    case 'server':
    case 'unavailable':
      return isOffline
        ? 'The download of the update stopped. Check your connection, then try again: it goes on where it was.'
        : 'The update could not be downloaded just now. Try again later.';
    case 'checksum':
    case 'signature':
    case 'extraction':
      return damaged;
    case 'auth':
      return 'The update was not installed, because the system got no password. Try again to be asked once more.';
    case 'disk_full': {
      // Only an `UpdateFailure` can bring the numbers, and it may come without them; the sentence
      // then names no sizes.
      const space = failure instanceof UpdateFailure ? failure.space : undefined;
      return space
        ? `The update needs ${fileSize(space.need)}, and ${fileSize(space.free)} are free. Free some space, then try again.`
        : 'The disk is too full for the update. Free some space, then try again.';
    }
    case 'other':
      if (failure instanceof Refusal) return failure.message;
      if (detail === 'moved')
        return 'Vantora’s file was moved or renamed after it was opened. Quit, open it at its new place, then update.';
      return 'The update did not install. Try again.';
  }
}
