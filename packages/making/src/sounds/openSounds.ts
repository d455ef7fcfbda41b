import { isPrivateHost } from '@vantora/system/http/privateAddress.ts';
import { readBody, request } from '@vantora/system/http/request.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { marksOf } from '@vantora/system/reports/markFailure.ts';
import { track } from '@vantora/system/reports/track.ts';
import { z } from 'zod';
import { DownloadFailure } from '../resumableDownload.ts';
import type { SoundCandidate } from './searchSounds.ts';

/** Where the open library answers that knows the sounds of all others. Nobody has to sign in there. */
export const openSoundsAddress = 'https://api.openverse.org';
const known = ['freesound', 'jamendo', 'wikimedia_audio', 'ccmixter'];
const askMs = 15_000;
const mostAnswered = 2 * 1024 * 1024;
const asked = 20;
const longestMs = 15_000;
const wantedMs = 4000;

const text = z.string().max(2000);
const openSound = z.object({
  id: text,
  title: text.nullish(),
  url: text,
  creator: text.nullish(),
  license: text,
  license_version: text.nullish(),
  license_url: text.nullish(),
  attribution: text.nullish(),
  category: text.nullish(),
  filetype: text.nullish(),
  duration: z.number().nullish(),
  source: text.nullish(),
  foreign_landing_url: text.nullish(),
});
type OpenSound = z.infer<typeof openSound>;

/** Short ones that anybody may use, best first: those that nobody has to be named for, and no longer than a moment. */
export function rankOpenSounds(answer: unknown, library = openSoundsAddress): SoundCandidate[] {
  // A damaged one costs itself alone.
  const all = (Array.isArray(answer) ? answer : []).map((one) => openSound.safeParse(one).data);
  const isOffered = ({ category, duration, filetype, license, url }: OpenSound) =>
    ['cc0', 'by'].includes(license) &&
    category !== 'pronunciation' &&
    ['mp3', 'wav', 'ogg', 'flac'].includes(filetype ?? '') &&
    duration! > 0 &&
    duration! <= longestMs &&
    mayFetch(url, library);
  const scored = all.flatMap((sound, place) => {
    if (!sound || !isOffered(sound)) return [];
    const tooLong = Math.max(0, sound.duration! - wantedMs) / 1000;
    return { sound, score: place + tooLong + (sound.license === 'by' ? 2 : 0) };
  });
  return scored.toSorted((one, other) => one.score - other.score).map(({ sound }) => candidateOf(sound));
}

/** The library's own files, and what lies on the web: no program of this computer is asked. */
function mayFetch(address: string, library: string): boolean {
  if (!URL.canParse(address)) return false;
  const { hostname, origin, protocol } = new URL(address);
  return origin === new URL(library).origin || (protocol === 'https:' && !isPrivateHost(hostname));
}

function candidateOf(sound: OpenSound): SoundCandidate {
  const { attribution, creator, duration, id, license, license_url, license_version: version, source, title } = sound;
  const licence = `licensed under CC BY${version ? ` ${version}` : ''}. ${license_url ?? ''}`;
  return {
    ...{ name: title ?? id, ext: `.${sound.filetype}`, audio_url: sound.url, duration: duration! / 1000, license },
    description: title ?? null,
    credit: attribution ?? `"${title ?? id}" by ${creator ?? 'an unnamed creator'}, ${licence}`.trim(),
    source: sound.foreign_landing_url ?? '',
    provider: source ?? 'other',
  };
}

