/*
 * Makes a brand's files from its name and colours, at the moment they are asked for. makeFile
 * chooses by the file's name: fonts are read from installed packages, sounds are computed sample
 * by sample, and pictures are looked up among the drawings. Each drawing composes SVG markup from
 * a few shared helpers, and sharp turns it into pixels where a PNG is wanted. Nothing is kept
 * here, so a second request does the work again.
 */
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';

/** What a brand's pictures are drawn from. */
export interface Look {
  /**
   * Its length also counts: it sets the turn of the sign, the width of the wordmarks and the pitch
   * of the sting.
   */
  name: string;
  main: string;
  accent: string;
  light: string;
}

/**
 * Both hold SVG markup. The key says what becomes of it: "svg" is sent as text, "png" still has to
 * be rendered.
 */
type Draw = (look: Look) => { svg: string } | { png: string };

const picture = (width: number, height: number, inner: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">${inner}</svg>`;
const words = (x: number, y: number, size: number, fill: string, text: string, more = '') =>
  `<text x="${x}" y="${y}" font-size="${size}" font-weight="700" font-family="Archivo, Helvetica, sans-serif" fill="${fill}" ${more}>${text}</text>`;

/** Two waves under a sun; each brand turns them its own way. */
const sign = ({ accent, main, name }: Look, at = 0) => {
  // A name of 6 letters gives 240 % 180, a turn of 60 degrees.
  const turn = (name.length * 40) % 180;
  return (
    `<g transform="translate(${at} 0)"><circle cx="60" cy="60" r="56" fill="${main}"/>` +
    `<g transform="rotate(${turn} 60 60)"><circle cx="60" cy="44" r="17" fill="${accent}"/>` +
    `<path d="M18 70q14-14 28 0t28 0t28 0" fill="none" stroke="${accent}" stroke-width="9" stroke-linecap="round"/></g></g>`
  );
};

const screen = (look: Look, inner: string) =>
  picture(
    960,
    540,
    `<rect width="960" height="540" fill="${look.light}"/><rect width="960" height="56" fill="${look.main}"/>` +
      words(28, 37, 22, look.light, look.name) +
      inner,
  );

/**
 * Keyed by the whole file name, so any other name yields undefined in makeFile. A wordmark's width
 * grows with the name: 6 letters give 150 + 6 * 42 = 402.
 */
const drawings: Record<string, Draw> = {
  'symbol.svg': (look) => ({ svg: picture(120, 120, sign(look)) }),
  'favicon.png': (look) => ({ png: picture(64, 64, `<g transform="scale(.533)">${sign(look)}</g>`) }),
  'wordmark.png': (look) => ({
    png: picture(150 + look.name.length * 42, 120, sign(look) + words(140, 84, 70, look.main, look.name)),
  }),
  'wordmark-light.png': (look) => ({
    png: picture(
      150 + look.name.length * 42,
      120,
      sign({ ...look, main: look.light }) + words(140, 84, 70, look.light, look.name),
    ),
  }),
  'home.png': (look) => ({
    png: screen(
      look,
      words(60, 210, 64, look.main, 'Leave when you like.') +
        `<rect x="60" y="260" width="210" height="60" rx="30" fill="${look.accent}"/>` +
        `<circle cx="760" cy="330" r="150" fill="${look.accent}"/><path d="M480 400q70-60 140 0t140 0t140 0t140 0V540H480Z" fill="${look.main}"/>`,
    ),
  }),
  'times.png': (look) => ({
    png: screen(
      look,
      [0, 1, 2, 3, 4]
        .map(
          (row) =>
            `<rect x="60" y="${100 + row * 82}" width="840" height="66" rx="12" fill="${row === 1 ? look.accent : '#fff'}"/>` +
            words(84, 143 + row * 82, 28, look.main, `0${6 + row}:${row * 10 || '00'}`),
        )
        .join(''),
    ),
  }),
};

/** A brand's file by its name: "wordmark.png", "Inter.woff2" or "sting.wav". */
export async function makeFile(look: Look, file: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
  // Cuts off the six characters of ".woff2", which leaves the family.
  if (file.endsWith('.woff2')) return readFont(file.slice(0, -6));
  if (file.endsWith('.wav')) return makeSting(look.name.length);
  const drawn = drawings[file]?.(look);
  if (!drawn) return undefined;
  if ('svg' in drawn) return new TextEncoder().encode(drawn.svg);
  return new Uint8Array(await sharp(Buffer.from(drawn.png)).png().toBuffer());
}

async function readFont(family: string) {
  // "Inter Tight" becomes "inter-tight", as the packages are named. A family that is not installed
  // rejects instead of giving undefined.
  const name = family.toLowerCase().replaceAll(' ', '-');
  const file = import.meta.resolve(`@fontsource-variable/${name}/files/${name}-latin-wght-normal.woff2`);
  return new Uint8Array(await readFile(fileURLToPath(file)));
}

/** Two notes, a second long. */
function makeSting(semitones: number): Uint8Array<ArrayBuffer> {
  const rate = 22_050;
  // A header of 44 bytes, then 22,050 samples of two bytes each: 44,144 bytes in all.
  const wav = Buffer.alloc(44 + rate * 2);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(wav.length - 8, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  // The format block, written as 16-bit numbers: PCM, one channel, the sample rate, the bytes per
  // second, 2 bytes per sample, 16 bits. The rate and the bytes per second are 32-bit fields, so
  // each goes in as two halves, the lower first.
  for (const [at, value] of [1, 1, rate & 0xffff, rate >> 16, (rate * 2) & 0xffff, (rate * 2) >> 16, 2, 16].entries())
    wav.writeUInt16LE(value, 20 + at * 2);
  wav.write('data', 36);
  wav.writeUInt32LE(rate * 2, 40);
  for (let at = 0; at < rate; at++) {
    // Counted in semitones above 220 Hz, with a fifth added after a third of the second. A name of
    // 5 letters gives about 294 Hz, then 440 Hz.
    const pitch = 220 * 2 ** ((semitones + (at < rate / 3 ? 0 : 7)) / 12);
    // Fades along a square from 9000 towards 0, well within 16 bits: halfway it is 2250.
    const loud = 9000 * (1 - at / rate) ** 2;
    wav.writeInt16LE(Math.round(Math.sin((2 * Math.PI * pitch * at) / rate) * loud), 44 + at * 2);
  }
  return new Uint8Array(wav);
}
