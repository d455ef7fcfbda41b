/*
 * Turns what has been settled into the English lines that the agent reads. copyStyleLine tells in
 * one sentence who is seen; swapLines gives a heading and then an entry for each slot, with its
 * times, what it is and the choice made. Both only build text from their arguments, and files are
 * named through the function that the caller passes in.
 */
import { clockDuration, filmTime } from '@vantora/kit/marks/filmTime.ts';
import { mostLetters, type ChosenPresenter, type DraftFile, type Swap, type SwapSlot } from './setup.ts';

type FileName = (file: DraftFile) => string;

interface OnCamera {
  camera: 'copy' | 'avatar';
  takes: readonly DraftFile[];
  avatarImages: readonly DraftFile[];
  presenter: ChosenPresenter | null;
}

const list = (files: readonly DraftFile[], nameOf: FileName) => files.map(nameOf).join(', ');

/** Whose picture the reference's editing is put on. */
export function copyStyleLine({ avatarImages, camera, presenter, takes }: OnCamera, nameOf: FileName): string {
  if (camera === 'copy')
    return takes.length > 0
      ? `Copy editing style: cut my takes (${list(takes, nameOf)}) in this reference's style.`
      : "Copy editing style: cut my own footage in this reference's style; ask me for it.";
  // What is passed in has to end in 'and', because the sentence runs on with 'cut its takes'.
  const made = (how: string) => `Recreate with AI avatar: ${how} cut its takes in this reference's style.`;
  // The most exact choice wins: a look, then a presenter, then images. Images left over from an
  // earlier choice are therefore not mentioned once a presenter is set.
  if (presenter?.look)
    return made(
      `use the Zentrik avatar ${presenter.name} in its look ${presenter.look.name} (avatar_id ${presenter.look.id}, of avatar_group_id ${presenter.id}); pass that avatar_id so this exact look speaks, and`,
    );
  if (presenter) return made(`use the Zentrik avatar ${presenter.name} (avatar_group_id ${presenter.id}) and`);
  if (avatarImages.length > 0) return made(`make an avatar from my images (${list(avatarImages, nameOf)}) and`);
  return made('ask me for a photo of who should present, make an avatar from it and');
}

const heading = 'What to swap, slot by slot as Gemini read the reference, each with my choice:';
const mostInLine = 80;
const short = (text: string) => {
  // Line breaks within a label become single spaces, so that it cannot split the slot's entry.
  const line = text.replaceAll(/\s+/g, ' ').trim();
  // The ellipsis counts too: 100 letters become at most 79 and the sign, 80 in all.
  return line.length > mostInLine ? `${line.slice(0, mostInLine - 1).trimEnd()}…` : line;
};

export const spanWords = ([from, to]: readonly [number, number]): string =>
  `${filmTime(from, 0)} to ${clockDuration(to) ?? '0:00'}`;

/** One line for each thing that can be the person's own. */
export function swapLines(
  slots: readonly SwapSlot[],
  swaps: Readonly<Record<string, Swap>>,
  imagePrice: string,
  nameOf: FileName,
): string[] {
  // Without slots the heading is left out as well.
  if (slots.length === 0) return [];
  const choice = (slot: SwapSlot): string => {
    const swap = swaps[slot.key];
    if (swap?.how === 'upload' && swap.file) return `use my file ${nameOf(swap.file)}`;
    // Straight double quotes are replaced, since one inside the text would seem to end the quoted
    // words.
    if (swap?.how === 'type' && swap.text.trim())
      return `use my words "${swap.text.trim().slice(0, mostLetters.type).replaceAll('"', '”')}"`;
    if (swap?.how === 'generate') {
      const prompt = swap.prompt.trim().slice(0, mostLetters.generate) || defaultPrompt(slot);
      return `generate an image with Zentrik (paid, about ${imagePrice}): ${prompt}`;
    }
    // Unfinished choices end here too, such as an upload without its file or blank words.
    return 'your call';
  };
  return [
    heading,
    ...slots.map((slot, at) => {
      const what =
        slot.kind === 'person' ? 'whoever presents' : `${short(slot.label)}, in place of ${short(slot.replaces)}`;
      // A slot without times gets a span of no length at its start: from_s 4 gives [4, 4].
      const when = (slot.times.length > 0 ? slot.times : [[slot.from_s, slot.from_s] as const]).map(spanWords);
      return `Slot ${at + 1} (${when.join(' and ')}, ${what}): ${choice(slot)}`;
    }),
  ];
}

/**
 * Takes the place of an empty prompt. For a logo that replaces the mark it reads 'Logo of my own,
 * shown the way the reference shows the mark'.
 */
const defaultPrompt = ({ label, replaces }: SwapSlot): string =>
  `${short(label)} of my own, shown the way the reference shows ${short(replaces)}`;
