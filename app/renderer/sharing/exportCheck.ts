/*
 * Judges by a project's last export whether there is a video fit to share: a plain test for
 * callers that already hold the record, and a check that reads the record itself and answers the
 * reason in words.
 */
import type { LastExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

/**
 * `Film.MP4` passes because the name is lowered first; a current `.mov` fails, as does an `.mp4`
 * that is no longer current.
 */
export const isCurrentVideo = (last: LastExport | null): boolean =>
  last?.current === true && last.filename.toLowerCase().endsWith('.mp4');

/** Why the last export cannot be shared; null when it can. */
export async function checkShareExport(
  project: Folder,
): Promise<{ at: 'needs-export' | 'check-failed'; message: string } | null> {
  try {
    const last = await desktop.render.lastExport(project);
    if (isCurrentVideo(last)) return null;
    return {
      at: 'needs-export',
      message:
        last && !last.current
          ? 'This project changed since its last export. Export a new MP4 to share these changes.'
          : 'Export an MP4 before sharing this video.',
    };
  } catch {
    return { at: 'check-failed', message: 'Could not check the last export. Try again, or export a new MP4.' };
  }
}
