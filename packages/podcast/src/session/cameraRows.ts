/*
 * Sums up each camera's files, label and nudge in one row, then turns the flags into lines of
 * text. The second pass is needed because only when all rows exist is it known which flags belong
 * to none of them.
 */
import type { CameraRecord, CameraRow } from '@vantora/studio-contracts/podcast/recordingSession.ts';

/** The cameras as pages show them. */
export function cameraRows({ analysis, labels, nudges = {} }: CameraRecord): CameraRow[] {
  const { clips, flags } = analysis.session;
  const rows = analysis.cameras.map(({ fps, name: camera, runs }) => {
    const files = runs.flat();
    const label = labels?.labels.find((one) => one.camera === camera);
    const starts = clips.filter((clip) => clip.camera === camera).map(({ start }) => start);
    const placed = files.filter(({ status }) => status !== 'unplaced').length;
    // A flag is the camera's own if its path lies in the camera's folder or is that of one of its
    // files.
    const isOwn = ({ rel }: (typeof flags)[number]) =>
      rel.startsWith(`${camera}/`) || files.some((file) => file.rel === rel);
    // Three runs make two breaks. An `s` of 1.00002 counts as drift, being 0.00002 away from 1.
    return {
      ...{ camera, files: files.length, placed, unplaced: files.length - placed },
      doubtful: files.filter(({ status }) => status === 'doubtful').length,
      breaks: runs.length - 1,
      driftFixed: files.some(({ s, segments }) => segments.length > 1 || Math.abs(s - 1) > 1e-6),
      seat: label?.seat ?? null,
      confirmed: label?.by === 'person',
      wide: labels?.wide === camera || label?.wide === true,
      nudgeMs: nudges[camera] ?? 0,
      fps,
      firstStart: starts.length ? Math.min(...starts) : null,
      flags: flags.filter(isOwn),
    };
  });
  // Compares the flag objects themselves, so rows must keep them uncopied until here. The first
  // row takes these.
  const nobodys = flags.filter((flag) => !rows.some((row) => row.flags.includes(flag)));
  return rows.map(({ flags: own, ...row }, at) => ({
    ...row,
    problems: [...(at === 0 ? nobodys : []), ...own].map(({ reason, rel }) => `${rel}: ${reason}`),
  }));
}
