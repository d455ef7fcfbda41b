/** A file, or its first seconds. */
export type JoinedClip = string | { path: string; durationSeconds: number };

/** The text that FFmpeg's concat demuxer joins clips by. `videoContainersOnly` keeps a clip from being a list itself. */
export function concatList(clips: readonly JoinedClip[], { videoContainersOnly = false } = {}): string {
  const lines = clips.flatMap((clip) => {
    const path = typeof clip === 'string' ? clip : clip.path;
    if (/[\r\n]/.test(path) || path.includes('\0'))
      throw new Error(`A file to join holds a line break or NUL in its path: ${JSON.stringify(path)}`);
    return [
      `file '${path.replaceAll("'", String.raw`'\''`)}'`,
      // "duration" alone would only place the next clip, and let this one play on.
      ...(typeof clip === 'string' ? [] : ['inpoint 0', `outpoint ${clip.durationSeconds}`]),
      ...(videoContainersOnly ? ['option format_whitelist mov,matroska'] : []),
    ];
  });
  return lines.map((line) => `${line}\n`).join('');
}
