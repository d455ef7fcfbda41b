const names = ['TimeoutError', 'AbortError'];

/** The system's word for why a request got no answer, as "ENOTFOUND"; null when something else went wrong. */
export function networkCode(failure: unknown): string | null {
  for (let at = failure; at instanceof Error; at = at.cause) {
    const { code } = at as { code?: unknown };
    if (typeof code === 'string' && /^(E[A-Z]|UND_ERR_)[A-Z_]+$/.test(code)) return code;
    if (names.includes(at.name)) return at.name;
  }
  return null;
}

/** For the reports: what kind of trouble the network has. */
export function networkTrouble(code: string | null): 'timeout' | 'reset' | 'unreached' | 'other' {
  switch (code) {
    case 'TimeoutError':
    case 'AbortError':
    case 'ETIMEDOUT':
    case 'UND_ERR_HEADERS_TIMEOUT':
    case 'UND_ERR_BODY_TIMEOUT':
      return 'timeout';
    case 'ECONNRESET':
    case 'EPIPE':
    case 'ECONNABORTED':
    case 'UND_ERR_SOCKET':
      return 'reset';
    case 'ENOTFOUND':
    case 'EAI_AGAIN':
    case 'ENETUNREACH':
    case 'ENETDOWN':
    case 'EHOSTUNREACH':
    case 'ECONNREFUSED':
    case 'UND_ERR_CONNECT_TIMEOUT':
      return 'unreached';
    default:
      return 'other';
  }
}
