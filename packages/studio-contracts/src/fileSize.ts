/** "12 kB", "850 MB", "3.2 GB", "212 GB": a thousand bytes to the kilobyte, as file managers count. */
export function fileSize(bytes: number, round: (value: number) => number = Math.round): string {
  if (bytes < 1e6) return `${Math.ceil(bytes / 1e3)} kB`;
  if (bytes < 1e9) return `${round(bytes / 1e6)} MB`;
  return `${bytes < 1e10 ? round(bytes / 1e8) / 10 : round(bytes / 1e9)} GB`;
}