/** Answers nothing where the library cannot be asked: there is another one before it. */
export async function searchOpenSounds(
  query: string,
  { address, signal, without }: { address: string; signal: AbortSignal; without: readonly string[] },
): Promise<SoundCandidate[]> {
  const search = new URLSearchParams({
    ...{ q: query, license: 'cc0,by', length: 'shortest,short', page_size: String(asked) },
    ...(without.length > 0 && { excluded_source: without.join() }),
  });
  const began = Date.now();
  const seen = (outcome: string, more: object = {}) =>
    track('desktop_sound_searched', {
      source: 'openverse',
      outcome,
      tries: 1,
      duration_ms: Date.now() - began,
      ...more,
    });
  try {
    const response = await request(`${address}/v1/audio/?${search}`, { signal, timeoutMs: askMs, redirect: 'error' });
    const answer: unknown = JSON.parse(String(await readBody(response, mostAnswered, signal)));
    if (!response.ok) {
      seen(response.status === 429 || response.status >= 500 ? 'busy' : 'refused', { status: response.status });
      return [];
    }
    const found = rankOpenSounds((answer as { results?: unknown }).results, address);
    seen(found.length > 0 ? 'ok' : 'empty');
    return found;
  } catch (failure) {
    signal.throwIfAborted();
    seen(failure instanceof SyntaxError ? 'blocked' : 'offline');
    return [];
  }
}

const shutMs = 15 * 60_000;
const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).hostname : '');
const refuses = (code: string) => code === 'http_403' || code === 'http_429';
const isOut = (code: string) => code === 'network' || /^http_5\d\d$/.test(code);

/** Whether nothing else of that server is worth a try in this search. A refusal of the maker's own service is about one file. */
export const shutsHost = (failure: unknown, { provider }: SoundCandidate): boolean =>
  failure instanceof DownloadFailure && (isOut(failure.code) || (provider !== undefined && refuses(failure.code)));

/** Libraries that have turned a download away are left alone for a while. */
export function createShutLibraries(now = Date.now) {
  const until = new Map<string, number>();
  return {
    live: (): string[] => [...until].filter(([, end]) => end > now()).map(([library]) => library),
    /** One search's: who has failed it, and what is tried in the place of a sound that did not come. */
    begin(spares: SoundCandidate[]) {
      const out = new Set<string>();
      const holderOf = ({ audio_url, provider }: SoundCandidate) => `${provider} ${hostOf(audio_url)}`;
      return (failure: unknown, sound: SoundCandidate): SoundCandidate | undefined => {
        if (!(failure instanceof DownloadFailure) || !(refuses(failure.code) || isOut(failure.code))) return undefined;
        if (shutsHost(failure, sound)) out.add(holderOf(sound));
        if (refuses(failure.code) && known.includes(sound.provider ?? '')) until.set(sound.provider!, now() + shutMs);
        for (let spare = spares.shift(); spare; spare = spares.shift()) if (!out.has(holderOf(spare))) return spare;
        return undefined;
      };
    },
  };
}

export type ShutLibraries = ReturnType<typeof createShutLibraries>;

/** Of a sound's way into the project. */
const importStages = ['destination', 'source', 'deduplicate', 'copy', 'metadata'];

/** What is reported of a sound that did not come: never what was looked for. */
export function failedSoundFields(failure: unknown, { audio_url, provider }: SoundCandidate) {
  const what = failure instanceof DownloadFailure ? failure.code : 'import';
  const [, status] = /^http_(\d+)$/.exec(what) ?? [];
  const kind = ['timeout', 'network', 'import'].includes(what) ? what : 'other';
  const code = failure instanceof Error ? codeOf(failure.cause) : undefined;
  const library = known.includes(provider ?? '') ? provider! : 'other';
  const { cf_colo, cf_mitigated, server, stage } = marksOf(failure);
  return {
    source: provider === undefined ? 'zentrik' : 'openverse',
    provider: provider === undefined ? 'zentrik' : library,
    ...(status ? { kind: 'http', status: Number(status) } : { kind }),
    host: hostOf(audio_url),
    ...Object.fromEntries(Object.entries({ server, cf_colo, cf_mitigated }).filter(([, fact]) => fact !== undefined)),
    ...(importStages.includes(stage ?? '') && { stage }),
    ...(code && /^(?:E[A-Z\d]{2,30}|UND_ERR_[A-Z_]{1,40})$/.test(code) && { code }),
  };
}
