/*
 * Looks for sounds in the maker's library, fills up with open ones where sound effects fall short,
 * and saves them all at once. Each save downloads, marks the file as no speech, measures its
 * loudest moment, imports it and writes its credit, in that order. A download that fails may be
 * replaced by a spare from the open sounds left over. What could not be saved is told beside what
 * was found, so one failure does not cost the others.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { soundFileName, summarizeSoundSaves } from '@vantora/media/sounds/soundSaves.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { removeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { markNotSpeech } from '@vantora/words/speechMedia.ts';
import { type DownloadParts, withDownload } from '../withDownload.ts';
import { failedSoundFields, searchOpenSounds, type ShutLibraries, shutsHost } from './openSounds.ts';
import { searchSounds, type SoundCandidate, type SoundQuery } from './searchSounds.ts';
import { writeCredit } from './soundCredits.ts';

export interface SoundParts extends Omit<DownloadParts, 'signal'> {
  access: Parameters<typeof searchSounds>[1]['access'];
  /** Into the sounds' folder; `existing`: the project had it already. */
  importSound: (file: string, name: string) => Promise<ImportedSound>;
  /** Where sounds are that anybody may use, for what the maker's library lacks. */
  open: { address: string; shut: ShutLibraries };
}

interface ImportedSound {
  path: ProjectPath;
  /**
   * Decides whether the file may be removed again when its credit cannot be written.
   */
  existing: boolean;
}

interface SavedSound {
  path: ProjectPath;
  seconds: Seconds | null;
  description: string | null;
  /** Where it is loudest: what a cut or a hit should fall on. */
  loudestAt: Seconds | null;
  /**
   * Present just for sounds under the 'by' licence.
   */
  credit?: string;
}

/** Finds sounds by words and brings them into the project, with the names that their licences ask for. */
export async function findSounds(project: Folder, asked: SoundQuery, parts: SoundParts, signal: AbortSignal) {
  const { limit, query, type } = asked;
  const { address, shut } = parts.open;
  const answer = await searchSounds(asked, { access: parts.access, signal });
  const own = 'data' in answer ? answer.data.slice(0, limit) : [];
  // Open libraries are asked for effects alone, and just when the maker's own are fewer than the
  // limit.
  const isShort = own.length < limit && type === 'sound_effects';
  const open = isShort ? await searchOpenSounds(query, { address, signal, without: shut.live() }) : [];
  // The splice takes the chosen ones out of `open`, so what stays there are the spares. With a
  // limit of 5 and 3 own sounds, two are taken and the rest wait.
  const sounds = [...own, ...open.splice(0, limit - own.length)];
  if (!sounds.length)
    return {
      found: [],
      answer: 'answer' in answer ? answer.answer : `No sound matches “${query}”. Say it in other words.`,
    };

  // Must come after the splice: it draws from the same array, and a sound already chosen would
  // otherwise be tried twice.
  const spareFor = shut.begin(open);
  // Calls itself with each spare until one is saved or none is left. It ends because a spare is
  // taken off the shared list when handed out, which also keeps two saves from getting the same
  // one.
  async function save(sound: SoundCandidate): Promise<SavedSound> {
    try {
      return await saveSound(project, sound, parts, signal);
    } catch (failure) {
      signal.throwIfAborted();
      track('desktop_sound_download_failed', failedSoundFields(failure, sound));
      const spare = spareFor(failure, sound);
      if (!spare) throw failure;
      return save(spare);
    }
  }
  // Waits for all of them, so the results stand in the order of `sounds`, even where a spare took
  // a place.
  const saves = await Promise.allSettled(sounds.map(save));
  signal.throwIfAborted();
  const { found, notSaved } = summarizeSoundSaves(saves, sounds, { isShutOut: shutsHost });
  return { found, ...(notSaved.length && { notSaved }) };
}

async function saveSound(
  project: Folder,
  sound: SoundCandidate,
  { importSound, serviceAddress }: SoundParts,
  signal: AbortSignal,
): Promise<SavedSound> {
  const name = soundFileName(sound);
  if (!name) throw new Refusal('This sound is of no kind that films take.');
  return withDownload(
    sound.audio_url,
    () => name,
    { serviceAddress, signal },
    async ({ file, sha }) => {
      // Before it comes in: what comes in is listened to for words.
      await markNotSpeech(project, sha).catch((failure: unknown) => noteError(failure, 'soundNotSpeechMark'));
      const loudestAt = await peakOf(file);
      const { existing, path } = await importSound(file, name);
      // A sound must not stay without the credit it needs: a newly imported file is removed again,
      // one that the project had before is left. If the removal fails too, both failures are
      // thrown together.
      await writeCredit(project, path, sound).catch(async (failure: unknown) => {
        if (!existing)
          await removeInside(project, path).catch((second: unknown) => {
            throw new AggregateError([failure, second], `Could not write credit or remove ${path}.`);
          });
        throw new Error(`Could not write the credit for ${path}.`, { cause: failure });
      });
      return {
        path,
        seconds: sound.duration ?? null,
        description: sound.description ?? null,
        loudestAt,
        ...(sound.license === 'by' && { credit: sound.credit ?? '' }),
      };
    },
  );
}

const rate = 8000;
/**
 * At 8000 samples a second this is about 70 minutes, or 64 MiB of 16-bit samples; a later peak is
 * not looked for.
 */
const mostSamples = 32 * 1024 * 1024;

/** Null where it cannot be heard. */
async function peakOf(file: string): Promise<Seconds | null> {
  const args = [
    ...fileInput(file),
    '-ac',
    '1',
    '-ar',
    String(rate),
    '-t',
    String(mostSamples / rate),
    '-f',
    's16le',
    'pipe:1',
  ];
  // A file that ffmpeg cannot read gives no bytes, which becomes null below instead of failing the
  // save.
  const { output } = await runFfmpeg(args).catch(() => ({ output: Buffer.alloc(0) }));
  if (output.length < 2) return null;
  // The slice copies the bytes to offset 0, since an Int16Array cannot begin at an odd one, and `&
  // ~1` drops half a sample at the end.
  const samples = new Int16Array(output.buffer.slice(output.byteOffset, output.byteOffset + (output.length & ~1)));
  let loudest = 0;
  // Of equally loud samples the first one stays; silence therefore gives 0.
  for (let at = 1; at < samples.length; at++) if (Math.abs(samples[at]!) > Math.abs(samples[loudest]!)) loudest = at;
  // In hundredths of a second: sample 4123 lies at 0.515375 and gives 0.52.
  return Math.round((loudest / rate) * 100) / 100;
}
