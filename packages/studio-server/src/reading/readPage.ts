import { askPageThread } from '../preview/pageThread.ts';
import { pageReadings, type PageReadings } from './pageReadings.ts';

/** Longer texts take more than a moment, and may come from anybody. */
const longText = 50_000;

/** Asks something of a page's text. Long ones are read on another thread; one that cannot be read to its end is refused. */
export async function readPage<Name extends keyof PageReadings>(
  name: Name,
  ...given: Parameters<PageReadings[Name]>
): Promise<ReturnType<PageReadings[Name]>> {
  const length = given.reduce<number>((sum, one) => sum + (typeof one === 'string' ? one.length : 0), 0);
  const read = pageReadings[name] as (...given: unknown[]) => ReturnType<PageReadings[Name]>;
  return length < longText ? read(...given) : askPageThread({ reading: name, given });
}
