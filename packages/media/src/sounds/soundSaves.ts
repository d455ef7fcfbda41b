/** Sounds that were found for a film, and what became of saving them. */
import { extname } from 'node:path';

export interface FoundSound {
  audio_url: string;
  /** With its dot. */
  ext?: string;
  name?: string;
  id?: string;
}

interface NotSaved {
  name: string | null;
  answer: string;
}

export interface SoundSaves<Saved> {
  found: Saved[];
  notSaved: NotSaved[];
  /** Those of them whose server lets nobody in for a while. */
  shutOut: NotSaved[];
  /** The first failure. */
  failed: unknown;
}

const audioTypes = ['.mp3', '.wav', '.ogg', '.flac', '.m4a', '.aac', '.opus'];
const longestName = 80;

/** A name that every disk takes; null where the address is not that of a sound. */
export function soundFileName({ audio_url: address, ext, id, name }: FoundSound): string | null {
  const path = URL.canParse(address) ? new URL(address).pathname : address;
  const ending = (ext || extname(path)).toLowerCase();
  if (!audioTypes.includes(ending)) return null;
  const written = (name || id || 'sound').normalize('NFC');
  const stem = audioTypes.includes(extname(written).toLowerCase())
    ? written.slice(0, -extname(written).length)
    : written;
  const plain = stem
    .replaceAll(/[^\p{L}\p{M}\p{Nd} ._-]+/gu, ' ')
    .replaceAll(/\s+/g, ' ')
    .replace(/^[\s.]+/, '');
  return `${Array.from(plain.trim()).slice(0, longestName).join('').trim() || 'sound'}${ending}`;
}

/** `saves`: how each sound ended, in the order of `sounds`. */
export function summarizeSoundSaves<Saved>(
  saves: readonly PromiseSettledResult<Saved | null | undefined>[],
  sounds: readonly FoundSound[],
  {
    isShutOut,
    soundOf = () => undefined,
  }: {
    isShutOut: (failure: unknown, sound: FoundSound) => boolean;
    /** The sound that a failure speaks of, where that is known better than by its place. */
    soundOf?: (failure: unknown) => FoundSound | undefined;
  },
): SoundSaves<Saved> {
  const answer: SoundSaves<Saved> = { found: [], notSaved: [], shutOut: [], failed: null };
  for (const [at, save] of saves.entries()) {
    if (save.status === 'fulfilled') {
      if (save.value) answer.found.push(save.value);
      continue;
    }
    const { reason } = save as { reason: unknown };
    const sound = soundOf(reason) ?? sounds[at]!;
    const entry = { name: soundFileName(sound), answer: reason instanceof Error ? reason.message : String(reason) };
    answer.notSaved.push(entry);
    if (isShutOut(reason, sound)) answer.shutOut.push(entry);
    if (answer.notSaved.length === 1) answer.failed = reason;
  }
  return answer;
}
