/** Whether a version is older than another; words behind the numbers do not count. */
export function isOlder(version: string, than: string): boolean {
  const [one, other] = [version, than].map((text) => text.split(/[-+]/)[0]!.split('.').map(Number));
  const place = other!.findIndex((number, index) => (one![index] ?? 0) !== number);
  return place >= 0 && (one![place] ?? 0) < other![place]!;
}
