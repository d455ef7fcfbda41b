import { askPageThread } from '../preview/pageThread.ts';
import { pageReadings, type PageReadings } from './pageReadings.ts';

/** Longer texts take more than a moment, and may come from anybody. */
const longText = 50_000;
/** What lists wait for, and no hand: the first of them take a while, however short the text is. */
const unhurried = new Set<keyof PageReadings>(['references']);

const lengthOf = (given: unknown): number => {
  if (given instanceof Map) return [...given.values()].reduce<number>((sum, one) => sum + lengthOf(one), 0);
  return typeof given === 'string' ? given.length : 0;
};

/** Asks something of a page's text. Long ones are read on another thread; one that cannot be read to its end is refused. */
export async function readPage<Name extends keyof PageReadings>(
  name: Name,
  ...given: Parameters<PageReadings[Name]>
): Promise<Awaited<ReturnType<PageReadings[Name]>>> {
  const length = given.reduce<number>((sum, one) => sum + lengthOf(one), 0);
  const read = pageReadings[name] as (...given: unknown[]) => unknown;
  const isQuick = length < longText && !unhurried.has(name);
  const answer = isQuick ? read(...given) : askPageThread({ reading: name, given });
  return (await answer) as Awaited<ReturnType<PageReadings[Name]>>;
}
