/*
 * Checks the names that a new project gets from a request's words or from a site's address.
 */
import { expect, test } from 'vitest';
import { projectNameFromWords, siteNameFromText } from './projectName.ts';

// In the first case "20" still fits into 32 letters but "seconds" does not, so the number left
// hanging goes too.
test.each([
  ['a film about the first boat, 20 seconds', 'A film about the first boat'],
  ["don't stop: the well-known song", "Don't stop the well-known song"],
  ['make a video of https://www.holm.example/times?x=1 for the', 'Make a video of holm example'],
  ['…!', 'Untitled'],
  ['for the', 'Untitled'],
  ['- boats - slow, calm', 'Boats slow calm'],
  ['फिल्म नई', 'फिल्म नई'],
  ['x'.repeat(60), 'X' + 'x'.repeat(31)],
])('%s', (words, name) => expect(projectNameFromWords(words)).toBe(name));

// "index.html" has no scheme, and "html" is no known ending.
test.each([
  ['https://www.holm-ferries.co.uk/times', 'Holm Ferries'],
  ['see kiln.com', 'Kiln'],
  ['render to index.html', undefined],
])('the site in “%s”', (text, name) => expect(siteNameFromText(text)).toBe(name));
