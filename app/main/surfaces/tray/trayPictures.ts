/*
 * Draws the tray's sign as a PNG and keeps small project pictures in memory. Reading a picture is
 * immediate, while refresh does the slow work, so it has to run before get can give anything new.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

const mark =
  'M7.4 25.8Q5.0 17.0 14.2 17.0L27.7 17.0Q33.0 17.0 34.4 22.2L48.6 74.2Q51.0 83.0 41.8 83.0L28.3 83.0Q23.0 83.0 21.6 77.8ZM92.9 24.6Q95.0 17.0 87.1 17.0L72.6 17.0Q68.0 17.0 66.8 21.4L57.0 57.2Q56.6 58.8 57.0 60.4L62.0 78.6Q63.2 83.0 67.8 83.0L72.4 83.0Q77.0 83.0 78.2 78.6Z';

/** The app's sign; with a dot while something waits for the person. */
export async function trayIcon(dotted: boolean): Promise<Uint8Array> {
  // Drawn after the mark in the SVG, so the dot lies on top of it.
  const dot = dotted ? '<circle cx="82" cy="18" r="17" fill="#ff7a45"/>' : '';
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64" viewBox="0 0 100 100">
    <linearGradient id="g" x2="1" y2="1"><stop stop-color="#06e3fa"/><stop offset="1" stop-color="#4fdb5e"/></linearGradient>
    <path fill="url(#g)" d="${mark}"/>${dot}</svg>`;
  return (await openPicture(Buffer.from(svg))).png().toBuffer();
}

/** Small pictures of projects, made again when their poster has changed. */
export function createThumbnails(
  posterTime: (id: string) => Promise<Epoch | undefined>,
  fileOf: (id: string) => string,
) {
  const made = new Map<string, { time: Epoch; picture: Uint8Array | undefined }>();
  return {
    get: (id: string) => made.get(id)?.picture,
    async refresh(id: string): Promise<void> {
      const time = await posterTime(id);
      // Without a poster time the old picture is dropped as well, so get gives undefined.
      if (time === undefined) return void made.delete(id);
      if (made.get(id)?.time === time) return;
      const small = (await openPicture(fileOf(id))).resize(64, 36, { fit: 'cover' }).png();
      // A failed encoding is reported and stored as no picture under this time, so the same poster
      // is not tried again until its time changes. A failure to open the file rejects instead and
      // stores nothing.
      const picture = await small.toBuffer().catch((failure: unknown) => noteError(failure, 'trayPoster'));
      made.set(id, { time, picture: picture || undefined });
    },
  };
}
