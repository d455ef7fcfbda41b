/*
 * Holds the seed data of three brand kits and turns a brand's facts into the full document of a
 * kit. The seeds state only what differs between brands; docOf adds the typography, fonts, logo
 * files, grounds and components, which have the same shape for each brand. The scans call docOf
 * too, with what they found on a site, so a change to its output reaches scanned kits as well. Two
 * sample texts about the ferry line, a tone note and the pages of a guide, stand at the end.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import type { Look } from './drawings.ts';

/**
 * The contract lets a kit be without a document; a seed has one, so the null is taken off once
 * here.
 */
type Doc = NonNullable<BrandKit['doc']>;

interface Seed {
  /**
   * Also the folder of the kit's files: docOf builds each path from it, as
   * _s3/kit-holm/wordmark.png.
   */
  id: string;
  site: string;
  /**
   * Feeds the brand gradient and the main button, while the grounds take their values from colors.
   * The same hex therefore stands in both, as #12343B for Holm, and nothing compares them: change
   * the two together.
   */
  look: Look;
  /** The workspace that it belongs to, and those that only see it. */
  space: string;
  sharedWith?: string[];
  /**
   * Font family of the headline, listed with weight 600.
   */
  display: string;
  /**
   * Font family of body text and captions. It may equal display, and then the kit lists the family
   * once, with weight 600.
   */
  body: string;
  /**
   * The order counts: docOf takes the first as primary, the second as accent, the third as light
   * ground and the last for body text, whatever their role says.
   */
  colors: NonNullable<Doc['spec']>['colors'];
  description: string;
  /**
   * Goes into the document as it stands, so a brand may leave out fields, as the studio does with
   * all but its tone.
   */
  voice: Doc['voice'];
  /**
   * Only the statements; docOf makes the ids from their places, so moving a rule in the list gives
   * it another id.
   */
  rules: string[];
}

/** Three brands: a ferry line and a coffee roaster of Ada's, and her studio's own, which she may only look at. */
export const seeds: Seed[] = [
  {
    id: 'kit-holm',
    site: 'holm.example',
    look: { name: 'Holm Ferries', main: '#12343B', accent: '#F26B38', light: '#F4EFE6' },
    space: 'space-ada',
    display: 'Fraunces',
    body: 'Inter',
    description:
      'A small ferry line between seven islands. Calm, punctual, proud of its old boats; it sells the crossing, not the ticket.',
    colors: [
      { name: 'Fjord', hex: '#12343B', role: 'primary', origin: 'Header and buttons' },
      { name: 'Buoy', hex: '#F26B38', role: 'accent', origin: 'Links and the logo' },
      { name: 'Foam', hex: '#F4EFE6', role: 'background', origin: 'Page background' },
      { name: 'Pebble', hex: '#5D7079', role: 'neutral', origin: 'Captions' },
      { name: 'Ink', hex: '#0B1F24', role: 'text', origin: 'Body text' },
    ],
    voice: {
      tone: 'Warm and brief, like a skipper who has time.',
      say: ['crossing', 'island', 'on time'],
      never_say: ['cruise', 'cheap'],
      tagline: 'Seven islands, one line.',
      positioning: 'The everyday way across the sound.',
    },
    rules: [
      'Never put the logo on a photograph.',
      'Write times with a colon, as 06:40.',
      'End every film on the tagline, with the logo below it.',
    ],
  },
  {
    id: 'kit-nattlys',
    site: 'nattlys.example',
    look: { name: 'Nattlys', main: '#2A1A12', accent: '#D9A441', light: '#F7F1E7' },
    space: 'space-ada',
    display: 'Unbounded',
    body: 'Archivo',
    description: 'A coffee roaster that works at night. Dark rooms, one lamp, and beans from three farms.',
    colors: [
      { name: 'Roast', hex: '#2A1A12', role: 'primary', origin: 'Packaging' },
      { name: 'Lamp', hex: '#D9A441', role: 'accent', origin: 'Buttons' },
      { name: 'Milk', hex: '#F7F1E7', role: 'background', origin: 'Page background' },
      { name: 'Clay', hex: '#8C5A3C', role: 'neutral', origin: 'Icons' },
    ],
    voice: { tone: 'Quiet and exact.', say: ['roast', 'night'], never_say: ['delicious'], tagline: null },
    rules: ['Show coffee being made, never people drinking it.'],
  },
  {
    id: 'kit-studio',
    site: 'studio-holm.example',
    look: { name: 'Studio Holm', main: '#7D66A8', accent: '#FFE45C', light: '#FFFFFF' },
    space: 'space-studio',
    sharedWith: ['space-ada'],
    display: 'Archivo',
    body: 'Inter',
    description: 'A film studio of four people.',
    colors: [
      { name: 'Curtain', hex: '#7D66A8', role: 'primary', origin: 'Header' },
      { name: 'Spotlight', hex: '#FFE45C', role: 'accent', origin: 'Buttons' },
      { name: 'Paper', hex: '#FFFFFF', role: 'background', origin: 'Page background' },
    ],
    voice: { tone: 'Playful.' },
    rules: [],
  },
];

