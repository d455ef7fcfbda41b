/** "850 MB", "3.2 GB": a thousand bytes to the kilobyte, as file managers count. */
export function sizeText(bytes: number, round: (value: number) => number = Math.round): string {
  if (bytes < 1e9) return `${Math.max(1, round(bytes / 1e6))} MB`;
  const tenths = round(bytes / 1e8) / 10;
  return `${tenths >= 10 ? round(tenths) : tenths} GB`;
}
