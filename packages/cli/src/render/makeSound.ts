/*
 * Turns a film's sound clips into one encoded file in two steps: a levelled WAV mix, then the
 * coding of the chosen format. Finding the clips comes first and feeds both results, so `isHeard`
 * can settle while the mix is still being made, and a failure there rejects both.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { join } from 'node:path';
import type { FilmFacts } from '../page/messages.ts';
import type { FilmSession, FilmSound } from './filmSession.ts';
import { type Format, soundArguments } from './formats.ts';
import { heardClips, mixSound } from './mixSound.ts';

interface SoundParts {
  facts: FilmFacts;
  format: Format;
  /** For it and its parts. */
  folder: string;
  signal: AbortSignal;
}

/** Mixes all that is heard, and encodes it. `isHeard` tells early whether there is anything; `made` is nothing then. */
export function makeSound({ film, note }: FilmSession, { facts, format, folder, signal }: SoundParts) {
  const coding = soundArguments(format);
  // Without sound arguments the clips are not even looked at, so no note is given about them.
  const heard = coding ? heardClips(facts.sounds, film, note) : Promise.resolve([]);
  const made = heard.then(async (clips): Promise<FilmSound | undefined> => {
    if (clips.length === 0) return undefined;
    const [mix, file] = [join(folder, 'mix.wav'), join(folder, 'sound')];
    const loweredDb = await mixSound(clips, mix, { seconds: facts.seconds, fileOf: film.fileOf, signal });
    // `coding` is set here: without it the list of clips is empty and has returned above.
    await runFfmpeg([...fileInput(mix), ...coding!, '-f', format, file], { signal });
    return { format, file, loweredDb };
  });
  return { isHeard: heard.then(({ length }) => length > 0), made };
}
