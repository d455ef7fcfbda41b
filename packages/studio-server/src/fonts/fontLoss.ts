/** The last font that did not come, for reports: from where, and how it was lost. Never which font. */
import { FONT_HOSTS } from '@vantora/core/fonts/fontFetch.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

type FontLossKind = 'timeout' | 'dns' | 'refused' | 'reset' | 'certificate' | 'http-4xx' | 'http-5xx' | 'other';

export interface FontLoss {
  host: string;
  kind: FontLossKind;
  ms: number;
}

const kinds: [words: RegExp, kind: FontLossKind][] = [
  [/TimeoutError|TIMEDOUT|TIMEOUT/, 'timeout'],
  [/ENOTFOUND|EAI_AGAIN/, 'dns'],
  [/ECONNREFUSED/, 'refused'],
  [/ECONNRESET|EPIPE/, 'reset'],
  [/CERT|SSL/, 'certificate'],
];

let last: (FontLoss & { at: Epoch }) | undefined;

/** `cause`: the status of an answer that was no font, or what the request failed with. */
export function fontLossOf(address: string, cause: unknown, ms: number): FontLoss {
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  const kind = typeof cause === 'number' ? (cause >= 500 ? 'http-5xx' : 'http-4xx') : kindOf(cause);
  return { host: FONT_HOSTS.has(host) ? host : 'other', kind, ms: Math.round(ms) };
}

function kindOf(failure: unknown): FontLossKind {
  const told: unknown[] = [];
  for (let at = failure; at instanceof Error; at = at.cause) told.push(at.name, (at as { code?: unknown }).code);
  return kinds.find(([words]) => words.test(told.join(' ')))?.[1] ?? 'other';
}

export const noteFontLoss = (loss: FontLoss): void => void (last = { ...loss, at: Date.now() });

/** To be laid into a report; nothing where no font was lost lately. */
export function lastFontLoss(withinMs: number): Record<string, string> {
  if (!last || Date.now() - last.at > withinMs) return {};
  return { font_lost_host: last.host, font_lost_kind: last.kind, font_lost_ms: String(last.ms) };
}