/** What a site, or somebody, has told of a brand, as the kit's document. */
export function docOf({
  body,
  colors,
  description,
  display,
  id,
  look,
  rules,
  voice,
}: Omit<Seed, 'site' | 'space'>): Doc {
  // A path inside the kit's folder. Nothing is written here; the document only names where the
  // files lie.
  const file = (name: string) => `_s3/${id}/${name}`;
  // Needs at least two colours, since the Deep ground reads the name of the second. With just two,
  // the light ground falls back to the first; Holm's third, Foam, makes its Plain ground #F4EFE6.
  const [primary, accent, light = primary] = colors!;
  // Rule ids count from 1, so three rules become rule-1 to rule-3. The set around the two families
  // keeps a brand with one typeface from listing it twice. The Deep ground's value 'brand' is the
  // key of the gradient further down, not a colour, so both must be renamed together.
  return {
    voice,
    rules: rules.map((statement, at) => ({ id: `rule-${at + 1}`, statement, provenance: 'Written by you' })),
    assets: [],
    spec: {
      description,
      colors,
      typography: [
        {
          ...{ role: 'headline', font_family: display, weight: 600, cqw: 6.5, line_height: 1.05 },
          ...{ tracking: '-0.02em', color: primary!.name },
        },
        { role: 'body', font_family: body, weight: 400, cqw: 1.9, line_height: 1.45, color: colors!.at(-1)!.name },
        { role: 'caption', font_family: body, weight: 600, cqw: 1.4, line_height: 1.3, tracking: '0.04em' },
      ],
      fonts: [...new Set([display, body])].map((family) => ({
        family,
        weight: family === display ? 600 : 400,
        hosted_url: file(`${family}.woff2`),
      })),
      marks: [
        {
          ...{ name: 'wordmark', path: file('wordmark.png'), role: 'primary', kind: 'wordmark' },
          note: 'Logo for light grounds',
        },
        {
          ...{ name: 'wordmark-light', path: file('wordmark-light.png'), role: 'reversed', kind: 'wordmark' },
          note: 'Logo for dark grounds',
        },
        { name: 'symbol', path: file('symbol.svg'), role: 'icon', kind: 'symbol', note: 'Symbol' },
        { name: 'favicon', path: file('favicon.png'), role: 'favicon', kind: 'symbol' },
      ],
      product_surfaces: [
        { name: 'home', label: 'Home page', path: file('home.png') },
        { name: 'times', label: 'Timetable', path: file('times.png') },
      ],
      audio: [{ name: 'sting', label: 'Sting', asset_path: file('sting.wav') }],
      grounds: [
        { name: 'Plain', usage: 'Most scenes', value: light!.hex, colors: [light!.name] },
        { name: 'Deep', usage: 'Openings', value: 'brand', colors: [primary!.name, accent!.name] },
      ],
      gradients: { brand: `linear-gradient(160deg, ${look.main}, ${look.accent})` },
      radii: { card: '1.2cqw', button: '999px' },
      spacing: { edge: '5cqw' },
      shadows: { card: '0 0.6cqw 2cqw rgba(0, 0, 0, 0.18)' },
      components: [
        {
          name: 'button-primary',
          description: 'The one thing to press',
          props: { backgroundColor: look.accent, textColor: look.light, rounded: '999px', padding: '14px 28px' },
        },
      ],
      edge_padding: 5,
    },
  };
}

/**
 * Agrees with the voice in the kit-holm seed; keep the two in step.
 */
export const toneNotes = `# How Holm Ferries speaks

- Say what the crossing is like, then when it leaves.
- No exclamation marks. The sea has enough of them.
- Islands are named in the order in which the boat calls.
`;

/**
 * One string for each page, with a line break between lines, which is the form that writePdf
 * takes. The rule about photographs repeats one of the kit-holm seed.
 */
export const guidePages = [
  'Holm Ferries\nBrand guide, second edition',
  'The logo keeps the width of one wave around it.\nIt never stands on a photograph.',
  'Films open on water and end on land.',
];
