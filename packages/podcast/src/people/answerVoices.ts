/*
 * Writes into the camera labels whose voice is whose, as a person has answered. People on camera
 * take the first seats and those off camera the seats behind them, so a new count or order moves
 * people to other seats. `answerVoices` checks the whole answer before it changes anything, then
 * carries the caption looks over to the new seats, and last replaces the stored voices.
 */
import type { CameraLabels, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { speakerCaptionColors } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { mostPeople, plainName } from './nameCameras.ts';

const voicesSentence = 'Say for each voice whose it is, or that it is somebody else’s.';

/** People who are heard and not seen; `onCamera`: how many are seen. */
export function offCameraNames(names: unknown, onCamera: number): string[] {
  if (names === undefined) return [];
  if (!Array.isArray(names) || !names.every((name) => typeof name === 'string'))
    throw new Refusal('Off-camera names are a list of words.');
  if (onCamera + names.length > mostPeople) throw new Refusal(`At most ${mostPeople} people can be named.`);
  return names.map((name) => {
    const plain = plainName(name);
    if (!plain) throw new Refusal('Someone off camera needs a name.');
    return plain;
  });
}

type Looks = Pick<CameraLabels, 'captionColors' | 'captionStyles'>;

interface Places {
  onCamera: number;
  wasOnCamera: number;
  /** Off camera, before and now. */
  was: readonly string[];
  now: readonly string[];
}

/** People keep the look of their captions when the seats behind the cameras are given anew. */
function carryCaptionLooks(
  { captionColors = {}, captionStyles = {} }: Looks,
  { onCamera, wasOnCamera, was, now }: Places,
): Required<Looks> {
  // New seat to old seat. With one person on camera both times, `was` ['Eva'] and `now` ['Ben',
  // 'Eva'], the map holds 0 to 0 and 2 to 1; Ben, at seat 1, has nothing to carry.
  const from = new Map<Seat, Seat>();
  for (let seat = 0; seat < Math.min(onCamera, wasOnCamera); seat += 1) from.set(seat, seat);
  for (const [at, name] of now.entries())
    if (was.includes(name)) from.set(onCamera + at, wasOnCamera + was.indexOf(name));
  const carry = (looks: Record<Seat, string>): Record<Seat, string> =>
    Object.fromEntries([...from].flatMap(([to, seat]) => (looks[seat] === undefined ? [] : [[to, looks[seat]]])));
  const colors = carry(captionColors);
  // Only people off camera get a colour unasked: the first that no seat uses yet. A carried colour
  // stays, and once all are taken a seat goes without.
  for (const at of now.keys()) {
    const free = Object.keys(speakerCaptionColors).find((color) => !Object.values(colors).includes(color));
    if (free !== undefined) colors[onCamera + at] ??= free;
  }
  return { captionColors: colors, captionStyles: carry(captionStyles) };
}

interface Answer {
  /** By voice; null: somebody else. */
  seats: unknown;
  offCamera: readonly string[];
  /** How many people the cameras show now, and how many they showed before. */
  onCamera: number;
  wasOnCamera: number;
  known: { key: string; voices: readonly unknown[] } | null;
}

/** Whose voice is whose, as a person has said it. */
export function answerVoices(labels: CameraLabels, { seats, offCamera, onCamera, wasOnCamera, known }: Answer): void {
  if (seats === undefined) return;
  // The answer is matched to the voices by position, so it needs exactly one entry for each, null
  // included.
  if (!Array.isArray(seats) || !known || seats.length !== known.voices.length) throw new Refusal(voicesSentence);
  for (const seat of seats as unknown[]) {
    if (seat === null) continue;
    if (!Number.isInteger(seat)) throw new Refusal("A voice's seat is a whole number, or none.");
    if ((seat as number) < 0 || (seat as number) >= onCamera + offCamera.length)
      throw new Refusal(`There is no seat ${(seat as number) + 1} here.`);
  }
  // The former names are read from `labels.voices`, so this has to come before that field is
  // replaced below.
  const places = { onCamera, wasOnCamera, was: labels.voices?.offCamera ?? [], now: offCamera };
  const { captionColors, captionStyles } = carryCaptionLooks(labels, places);
  // An empty record is written only over one that was there; labels without looks gain no empty
  // field.
  if (labels.captionColors || Object.keys(captionColors).length > 0) labels.captionColors = captionColors;
  if (labels.captionStyles || Object.keys(captionStyles).length > 0) labels.captionStyles = captionStyles;
  labels.voices = {
    key: known.key,
    seats: seats as (Seat | null)[],
    ...(offCamera.length > 0 && { offCamera: [...offCamera] }),
  };
}
