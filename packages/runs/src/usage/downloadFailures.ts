/**
 * Turns a failed download into one fixed word, so that no path or message is passed on. The
 * outermost error's reason picks the table: film-offline looks at network codes, other film-
 * reasons at filmKinds, and the rest at codeKinds. The first row here that fits any code in the
 * chain wins.
 */
const networkKinds: [code: RegExp, kind: string][] = [
  [/^(?:ENOTFOUND|EAI_)/, 'dns'],
  [/CERT|TLS|SSL/, 'tls'],
  [/TIMEOUT|TIMEDOUT|^TimeoutError$/, 'timeout'],
  [/^(?:ECONNRESET|EPIPE|UND_ERR_SOCKET)$/, 'reset'],
  [/^ECONNREFUSED$/, 'refused'],
];
const filmKinds = new Map([
  ['film-http', 'http'],
  ['film-missing', 'http'],
  ['film-access', 'denied'],
  ['film-unpack-access', 'denied'],
  ['film-space', 'no_space'],
  ['film-unpack-space', 'no_space'],
  ['film-local', 'local'],
  ['film-size', 'checksum'],
  ['film-hash', 'checksum'],
  ['film-oversize', 'too_large'],
]);
const codeKinds = new Map([
  ['ENOSPC', 'no_space'],
  ['EDQUOT', 'no_space'],
  ['EACCES', 'denied'],
  ['EPERM', 'denied'],
  ['EBUSY', 'busy'],
  ['AbortError', 'cancelled'],
]);
/**
 * Counts the causes below the error itself, so a chain holds at most five entries and a circular
 * one ends too.
 */
const mostCauses = 4;

type Failure = Partial<NodeJS.ErrnoException> & { reason?: unknown };

/** Why a pack or a film did not come, in one word. */
export function filmFailureKind(error: unknown): string {
  // Innermost cause first, so its code is tried before those of the errors wrapped around it.
  const chain: Failure[] = [];
  for (let one = error; one instanceof Object && chain.length <= mostCauses; one = (one as Failure).cause)
    chain.unshift(one);
  const codes = chain.map(({ code, name }) => String(code ?? name));
  const reason = String(chain.at(-1)?.reason);
  if (reason === 'film-offline')
    return networkKinds.find(([form]) => codes.some((code) => form.test(code)))?.[1] ?? 'offline';
  if (reason.startsWith('film-')) return filmKinds.get(reason) ?? 'other';
  return codes.map((code) => codeKinds.get(code)).find(Boolean) ?? (chain.some(({ path }) => path) ? 'local' : 'other');
}
