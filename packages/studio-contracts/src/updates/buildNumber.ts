/** Builds are called "b" and their number, which grows. Nothing for any other label, as that of a trial build. */
export function buildNumber(label: unknown): number | undefined {
  const number = typeof label === 'string' ? /^b(\d{1,9})$/.exec(label)?.[1] : undefined;
  return number === undefined ? undefined : Number(number);
}
