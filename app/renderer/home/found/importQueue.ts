/*
 * Imports folders through the desktop one batch at a time and reports the whole run in one notice.
 * The first caller of importFolders drives the loop; later callers add to the same array and
 * return at once. The found store shows the folders as landing meanwhile, and the recent list is
 * read again after each batch. At the end tellEnd stores the reasons for failures and offers to
 * undo what came in.
 */
import type { ImportProgress } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useFound } from './foundStore.ts';

const { showNotice } = noticeChannel('sessions');

/** The folders of the import that runs; whatever is added meanwhile joins it. */
let running: Folder[] | undefined;

/** Takes folders into the list of projects. One import at a time, which tells of itself once. */
export async function importFolders(folders: readonly Folder[]): Promise<void> {
  const added = folders.filter((folder) => !running?.includes(folder));
  if (added.length === 0) return;
  // Done before any waiting, so the folders count as landing at once and a second try clears the
  // old reason.
  useFound.setState(({ landing, refused }) => ({
    landing: [...landing, ...added],
    refused: Object.fromEntries(Object.entries(refused).filter(([path]) => !added.includes(path))),
  }));
  // The caller's promise ends here, before its folders are imported; how they fared is told by the
  // store and the closing notice.
  if (running) return void running.push(...added);

  // Both names hold the same array, so a push to `running` lengthens `queue`. Nothing is awaited
  // since the check above, so two imports cannot start side by side.
  const queue = (running = [...added]);
  const ended: ImportProgress[] = [];
  // The list is read before the folder stops landing; the other way round it would be in neither
  // for a moment and be offered again.
  const stop = desktop.projects.onImportProgress(
    ({ sourcePath }) => void refreshProjects().then(() => land(sourcePath)),
  );
  let sent = 0;
  // A folder may still come while the list is being read.
  while (sent < queue.length) {
    const batch = queue.slice(sent);
    // Set before the wait, so that later folders lie beyond it: after "/a" is sent it is 1, and a
    // "/b" pushed meanwhile is the next slice.
    sent = queue.length;
    ended.push(...(await importBatch(batch)));
    await refreshProjects();
  }
  // Follows the loop's last check without a wait, so no folder can join a queue that is no longer
  // read.
  running = undefined;
  stop();
  useFound.setState(({ landing }) => ({ landing: landing.filter((path) => !queue.includes(path)) }));
  tellEnd(ended);
}

const land = (folder: Folder) =>
  useFound.setState(({ landing }) => ({ landing: landing.filter((path) => path !== folder) }));

/**
 * Turns a failed call into an error for each folder of the batch, so the loop goes on with those
 * that joined later.
 */
function importBatch(folders: Folder[]): Promise<ImportProgress[]> {
  return desktop.projects.importFolders(folders).catch((failure: unknown) => {
    const error = failureSentence(failure);
    return folders.map((sourcePath) => ({ sourcePath, error }));
  });
}

/** Why nothing came of a folder. */
function reasonOf({ error, result }: ImportProgress): string | undefined {
  // A folder of which at least one project came in has no reason here; its skipped projects are
  // told separately.
  if (error || !result || result.imported.length > 0) return error;
  if (result.skipped[0]) return result.skipped[0].reason;
  const none = 'No project was found in that folder.';
  return result.media ? `${none} Its videos, images and audio can begin a new one: drop them on Home.` : none;
}

function tellEnd(ended: ImportProgress[]) {
  const imported = ended.flatMap(({ result }) => result?.imported ?? []);
  const failures = ended.flatMap((one) => {
    const reason = reasonOf(one);
    return reason ? [[one.sourcePath, reason] as const] : [];
  });
  useFound.setState(({ refused }) => ({ refused: { ...refused, ...Object.fromEntries(failures) } }));

  // Folders often fail for the same reason, so repeats are dropped; the note tells the first, and
  // the store keeps one per folder.
  const reasons = [...new Set(failures.map(([, reason]) => reason))];
  // Beside others of their folder that came in.
  const skipped = ended.flatMap(({ result }) => (result?.imported.length ? result.skipped : []));
  const passedOver = [...new Set(ended.flatMap(({ result }) => result?.passedOver ?? []))];
  const what = imported.length === 1 ? imported[0]!.name : `${imported.length} projects`;
  const sentences = [
    imported.length > 0 && `Imported ${what}.`,
    failures.length > 1 && `${failures.length} folders were left out.`,
    reasons[0],
    skipped[0] && `${skipped.length === 1 ? `${skipped[0].name} was` : `${skipped.length} others were`} left out.`,
    skipped[0]?.reason,
    passedOver.length > 0 && `Not looked into: ${passedOver.join(', ')}.`,
    ended.some(({ result }) => result?.truncated) && 'One was too large to be looked through whole.',
  ];
  const note = sentences.filter(Boolean).join(' ');
  // With nothing imported there is nothing to undo, so the error goes without the button.
  if (imported.length === 0) return showNotice(note, 'error');
  showNotice(note, 'info', { label: 'Undo', run: (dismiss) => void undo(imported, dismiss) });
}

async function undo(imported: { importId: string }[], dismiss: () => void) {
  // Closed before the request, so Undo cannot be pressed again while it runs; a failure gets a
  // notice of its own.
  dismiss();
  try {
    await desktop.projects.undoImport(imported.map(({ importId }) => importId));
  } catch (failure) {
    showNotice(failureSentence(failure), 'error');
  }
}
