import { randomBytes, timingSafeEqual } from 'node:crypto';

const readHeader = 'x-vantora-read';

/** The length comes first, so that the comparison in constant time only ever sees equal lengths. */
export function sameSecret(presented: string | null | undefined, expected: string): boolean {
  const [one, other] = [Buffer.from(presented ?? ''), Buffer.from(expected)];
  return one.length === other.length && timingSafeEqual(one, other);
}

/** By name and value, in the order of the header; parts without a name are left out. */
export function readCookies(header: string | null): [name: string, value: string][] {
  return (header ?? '').split(';').flatMap((part): [string, string][] => {
    const at = part.indexOf('=');
    return at > 0 ? [[part.slice(0, at).trim(), part.slice(at + 1).trim()]] : [];
  });
}

/** What proves that the main process itself asks. New at every launch; it leaves the process in its own requests alone. */
export function createReadKey() {
  const key = randomBytes(32).toString('hex');
  return {
    headers: { [readHeader]: key },
    hasReadKey: (request: Request) => sameSecret(request.headers.get(readHeader), key),
  };
}

export type ReadKey = ReturnType<typeof createReadKey>;
