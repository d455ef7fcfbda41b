import type { PaidBy } from '../paying/payer.ts';

/** What a program sends through the app to the maker's services. */
export interface GatewayRequest {
  method: string;
  /** With its query. */
  path: string;
  headers: Headers;
  body: Uint8Array;
  signal: AbortSignal;
}

export interface GatewayAnswer {
  answer: Response;
  /** Who has paid, or had paid before. */
  by?: PaidBy;
}

/** The service works for so long before it says anything. */
export const answerMs = 590_000;

export const pick = (headers: Pick<Headers, 'get'>, names: readonly string[]): Record<string, string> =>
  Object.fromEntries(names.flatMap((name) => (headers.get(name) === null ? [] : [[name, headers.get(name)!]])));

export function jsonOf(body: Uint8Array): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(Buffer.from(body).toString());
    return typeof value === 'object' && value !== null && !Array.isArray(value)
      ? (value as Record<string, unknown>)
      : undefined;
  } catch {
    return undefined;
  }
}
