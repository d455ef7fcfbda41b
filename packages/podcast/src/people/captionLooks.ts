import type { CameraLabels, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import {
  isSpeakerColor,
  speakerColorIn,
  unknownSeat,
  usualCaptionStyle,
} from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { SeatLook } from '@vantora/words/captions/captionsBySeat.ts';

/** How these words look in the picture, by who says them: alike, until somebody has a look of their own. */
export function captionLooks(
  labels: CameraLabels | undefined,
  words: readonly { seat?: Seat | null | undefined }[],
): SeatLook[] {
  // Words of which nobody knows who says them have the episode's look.
  const seats = [...new Set(words.map(({ seat }) => seat ?? unknownSeat))].toSorted((a, b) => a - b);
  const { captionColors, captionPick, captionStyles }: Partial<CameraLabels> = labels ?? {};
  if (captionPick === null) return [];
  const { style: episodes = usualCaptionStyle, ...colors } = captionPick ?? {};
  const groups = new Map<string, Omit<SeatLook, 'seats'> & { seats: Seat[] }>();
  for (const seat of seats) {
    const color = captionColors?.[seat];
    const style = captionStyles?.[seat] ?? episodes;
    // The episode's colours are for its own style: on the ground of another one they may not be read.
    const usual = style === episodes ? colors : {};
    const look = { style, colors: isSpeakerColor(color) ? { highlight: speakerColorIn(style, color) } : usual };
    const key = JSON.stringify(look);
    const group = groups.get(key) ?? { ...look, seats: [] as Seat[] };
    group.seats.push(seat);
    groups.set(key, group);
  }
  const looks = [...groups.values()];
  if (looks.length > 1) return looks;
  return [{ style: looks[0]?.style ?? episodes, colors: looks[0]?.colors ?? colors }];
}
