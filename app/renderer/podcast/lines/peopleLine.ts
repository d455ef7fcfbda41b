import { countOf } from '../../chat/model/fileEditWords.ts';

const listed = new Intl.ListFormat('en-GB');

/** "Ana, Ben and 1 other on 3 cameras." */
export function peopleLine(people: readonly string[] = [], cameras: number): string {
  const places = countOf(cameras, 'camera');
  const names = people.map((name) => name.trim()).filter(Boolean);
  if (names.length === 0) return `${places}.`;
  const others = people.length - names.length;
  return `${listed.format([...names, ...(others > 0 ? [countOf(others, 'other')] : [])])} on ${places}.`;
}

/** What a seat is called: its person, or its microphone. */
export const seatName = (people: readonly string[] | undefined, seat: number): string =>
  people?.[seat]?.trim() || `Mic ${seat + 1}`;
