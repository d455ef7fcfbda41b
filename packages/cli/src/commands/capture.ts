/*
 * Turns a written address into a checked URL, has `captureSite` save the site into a folder, and
 * reports what was found. The address is checked before anything else, so a refused one leads to
 * no request and no folder.
 */
import { terminalText } from '@vantora/core/text/terminalText.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { join, resolve } from 'node:path';
import { captureSite } from '../site/captureSite.ts';
import { type Command, numberOf, textOf } from './command.ts';

export const captureCommand: Command = {
  usage: 'capture <address> -o folder',
  help: 'Saves what a website looks like, to make a film from.\nScreenshots, its words, its colours and fonts (extracted/tokens.json), its logos and pictures.',
  example: 'vantora capture https://example.com -o captures/site',
  options: {
    output: { type: 'string', short: 'o', value: 'FOLDER', help: 'captures/HOST when left out' },
    'max-screenshots': { type: 'string', value: 'NUMBER', help: 'Screens from the top down; 8 when left out' },
    'skip-assets': { type: 'boolean', help: 'Without logos and pictures' },
    timeout: { type: 'string', value: 'MS', help: 'How long the page may take to load' },
    json: { type: 'boolean', help: 'The report as JSON' },
    'skip-vision': { type: 'boolean' }, // nothing is ever sent to a model
  },
  async run({ names: [written = ''], options, signal }) {
    const address = webAddress(written);
    // `hostname` has no port, so "localhost:3000" goes to captures/localhost.
    const folder = resolve(textOf(options.output) ?? join('captures', address.hostname));
    const found = await captureSite({
      address,
      folder,
      mostScreenshots: numberOf('max-screenshots', options['max-screenshots'], 0, 40) ?? 8,
      withAssets: !options['skip-assets'],
      timeoutMs: numberOf('timeout', options.timeout, 1000, 600_000) ?? 45_000,
      signal,
      // Phases go to the error stream, which leaves standard output with nothing but the one
      // report for whoever parses it.
      tell: (phase, status) => options.json && process.stderr.write(`[capture] ${JSON.stringify({ phase, status })}\n`),
    });
    const { assets, screenshots, title } = found;
    // The title is the website's own text, so it passes `terminalText` before it is printed;
    // without a title the host is named.
    const words = `${terminalText(title || address.host)} is in ${folder}: ${screenshots.length} screenshots, ${assets.length} pictures, extracted/tokens.json.`;
    process.stdout.write(`${options.json ? JSON.stringify({ ok: true, projectDir: folder, ...found }) : words}\n`);
  },
};

/** Any other kind of address would copy this computer's files. */
function webAddress(written: string): URL {
  const whole = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(written) ? written : `https://${written}`;
  // The first character has to be a letter, digit, underscore or "[", which opens an IPv6 address.
  // So "./site" and "/home/site" are refused instead of being read as hosts.
  const address = /^[\w[]/.test(written) && URL.canParse(whole) ? new URL(whole) : undefined;
  if (address && /^https?:$/.test(address.protocol) && !address.username && !address.password) return address;
  throw new Refusal(
    'Name a website by its http or https address, without sign-in details. Stills of a film: "vantora snapshot".',
  );
}
